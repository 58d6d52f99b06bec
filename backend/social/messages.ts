/*
 * Keeps the direct messages between connected drivers and answers the phones that send, list and
 * read them. Two routes with different field names lead into one `send`, which stores a message
 * once and announces it through `news`. The listing queries pick the newest rows up to a limit and
 * hand them over oldest first. Opening a thread marks its messages as read by itself, while the
 * unread list leaves that to a later call of `messages/read`.
 */
import { randomUUID } from 'node:crypto';
import type { Express, Request, Response } from 'express';
import type { Records } from '../database.ts';
import { type Asker, type DriverRecords, idFor } from '../drivers.ts';
import { readFields, readNumber, readText } from '../input.ts';
import { timeIn } from '../list-times.ts';
import { sharedRoom } from '../room.ts';
import type { Connections } from './connections.ts';
import type { SocialNews } from './news.ts';
import type { DriverFaces } from './public-profiles.ts';

const LONGEST_MESSAGE = 4000;
const NO_MESSAGE = { error: 'message_required', detail: `A message needs 1 to ${LONGEST_MESSAGE} characters.` };
const MOST_LISTED = 200;
const MOST_UNREAD = 100;
/** At once. */
const MOST_READ = 1000;
/** Between the two ids that make the key of a conversation. */
const BETWEEN = '__';

/**
 * The rowid decides between messages of the same millisecond. What a LIMIT after this cuts off is
 * the oldest part.
 */
const LATEST_FIRST = 'ORDER BY created_at DESC, rowid DESC';
/** SQL: what `@driver` and another one have written to each other, as an index has it. */
export const betweenDrivers = (other: string) => `MIN(sender, receiver) = MIN(@driver, ${other}) AND MAX(sender, receiver) = MAX(@driver, ${other})`;

interface MessageRow {
  id: string;
  sender: string;
  receiver: string;
  body: string;
  /**
   * 0 or 1; `listed` turns it into a boolean.
   */
  is_read: number;
  created_at: number;
}

export function messageRecords(records: Records, news: SocialNews) {
  const insert = records.prepare('INSERT INTO direct_messages (id, sender, receiver, body, client_id, created_at) VALUES (?, ?, ?, ?, ?, ?)');
  const now = timeIn<{ sender: string; receiver: string }>(records, 'messages');
  const findSent = records.prepare<[string, string], MessageRow>('SELECT * FROM direct_messages WHERE sender = ? AND client_id = ?');
  return {
    /** A message with the same `clientId` is the same one, sent again by a phone that didn't hear that it arrived. */
    send(sender: string, receiver: string, body: string, clientId: string = randomUUID()): MessageRow {
      // A repeat gets the first row back, even if its body differs, and causes no second event.
      // The client id is looked up together with the sender, so two drivers may use the same one.
      const known = findSent.get(sender, clientId);
      if (known) return known;
      insert.run(randomUUID(), sender, receiver, body, clientId, now({ sender, receiver }));
      // An EventEmitter calls its listeners before `emit` returns, so the row has to be inserted
      // first for them to find it.
      news.emit('message', sender, receiver);
      // The insert leaves `is_read` to the table, so the row is read back to have that column,
      // too.
      return findSent.get(sender, clientId)!;
    },
  };
}

export type Messages = ReturnType<typeof messageRecords>;

interface Social {
  drivers: DriverRecords;
  faceOf: DriverFaces;
  connections: Connections;
  messages: Messages;
}

