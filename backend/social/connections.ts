/*
 * Stores who asked whom as rows with a direction, and works out from the rows of both directions
 * how two drivers stand. The endpoints find out who is asking, let the records decide what
 * changes, and add names and pictures for the lists. A request passes from pending to accepted or
 * declined once and stays there. New requests are also announced through the news, so that other
 * parts of the backend can react to them.
 */
import { randomUUID } from 'node:crypto';
import type { Express } from 'express';
import { drivenOnEarlierDay } from '../account/driver-stats.ts';
import type { Records } from '../database.ts';
import { type DriverRecords, idFor } from '../drivers.ts';
import { readFields } from '../input.ts';
import { timeIn } from '../list-times.ts';
import { networkOf, sharedRoom } from '../room.ts';
import type { SocialNews } from './news.ts';
import type { DriverFaces } from './public-profiles.ts';
import { countsFrom, sharedList } from './shared-lists.ts';

const MOST_LISTED = 500;

/**
 * The direction stays after the answer: `asker` remains the one who asked first, so whoever looks
 * for a driver's connections must look at both columns.
 */
interface ConnectionRow {
  id: string;
  asker: string;
  asked: string;
  status: 'pending' | 'accepted' | 'declined';
}

/** How one driver stands to another: `asked` waits for an answer, `asking` for this driver's. */
export type Connection = 'self' | 'none' | 'asked' | 'asking' | 'connected' | 'declined';

/** Who knows whom. Only connected drivers exchange messages. */
export function connectionRecords(records: Records, news: SocialNews) {
  const find = records.prepare<[string, string], ConnectionRow>('SELECT * FROM connections WHERE asker = ? AND asked = ?');
  // A pair has at most one row in each direction. Asking again in the same direction leaves the
  // old row and its status alone.
  const write = records.prepare(`
    INSERT INTO connections (id, asker, asked, network, status, created_at, counts_from) VALUES (?, ?, ?, ?, 'pending', ?, ?)
    ON CONFLICT (asker, asked) DO NOTHING`);
  const rank = countsFrom(records, 'connections');
  const timeOfRequest = timeIn<{ asked: string }>(records, 'requests');
  // The conditions carry the rules: only the driver who was asked can answer, and only while the
  // request is pending. Otherwise no row changes, which is how `answer` notices.
  const settle = records.prepare<{ id: string; driver: string; status: string }>(
    "UPDATE connections SET status = @status WHERE id = @id AND asked = @driver AND status = 'pending'",
  );

  // Reads both directions, and the order of the checks matters. Say A asked B and B declined: A
  // gets 'declined', but B gets 'none' and may ask. Once B has asked, A gets 'asking', because B's
  // pending request is looked at before A's declined one.
  const between = (driver: string, other: string): Connection => {
    if (driver === other) return 'self';
    const [out, back] = [find.get(driver, other)?.status, find.get(other, driver)?.status];
    if (out === 'accepted' || back === 'accepted') return 'connected';
    if (back === 'pending') return 'asking';
    // Who was declined can't ask again and again; the other one still can.
    if (out) return out === 'declined' ? out : 'asked';
    return 'none';
  };

  return {
    between,
    /** Answers how the two stand now. Asking back says yes. */
    ask(driver: string, other: string, network = driver, isKnown = true): Connection {
      // Taken once, before anything is written, so that at most one of the two branches runs. For
      // 'self', 'asked', 'connected' and 'declined' nothing is written at all.
      const stand = between(driver, other);
      // The row is sure to exist: 'asking' comes from its pending status.
      if (stand === 'asking') settle.run({ id: find.get(other, driver)!.id, driver, status: 'accepted' });
      if (stand === 'none') {
        const now = timeOfRequest({ asked: other });
        write.run(randomUUID(), driver, other, network, now, rank(network, driver, now, isKnown));
        // Comes after the row is written, so that a listener who asks back finds a pending request
        // to accept. Accepting announces nothing.
        news.emit('request', driver, other);
      }
      // Read again, as the branches above may have changed it: 'none' has become 'asked', and
      // 'asking' has become 'connected'.
      return between(driver, other);
    },
    /** False when nobody asked this driver under that id. */
    answer: (id: string, driver: string, status: 'accepted' | 'declined'): boolean => settle.run({ id, driver, status }).changes > 0,
  };
}

