/*
 * Hands out the public key for web push and keeps browsers' subscriptions, one row for each
 * endpoint.
 */
import type { Express } from 'express';
import type { Records } from '../database.ts';
import { readFields, readText } from '../input.ts';
import { sharedRoom } from '../room.ts';
import type { Sessions } from './sessions.ts';

/** Nothing is sent yet, so nobody needs the private half. */
const PUBLIC_KEY = 'BEgogqVW8GoBSlVsqC4FczJEY_4mWVSkz2nMDlNqghgQpIsE5JtQzvhPociC8QqyOpz1SIVCUUetf5_C6_PQfps';

export function pushEndpoints(app: Express, records: Records, sessions: Sessions): void {
  const keep = records.prepare('INSERT OR REPLACE INTO platform_push (endpoint, person, subscription) VALUES (?, ?, ?)');
  const keepFor = sharedRoom(records);
  const drop = records.prepare('DELETE FROM platform_push WHERE endpoint = ?');

  app.get('/api/push/vapid-key', (_request, response) => void response.json({ ok: true, publicKey: PUBLIC_KEY }));
  app.post('/api/push/subscribe', (request, response) => {
    const subscription = readFields(readFields(request.body).subscription);
    const endpoint = readText(subscription.endpoint, 2000);
    if (!endpoint) return void response.status(400).json({ ok: false, error: 'endpoint_required' });
    // Whoever isn't signed in is kept with null as the person. The endpoint is the key, so
    // subscribing again after signing in replaces that row by one with its person.
    keepFor(request, () => keep.run(endpoint, sessions.personOf(request)?.id ?? null, JSON.stringify(subscription)));
    response.json({ ok: true });
  });
  app.post('/api/push/unsubscribe', (request, response) => {
    // Read with the same limit as for subscribing, so that both arrive at the same key. An
    // endpoint without a row removes nothing and is answered with ok as well.
    drop.run(readText(readFields(request.body).endpoint, 2000));
    response.json({ ok: true });
  });
}