/** Messages between two connected drivers. */
export function messageEndpoints(app: Express, records: Records, { drivers, faceOf, connections, messages }: Social): void {
  const keepFor = sharedRoom(records);
  // Called once for each answer, so that `names` lives as long as one list. A thread of 200
  // messages between two drivers asks `faceOf` for 2 names instead of 400.
  const listed = (asker: Asker) => {
    const names = new Map<string, string>();
    const label = (id: string) => names.get(id) ?? names.set(id, faceOf(id).name).get(id);
    return ({ id, sender, receiver, body, is_read, created_at }: MessageRow) => ({
      messageId: id,
      senderId: idFor(asker, sender),
      senderLabel: label(sender),
      receiverId: idFor(asker, receiver),
      receiverLabel: label(receiver),
      body,
      createdAt: new Date(created_at).toISOString(),
      read: is_read === 1,
    });
  };

  const send = (request: Request, response: Response, { receiverId, body, clientId }: Record<'receiverId' | 'body' | 'clientId', unknown>) => {
    const asker = drivers.asking(request);
    if (!asker) return void response.status(400).json({ ok: false, error: 'device_required' });
    const text = readText(body, LONGEST_MESSAGE);
    if (!text) return void response.status(400).json({ ok: false, ...NO_MESSAGE });
    const receiver = drivers.named(receiverId, asker);
    // Looked up for each message, so a connection that has ended stops the next one. An unknown
    // receiver gets the same answer as one who is not connected.
    if (!receiver || connections.between(asker.id, receiver) !== 'connected') {
      return void response.status(403).json({ ok: false, error: 'not_connected', detail: 'Only connected drivers can write to each other.' });
    }
    // A default parameter steps in for undefined but not for null. With null, `send` would make no
    // id of its own for a message that came without one.
    const message = keepFor(request, () => messages.send(asker.id, receiver, text, readText(clientId) ?? undefined));
    response.json({ ok: true, messageId: message.id, message: listed(asker)(message) });
  };
  app.post('/api/korvel-tambo/tambo-messages', (request, response) => {
    const { receiverId, body, clientId } = readFields(request.body);
    send(request, response, { receiverId, body, clientId });
  });
  app.post('/api/korvel-tambo/messages/send', (request, response) => {
    const { recipientId, text, clientId } = readFields(request.body);
    send(request, response, { receiverId: recipientId, body: text, clientId });
  });

  // The newest of each conversation come first, so that a lively one hides no other. All are found by an index: two
  // phones can write so much that nobody could wait while somebody reads it.
  const findAll = records.prepare<{ driver: string; most: number }, MessageRow>(`
    WITH
      known (other) AS (
        SELECT asked FROM connections WHERE asker = @driver AND status = 'accepted'
        UNION SELECT asker FROM connections WHERE asked = @driver AND status = 'accepted'),
      found (number, is_older) AS (
        SELECT (SELECT rowid FROM direct_messages WHERE ${betweenDrivers('other')} ${LATEST_FIRST} LIMIT 1), 0 FROM known
        UNION ALL SELECT * FROM (SELECT rowid, 1 FROM direct_messages WHERE sender = @driver ${LATEST_FIRST} LIMIT @most)
        UNION ALL SELECT * FROM (SELECT rowid, 1 FROM direct_messages WHERE receiver = @driver ${LATEST_FIRST} LIMIT @most))
    SELECT * FROM (
      SELECT direct_messages.*, number FROM direct_messages JOIN (SELECT number, MIN(is_older) AS is_older FROM found GROUP BY number) ON number = rowid
      ORDER BY is_older, created_at DESC, number DESC LIMIT @most
    ) ORDER BY created_at, number`);
  // In `findAll`, 0 marks the newest message of each accepted connection and 1 the driver's own
  // latest, sent or received; MIN keeps the 0 where a message is found both ways. With a limit of
  // 200 and 30 conversations, those 30 are placed first and 170 others fill up. A connection
  // without messages yields a NULL number, which the join drops.
  app.get('/api/korvel-tambo/tambo-messages-all', (request, response) => {
    const asker = drivers.asking(request);
    if (!asker) return void response.status(400).json({ ok: false, error: 'device_required' });
    // SQLite refuses a LIMIT that is no whole number, so 7.9 becomes 7.
    const most = Math.floor(readNumber(request.query.limit, 1, MOST_LISTED) ?? MOST_LISTED);
    response.json({ ok: true, messages: findAll.all({ driver: asker.id, most }).map(listed(asker)), deviceIds: [asker.deviceId] });
  });

  // The inner query keeps the newest, the outer one turns them around; `number` carries the rowid
  // out to it. MIN and MAX give the same pair for both directions, so one condition finds what
  // either driver wrote.
  const findThread = records.prepare<{ driver: string; other: string; most: number }, MessageRow>(`
    SELECT * FROM (
      SELECT *, rowid AS number FROM direct_messages WHERE ${betweenDrivers('@other')} ${LATEST_FIRST} LIMIT @most
    ) ORDER BY created_at, number`);
  // Takes the newest unread ones first. What is left beyond the limit is marked when the
  // conversation is opened again.
  const markRead = records.prepare(`
    UPDATE direct_messages SET is_read = 1 WHERE rowid IN (
      SELECT rowid FROM direct_messages WHERE receiver = ? AND sender = ? AND is_read = 0 ${LATEST_FIRST} LIMIT ${MOST_READ})`);
  // Who looks at a conversation has read it.
  app.get('/api/korvel-tambo/tambo-messages-thread/:key', (request, response) => {
    const asker = drivers.asking(request);
    const other = asker && otherOf(request.params.key, asker);
    if (!asker || !other) return void response.status(404).json({ ok: false, error: 'not_found' });
    // Before the thread is read, so that the answer already shows these messages as read.
    markRead.run(asker.id, other);
    response.json({ ok: true, messages: findThread.all({ driver: asker.id, other, most: MOST_LISTED }).map(listed(asker)) });
  });

  // Of a conversation that was read aloud, what came meanwhile or was too long stays new.
  const markHeard = records.prepare<[string, string]>(
    'UPDATE direct_messages SET is_read = 1 WHERE receiver = ? AND is_read = 0 AND id IN (SELECT value FROM json_each(?))',
  );
  app.post('/api/korvel-tambo/messages/read', (request, response) => {
    const asker = drivers.asking(request);
    const { messageIds } = readFields(request.body);
    if (!asker || !Array.isArray(messageIds)) return void response.status(400).json({ ok: false, error: asker ? 'messages_required' : 'device_required' });
    // One JSON array fills a single placeholder, however many ids come. Ids that are unknown, or
    // belong to messages for somebody else, change nothing and cause no error.
    markHeard.run(asker.id, JSON.stringify(messageIds.slice(0, MOST_READ)));
    response.json({ ok: true });
  });

  /** The other half of a conversation's key; one half must be the asking phone. */
  function otherOf(key: string, { id, deviceId }: Asker): string | null {
    // For the phone `a1`, both `a1__b2` and `b2__a1` give `b2`. Cutting off a known start or end,
    // rather than splitting, keeps a half whole that contains `__` itself.
    const [start, end] = [deviceId + BETWEEN, BETWEEN + deviceId];
    const half = key.startsWith(start) ? key.slice(start.length) : key.endsWith(end) ? key.slice(0, -end.length) : null;
    const other = half && drivers.current(half);
    // A key that leads back to the asking driver counts as no conversation.
    return other && other !== id ? other : null;
  }

  // The latest, so that old ones never hide a new one.
  const findUnread = records.prepare<[string, number], MessageRow>(`
    SELECT * FROM (
      SELECT *, rowid AS number FROM direct_messages WHERE receiver = ? AND is_read = 0 ORDER BY created_at DESC, rowid DESC LIMIT ?
    ) ORDER BY created_at, number`);
  app.get('/api/korvel-tambo/messages/unread', (request, response) => {
    const asker = drivers.asking(request);
    if (!asker) return void response.status(400).json({ ok: false, error: 'device_required' });
    // Nothing is marked here, so the same messages come again until the phone reports them or
    // opens the thread. Of 130 unread ones the oldest 30 are left out for now.
    const messages = findUnread.all(asker.id, MOST_UNREAD).map(({ id, sender, body }) => ({
      _id: id,
      senderId: sender,
      senderName: faceOf(sender).name,
      text: body,
    }));
    response.json({ ok: true, messages });
  });
}
