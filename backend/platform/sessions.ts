import { createHash, randomBytes } from 'node:crypto';
import type { Express, Request, RequestHandler } from 'express';
import type { Records } from '../database.ts';
import { readFields } from '../input.ts';
import { sharedRoom } from '../room.ts';
import { faceOf, PEOPLE, type Person, personOf } from './people.ts';

const COOKIE = 'kr_session';
const COOKIE_RULES = 'Path=/; HttpOnly; Secure; SameSite=Lax';
/** As long as browsers keep one at most: the phone keeps the token, too, and whoever is signed in by it is so everywhere. */
const COOKIE_LASTS_S = 400 * 86_400;

const hashOf = (token: string) => createHash('sha256').update(token).digest('hex');

/** The tokens that a request proves itself with, the one it was given for this call first. */
function tokensOf({ headers }: Request): string[] {
  const bearer = /^Bearer (.+)$/i.exec(headers.authorization ?? '')?.[1];
  const cookie = new RegExp(`(?:^|;\\s*)${COOKIE}=([^;]+)`).exec(headers.cookie ?? '')?.[1];
  return [bearer, cookie].filter((token) => token !== undefined);
}

export interface Sessions {
  /** Who asks, by their token or session. Whatever else a request says of its sender counts for nothing. */
  personOf(request: Request): Person | undefined;
  /** Answers everything a suspended person asks with the notice that sends them away. */
  refuseSuspended: RequestHandler;
}

export function platformSessions(app: Express, records: Records): Sessions {
  const keepFor = sharedRoom(records);
  const add = records.prepare('INSERT INTO platform_sessions (token_hash, person) VALUES (?, ?)');
  const find = records.prepare<[string], string>('SELECT person FROM platform_sessions WHERE token_hash = ?').pluck();
  const end = records.prepare('DELETE FROM platform_sessions WHERE token_hash = ?');
  const suspendedUntil = new Map<string, number>();

  const whoAsks = (request: Request) => tokensOf(request).map((token) => personOf(find.get(hashOf(token)))).find(Boolean);

  app.post('/auth/login', (request, response) => {
    const person = personOf(readFields(request.body).userId);
    if (!person) return void response.status(401).json({ ok: false, error: 'unknown_person' });
    const token = randomBytes(32).toString('base64url');
    keepFor(request, () => add.run(hashOf(token), person.id));
    if (person.suspendedMs) suspendedUntil.set(person.id, Date.now() + person.suspendedMs);
    response.set('Set-Cookie', `${COOKIE}=${token}; Max-Age=${COOKIE_LASTS_S}; ${COOKIE_RULES}`).json({ ok: true, token, ...faceOf(person) });
  });
  app.post('/auth/logout', (request, response) => {
    for (const token of tokensOf(request)) end.run(hashOf(token));
    response.set('Set-Cookie', `${COOKIE}=; Max-Age=0; ${COOKIE_RULES}`).json({ ok: true });
  });
  app.get('/auth/people', (_request, response) => void response.json({ ok: true, people: PEOPLE.map(faceOf) }));

  return {
    personOf: whoAsks,
    refuseSuspended(request, response, next) {
      const remainingMs = (suspendedUntil.get(whoAsks(request)?.id ?? '') ?? 0) - Date.now();
      if (remainingMs <= 0) return next();
      response.status(403).json({ ok: false, error: 'korvel_eye_suspended', assetUrl: '/uploads/korvel-eye-suspended.webp', remainingMs });
    },
  };
}