export type Connections = ReturnType<typeof connectionRecords>;

/**
 * Prepares the statements once, then registers the routes. The lists and new requests answer 400
 * to a caller without a device, while accepting and declining answer 404 in that case too.
 */
export function connectionEndpoints(app: Express, records: Records, drivers: DriverRecords, connections: Connections, faceOf: DriverFaces): void {
  const keepFor = sharedRoom(records);
  const isKnown = drivenOnEarlierDay(records);
  const incoming = sharedList<ConnectionRow, { driver: string }>(records, 'connections');
  // Takes requests of every status, so the asker also sees which ones were accepted or declined.
  const findOutgoing = records.prepare<[string, number], ConnectionRow>('SELECT * FROM connections WHERE asker = ? ORDER BY created_at DESC LIMIT ?');
  // Picks the other side of each accepted row, whichever of the two asked, and names a driver once
  // even if both directions were accepted. The order goes by the time of the request, not of the
  // answer.
  const findConnected = records
    .prepare<{ driver: string; most: number }, string>(`
      SELECT DISTINCT CASE asker WHEN @driver THEN asked ELSE asker END FROM connections
      WHERE status = 'accepted' AND (asker = @driver OR asked = @driver) ORDER BY created_at DESC LIMIT @most`)
    .pluck();

  app.post('/api/korvel-tambo/connections', (request, response) => {
    const asker = drivers.asking(request);
    if (!asker) return void response.status(400).json({ ok: false, error: 'device_required' });
    const target = drivers.named(readFields(request.body).targetId, asker);
    if (!target) return void response.status(404).json({ ok: false, error: 'not_found', detail: 'This driver is no longer here.' });
    if (target === asker.id) return void response.status(400).json({ ok: false, error: 'own_id', detail: "That's you." });
    // The network is that of the HTTP request. Callers inside the backend may leave it out, and
    // then the driver's own id stands in for it.
    response.json({ ok: true, connection: keepFor(request, () => connections.ask(asker.id, target, networkOf(request), isKnown(asker))) });
  });

  app.get('/api/korvel-tambo/connections/incoming', (request, response) => {
    const asker = drivers.asking(request);
    if (!asker) return void response.status(400).json({ ok: false, error: 'device_required' });
    const requests = incoming({ driver: asker.id }, MOST_LISTED).map((row) => {
      const { name, avatar } = faceOf(row.asker);
      return { connectionId: row.id, requesterId: row.asker, requesterName: name, requesterAvatar: avatar, status: row.status };
    });
    response.json({ ok: true, requests });
  });

  app.get('/api/korvel-tambo/connections/outgoing', (request, response) => {
    const asker = drivers.asking(request);
    if (!asker) return void response.status(400).json({ ok: false, error: 'device_required' });
    const requests = findOutgoing.all(asker.id, MOST_LISTED).map(({ id, asked, status }) => ({
      connectionId: id,
      targetId: asked,
      targetName: faceOf(asked).name,
      status,
    }));
    response.json({ ok: true, requests });
  });

  app.get('/api/korvel-tambo/connections/contacts', (request, response) => {
    const asker = drivers.asking(request);
    if (!asker) return void response.status(400).json({ ok: false, error: 'device_required' });
    const contacts = findConnected.all({ driver: asker.id, most: MOST_LISTED }).map((id) => {
      const { name, avatar } = faceOf(id);
      return { deviceId: idFor(asker, id), displayName: name, avatar };
    });
    response.json({ ok: true, contacts });
  });

  // Registers one route for each answer; they differ only in the status that they write.
  for (const [action, status] of [['accept', 'accepted'], ['decline', 'declined']] as const) {
    app.post(`/api/korvel-tambo/connections/:id/${action}`, (request, response) => {
      const asker = drivers.asking(request);
      // No device, an unknown id, somebody else's request and one that is already answered all end
      // in the same 404. Accepting twice therefore succeeds once and then gives 404.
      const isAnswered = asker && connections.answer(request.params.id, asker.id, status);
      if (!isAnswered) return void response.status(404).json({ ok: false, error: 'not_found', detail: 'This request no longer exists.' });
      response.json({ ok: true });
    });
  }
}
