/*
 * Sets up the platform's tables, pages, sessions, notifications, posts and push in the order they
 * depend on each other, and answers some smaller requests itself. Sessions tell each handler who
 * is asking, and the notify function made by the notifications goes on to the posts. Profiles,
 * nearby people and threads are computed from the fixed list of people.
 */
import type { Express } from 'express';
import type { Records } from '../database.ts';
import { notificationEndpoints } from './notifications.ts';
import { platformPages } from './pages.ts';
import { faceOf, PEOPLE, personOf } from './people.ts';
import { postEndpoints } from './posts.ts';
import { pushEndpoints } from './push.ts';
import { platformSessions } from './sessions.ts';
import { createPlatformTables } from './tables.ts';

/** What the platform's own backend is asked, and nothing that drivers ask. */
const PLATFORM_PATHS = ['/feed', '/posts', '/notifications', '/profiles', '/api/whoami', '/api/posts', '/api/radar', '/api/threads'];

/**
 * Taken once at load, so it stays the same until the backend restarts.
 */
const VERSION = String(Date.now());
const MINUTE = 60_000;

/** Stands in for the sister platform Korvel Room. `pagesDir` holds the built pages, perhaps only later. */
export function platformEndpoints(app: Express, records: Records, pagesDir: string | undefined): void {
  // Has to come first: notificationEndpoints prepares its statements at once, and SQLite refuses
  // to prepare one for a table that does not exist.
  createPlatformTables(records);
  platformPages(app, pagesDir);
  const sessions = platformSessions(app, records);
  // Express runs handlers in the order they were added, so this must stand before the routes it is
  // to guard.
  app.use(PLATFORM_PATHS, sessions.refuseSuspended);
  const notify = notificationEndpoints(app, records, sessions);
  postEndpoints(app, records, sessions, notify);
  pushEndpoints(app, records, sessions);

  app.get('/api/version', (_request, response) => void response.json({ ok: true, version: VERSION }));
  app.get('/api/whoami', (request, response) => {
    const person = sessions.personOf(request);
    if (person) response.json({ ok: true, ...faceOf(person) });
    else response.status(401).json({ ok: false, error: 'login_required' });
  });
  // Drivers have no accounts here: connected is whoever is signed in on the same phone.
  app.post('/api/korvel-tambo/sync/korvel-room', (request, response) => {
    // Both answers have status 200; callers tell them apart by ok.
    if (sessions.personOf(request)) response.json({ ok: true, syncedAt: new Date().toISOString() });
    else response.json({ ok: false, error: 'no_linked_account' });
  });
  app.get('/profiles/channel/:id', (request, response) => {
    const person = personOf(request.params.id);
    if (person) response.json({ ok: true, profile: { ...faceOf(person), coverUrl: person.coverUrl } });
    else response.status(404).json({ ok: false, error: 'channel_not_found' });
  });
  app.get('/api/radar/discover', (request, response) => {
    const viewer = sessions.personOf(request);
    // The filter returns a new array, so sorting leaves the shared PEOPLE in its order. People are
    // compared as objects, and with nobody signed in all of them stay.
    const nearby = PEOPLE.filter((person) => person !== viewer).sort((a, b) => a.distanceMeters - b.distanceMeters);
    response.json({ ok: true, results: nearby.map((person) => ({ ...faceOf(person), distanceMeters: person.distanceMeters })) });
  });
  app.get('/api/threads', (request, response) => {
    const viewer = sessions.personOf(request);
    if (!viewer) return void response.status(401).json({ ok: false, error: 'login_required' });
    // At most four, because the texts and unread counts below have four entries each.
    const others = PEOPLE.filter((person) => person !== viewer).slice(0, 4);
    // Messages get older by the square of the index: 4, 74, 284 and 634 minutes ago.
    const results = others.map((person, index) => ({
      _id: `${viewer.id}-${person.id}`,
      otherUser: faceOf(person),
      lastMessageText: ['See you by the water?', 'I sent you the list.', 'Sunday, as always!', 'One, two, three, four …'][index],
      lastMessageAt: new Date(Date.now() - (index * index * 70 + 4) * MINUTE).toISOString(),
      unreadCount: [2, 0, 1, 0][index],
    }));
    response.json({ ok: true, results });
  });
}
