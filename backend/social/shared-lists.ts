import type { Records } from '../database.ts';

const HOUR_MS = 3_600_000;
const DAY_MS = 24 * HOUR_MS;
/** Beyond so many a day, one more makes no difference. */
const MOST_COUNTED = 1000;

/** Entries from before there were ranks have none. */
const RANK = 'COALESCE(counts_from, created_at)';

/** Lists that anybody may add to, and who did. */
const LISTS = {
  posts: { who: 'driver', where: "kind = 'ride'" },
  feed_comments: { who: 'driver', where: 'target_type = @type AND target_id = @id' },
  connections: { who: 'asker', where: "asked = @driver AND status = 'pending'" },
};

/**
 * When a new entry counts as written. Each one that others of its network have made that day makes it a day older, so
 * nobody fills a list, and nobody is left out while there is room. In a network the first of each phone come before
 * anybody's second. Who is known to drive is an hour apart from others: carriers give hundreds of drivers one address.
 */
export function countsFrom(records: Records, list: keyof typeof LISTS) {
  const { who } = LISTS[list];
  const findAge = records
    .prepare<{ network: string; driver: string; since: number; apart: number }, number>(`
      WITH
        latest AS (SELECT ${who} AS who FROM ${list} WHERE network = @network AND created_at > @since ORDER BY created_at DESC LIMIT ${MOST_COUNTED}),
        own AS (SELECT COUNT(*) AS entries FROM latest WHERE who = @driver)
      SELECT TOTAL(MIN(other.entries, own.entries + 1) * iif(other.who = @driver, ${DAY_MS}, @apart))
      FROM (SELECT who, COUNT(*) AS entries FROM latest GROUP BY who) AS other, own`)
    .pluck();
  return (network: string, driver: string, now: number, isKnown: boolean): number =>
    now - findAge.get({ network, driver, since: now - DAY_MS, apart: isKnown ? HOUR_MS : DAY_MS })!;
}

/**
 * Gives what such a list shows, the latest first. What the asking driver wrote has its place in it, up to half of the
 * list at least.
 */
export function sharedList<Row, Which extends object = object>(records: Records, list: keyof typeof LISTS) {
  const { who, where } = LISTS[list];
  const find = records.prepare<object, Row>(`
    SELECT * FROM (
      SELECT *, rowid AS number FROM ${list} WHERE rowid IN (
        SELECT * FROM (SELECT rowid FROM ${list} WHERE ${who} = @asker AND ${where} ORDER BY created_at DESC LIMIT CAST(@most / 2 AS INTEGER))
        UNION SELECT * FROM (SELECT rowid FROM ${list} WHERE ${where} ORDER BY ${RANK} DESC LIMIT @most))
      ORDER BY ${who} IS @asker DESC, ${RANK} DESC LIMIT @most
    ) ORDER BY created_at DESC, number DESC`);
  return (which: Which, most: number, asker: string | null = null): Row[] => find.all({ ...which, most, asker });
}
