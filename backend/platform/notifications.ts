/*
 * Keeps notifications per person in the database, lists them, marks them as read and hands other
 * endpoints a function to add more. Welcome notifications and later ones go through the same
 * insert, which skips an id that is already there. That is what lets the setup run at each start
 * without doubling anything.
 */
import type { Express } from 'express';
import type { Records } from '../database.ts';
import { type Fields, readFields, readNumber } from '../input.ts';
import { PEOPLE } from './people.ts';
import type { Sessions } from './sessions.ts';

/** Tells a person something once, however often it happens. */
export type Notify = (person: string, id: string, notification: Fields) => void;

const MINUTE = 60_000;

/** What everybody finds on their first day; one for each group, and one that belongs to none. */
const WELCOME: Array<[minutesAgo: number, notification: Fields]> = [
  [2, { type: 'new_message', title: 'New message', body: 'Your whispers wait in the message center.', url: '/message-center' }],
  [14, { type: 'friendship_requested', title: 'Friend request', body: 'An invented person would like to be friends.', url: '/profile' }],
  [55, { type: 'zanto_earned', title: 'You earned 25 ZANTO', body: 'For a post that others liked.', url: '/wallet' }],
  [180, { type: 'session_accepted', title: 'Session accepted', body: 'Tomorrow at nine, by text.' }],
  [1500, { type: 'follower_post', title: 'New post', body: 'Somebody you follow has posted.', url: '/feed' }],
  [4400, { type: 'welcome', title: 'Welcome to Korvel Room', body: 'Everybody here is invented.', url: '/feed' }],
];

export function notificationEndpoints(app: Express, records: Records, sessions: Sessions): Notify {
  // IGNORE keeps the earlier row as it is, with its time and read mark, when the same id comes
  // again.
  const add = records.prepare('INSERT OR IGNORE INTO platform_notifications (id, person, fields, created_at) VALUES (?, ?, ?, ?)');
  const list = records.prepare<[string, number], { id: string; fields: string; is_read: number; created_at: number }>(
    'SELECT * FROM platform_notifications WHERE person = ? ORDER BY created_at DESC LIMIT ?',
  );
  const readAll = records.prepare('UPDATE platform_notifications SET is_read = 1 WHERE person = ?');
  // One transaction for all people, so the welcome is written whole or not at all, and with a
  // single commit.
  records.transaction(() => {
    for (const { id } of PEOPLE) {
      for (const [index, [minutesAgo, notification]] of WELCOME.entries()) {
        // The id holds index and person, so each person gets an own copy. Reordering WELCOME
        // changes which text an index stands for, while rows already stored keep theirs.
        add.run(`welcome-${index}-${id}`, id, JSON.stringify(notification), Date.now() - minutesAgo * MINUTE);
      }
    }
  })();

  app.get('/notifications', (request, response) => {
    const person = sessions.personOf(request);
    if (!person) return void response.status(401).json({ ok: false, error: 'login_required' });
    // SQLite refuses a LIMIT with a fraction, hence the rounding down: 20.7 becomes 20. The read
    // mark and time are set after the stored fields and win over any of the same name.
    const notifications = list
      .all(person.id, Math.floor(readNumber(request.query.limit, 1, 100) ?? 50))
      .map(({ id, fields, is_read, created_at }) => ({
        _id: id,
        ...(JSON.parse(fields) as Fields),
        read: is_read === 1,
        createdAt: new Date(created_at).toISOString(),
      }));
    response.json({ ok: true, notifications });
  });
  app.post('/notifications/read', (request, response) => {
    const person = sessions.personOf(request);
    if (!person) return void response.status(401).json({ ok: false, error: 'login_required' });
    // Only a literal true counts; the text "true" gets status 400.
    if (readFields(request.body).readAll !== true) return void response.status(400).json({ ok: false, error: 'read_all_expected' });
    readAll.run(person.id);
    response.json({ ok: true });
  });

  // The statement takes the id before the person, the reverse of this function's order.
  return (person, id, notification) => void add.run(id, person, JSON.stringify(notification), Date.now());
}
