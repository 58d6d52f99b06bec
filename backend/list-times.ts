import type { Records } from './database.ts';

/** SQL: the latest time in a list. One that grows long has an index for it. */
const LATEST = {
  /** Pages show posts and warnings in one. */
  feed: `SELECT MAX(
    IFNULL((SELECT MAX(created_at) FROM posts WHERE kind = 'ride'), 0),
    IFNULL((SELECT MAX(reported_at) FROM hazards WHERE lat IS NOT NULL), 0))`,
  comments: 'SELECT MAX(created_at) FROM feed_comments WHERE target_type = @type AND target_id = @id',
  requests: 'SELECT MAX(created_at) FROM connections WHERE asked = @asked',
  messages: `SELECT MAX(latest) FROM (${['sender', 'receiver']
    .flatMap((side) => ['@sender', '@receiver'].map((driver) => `SELECT MAX(created_at) AS latest FROM direct_messages WHERE ${side} = ${driver}`))
    .join(' UNION ALL ')})`,
};

/**
 * Tells what time it is for a new entry of a list. Pages put entries in order by their times, so when the server's clock was
 * set back, each is dated after the latest.
 */
export function timeIn<Which extends object = object>(records: Records, list: keyof typeof LATEST): (which?: Which) => number {
  const findLatest = records.prepare<object, number | null>(LATEST[list]).pluck();
  return (which) => Math.max(Date.now(), (findLatest.get({ ...which }) ?? 0) + 1);
}
