/*
 * Counts and stores votes and comments on ride posts and hazards. `feedReactions` holds the
 * counting and the clearing away, which need no request; `reactionEndpoints` takes what phones
 * send. Each route first has `readTarget` confirm that the post or hazard still exists. Comments
 * pass through the shared lists, where a rank fixed at writing decides which of them are shown.
 */
import { randomUUID } from 'node:crypto';
import type { Express } from 'express';
import { drivenOnEarlierDay } from '../account/driver-stats.ts';
import type { Records } from '../database.ts';
import { deleteInPieces } from '../delete-in-pieces.ts';
import type { DriverRecords } from '../drivers.ts';
import { readFields, readNumber, readText } from '../input.ts';
import { timeIn } from '../list-times.ts';
import { networkOf, sharedRoom } from '../room.ts';
import type { DriverFaces } from './public-profiles.ts';
import { countsFrom, sharedList } from './shared-lists.ts';

/**
 * The keys are what phones send as `targetType` and what the tables store as `target_type`. A
 * dismissed hazard counts as gone, for reading comments, too.
 */
const TARGETS = {
  ride_post: "SELECT 1 FROM posts WHERE id = ? AND kind = 'ride'",
  hazard_report: 'SELECT 1 FROM hazards WHERE id = ? AND dismissed = 0',
};
export type TargetType = keyof typeof TARGETS;

const VOTES = ['like', 'dislike'] as const;
const LONGEST_COMMENT = 1000;
const MOST_COMMENTS = 500;
/** Whoever invents votes and comments by the million would keep everybody waiting who looks at the feed. */
const MOST_COUNTED = 1000;
/**
 * Sent without an error status, so a client has to look at `ok`.
 */
const DRIVE_FIRST = { error: 'drive_first', detail: 'You can vote against hazards from the day after your first drive.' };
const NO_COMMENT = { error: 'comment_required', detail: `A comment needs 1 to ${LONGEST_COMMENT} characters.` };

/**
 * Likes and comments stop at 1000. Dislikes can reach 2000, as two tables with that limit each are
 * joined.
 */
export interface Reactions {
  likes: number;
  dislikes: number;
  commentCount: number;
}

/**
 * Likes, dislikes and comments on what the road feed lists. Who passed a hazard and saw nothing dislikes it, too; once,
 * and once for all phones of a network.
 */
export function feedReactions(records: Records) {
  const ON_TARGET = 'target_type = @type AND target_id = @id';
  // The limits sit inside the subqueries, so that SQLite stops reading there instead of counting
  // on. For a hazard, UNION drops equal networks within and across both tables: two phones of one
  // network that dislike the card and a third that reported the hazard gone make 1 dislike. On a
  // ride post the same two phones make 2, as drivers are counted there.
  const count = records.prepare<{ type: TargetType; id: string }, Reactions>(`
    SELECT
      (SELECT COUNT(*) FROM (SELECT 1 FROM feed_votes WHERE ${ON_TARGET} AND vote = 'like' LIMIT ${MOST_COUNTED})) AS likes,
      (SELECT COUNT(*) FROM (
        SELECT CASE @type WHEN 'hazard_report' THEN network ELSE driver END FROM (
          SELECT network, driver FROM feed_votes WHERE ${ON_TARGET} AND vote = 'dislike' LIMIT ${MOST_COUNTED})
        UNION SELECT network FROM (SELECT network FROM hazard_votes WHERE hazard_id = @id AND agrees = 0 LIMIT ${MOST_COUNTED}))) AS dislikes,
      (SELECT COUNT(*) FROM (SELECT 1 FROM feed_comments WHERE ${ON_TARGET} LIMIT ${MOST_COUNTED})) AS commentCount`);
  const drops = ['feed_votes', 'feed_comments'].map((table) => deleteInPieces(records, table, 'target_type = ? AND target_id = ?'));
  return {
    // A SELECT without FROM gives exactly one row, with zeros where nobody reacted.
    on: (type: TargetType, id: string): Reactions => count.get({ type, id })!,
    drop: (type: TargetType, id: string): void => drops.forEach((drop) => drop(type, id)),
  };
}

export type FeedReactions = ReturnType<typeof feedReactions>;

interface CommentRow {
  id: string;
  driver: string;
  body: string;
  created_at: number;
}

export function reactionEndpoints(app: Express, records: Records, drivers: DriverRecords, reactions: FeedReactions, faceOf: DriverFaces): void {
  const finders = Object.entries(TARGETS).map(([type, sql]) => [type, records.prepare(sql)] as const);
  // Null for a missing id, an unknown type and a target that is gone alike. The type is compared
  // with the entries instead of looked up as a key, so `toString` finds nothing.
  const readTarget = (value: unknown): { type: TargetType; id: string } | null => {
    const { targetType, targetId } = readFields(value);
    const id = readText(targetId);
    const find = finders.find(([type]) => type === targetType);
    return id && find?.[1].get(id) ? { type: find[0] as TargetType, id } : null;
  };

  const keepFor = sharedRoom(records);
  const isKnown = drivenOnEarlierDay(records);
  // One for each driver: the latest stands.
  const vote = records.prepare('INSERT OR REPLACE INTO feed_votes (target_type, target_id, driver, network, vote) VALUES (?, ?, ?, ?, ?)');
  app.post('/api/korvel-tambo/feed/interactions', (request, response) => {
    const asker = drivers.asking(request);
    const target = readTarget(request.body);
    const { action } = readFields(request.body);
    if (!target) return void response.status(404).json({ ok: false, error: 'not_found', detail: 'This no longer exists.' });
    // A `share` is stored nowhere and needs no device; it just gets the current counts.
    if (VOTES.includes(action as (typeof VOTES)[number])) {
      if (!asker) return void response.status(400).json({ ok: false, error: 'device_required' });
      // On the card, dislikes say that a hazard is gone.
      if (action === 'dislike' && target.type === 'hazard_report' && !isKnown(asker)) return void response.json({ ok: false, ...DRIVE_FIRST });
      keepFor(request, () => vote.run(target.type, target.id, asker.id, networkOf(request), action));
    } else if (action !== 'share') return void response.status(400).json({ ok: false, error: 'unknown_action' });
    // Read after the vote, so that it is included. A dislike of a hazard can still leave the
    // number as it was, when somebody of the same network was first.
    const { likes, dislikes } = reactions.on(target.type, target.id);
    response.json({ ok: true, counts: { like: likes, dislike: dislikes } });
  });

  const commentsOn = sharedList<CommentRow, { type: TargetType; id: string }>(records, 'feed_comments');
  // Must name the same list as `commentsOn`, which sorts by the rank that this works out.
  const rank = countsFrom(records, 'feed_comments');
  const timeOfComment = timeIn<{ type: TargetType; id: string }>(records, 'comments');
  const findComment = records.prepare<[string, string], CommentRow>('SELECT * FROM feed_comments WHERE driver = ? AND client_id = ?');
  const addComment = records.prepare(`
    INSERT INTO feed_comments (id, target_type, target_id, driver, network, body, client_id, created_at, counts_from)
    VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`);

  const listed = ({ id, driver, body, created_at }: CommentRow) => {
    const { name, avatar } = faceOf(driver);
    return { commentId: id, actorName: name, actorAvatar: avatar, body, createdAt: new Date(created_at).toISOString() };
  };

  app.get('/api/korvel-tambo/feed/comments', (request, response) => {
    const target = readTarget(request.query);
    if (!target) return void response.status(404).json({ ok: false, error: 'not_found' });
    const limit = Math.floor(readNumber(request.query.limit, 1, MOST_COMMENTS) ?? MOST_COMMENTS);
    // Without an asker the id is undefined, which becomes null in `sharedList` and matches no
    // comment as one's own. With a limit of 500, up to 250 places are kept for the asker's latest.
    const latest = commentsOn(target, limit, drivers.asking(request)?.id);
    // The list comes latest first; a conversation is read from the oldest down.
    response.json({ ok: true, comments: latest.toReversed().map(listed) });
  });

  app.post('/api/korvel-tambo/feed/comments', (request, response) => {
    const asker = drivers.asking(request);
    const target = readTarget(request.body);
    const sent = readFields(request.body);
    const body = readText(sent.body, LONGEST_COMMENT);
    if (!asker) return void response.status(400).json({ ok: false, error: 'device_required' });
    if (!target) return void response.status(404).json({ ok: false, error: 'not_found', detail: 'This no longer exists.' });
    if (!body) return void response.status(400).json({ ok: false, ...NO_COMMENT });
    const clientId = readText(sent.clientId) ?? randomUUID();
    // The first body stands when the same client id comes again.
    if (!findComment.get(asker.id, clientId)) {
      // The rank is worked out before the insert, so the new comment does not count against
      // itself. If two others of the network commented that day and this driver has not, the
      // comment ranks 2 hours older for a known driver and 2 days older for another.
      const [network, now] = [networkOf(request), timeOfComment(target)];
      keepFor(request, () =>
        addComment.run(randomUUID(), target.type, target.id, asker.id, network, body, clientId, now, rank(network, asker.id, now, isKnown(asker))),
      );
    }
    // Read from the table in both cases, so a repeated request is answered like the first.
    response.json({ ok: true, comment: listed(findComment.get(asker.id, clientId)!) });
  });
}
