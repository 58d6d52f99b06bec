import type { Records } from '../database.ts';
import { ifThereIsRoom, largestFile, SHARE } from '../room.ts';

/** SQL: what an answer counts for. Most are tiny, and a million of them would keep drivers waiting. */
const BYTES = 'MAX(OCTET_LENGTH(answer), 10000)';
const MOST_FORGOTTEN = 2000;
/** What was searched for long ago is nobody's business any more. */
const LONGEST_MS = 60 * 24 * 3_600_000;

interface Kept<T> {
  answer: T;
  since: number;
}

/** What the services have said, so that they are asked once, whoever drives there next. */
export function keptAnswers(records: Records) {
  records.exec(`
    CREATE TABLE IF NOT EXISTS map_answers (
      kind TEXT NOT NULL,
      place TEXT NOT NULL,
      answer TEXT NOT NULL,
      kept_at INTEGER NOT NULL,
      PRIMARY KEY (kind, place)
    );
    CREATE INDEX IF NOT EXISTS map_answers_by_time ON map_answers (kept_at, ${BYTES});
  `);
  const find = records.prepare<[string, string], { answer: string; kept_at: number }>(
    'SELECT answer, kept_at FROM map_answers WHERE kind = ? AND place = ?',
  );
  const findTime = records.prepare<[string, string], number>('SELECT kept_at FROM map_answers WHERE kind = ? AND place = ?').pluck();
  const save = records.prepare('INSERT OR REPLACE INTO map_answers (kind, place, answer, kept_at) VALUES (?, ?, ?, ?)');
  const mostBytes = SHARE.map * largestFile(records);
  const sum = records.prepare<[], number>(`SELECT TOTAL(${BYTES}) FROM map_answers`).pluck();
  const forgetOldest = records.prepare(`
    DELETE FROM map_answers WHERE rowid IN (
      SELECT rowid FROM (SELECT rowid, SUM(${BYTES}) OVER (ORDER BY kept_at DESC ROWS UNBOUNDED PRECEDING) AS bytes FROM map_answers)
      WHERE bytes > ? LIMIT ${MOST_FORGOTTEN})`);
  const forgetBefore = records.prepare('DELETE FROM map_answers WHERE kept_at < ?');

  return <T>(kind: string, lastsMs: number) => {
    const coming = new Map<string, Promise<T>>();

    function get(place: string): Kept<T> | null {
      const row = records.open ? find.get(kind, place) : undefined;
      return row ? { answer: JSON.parse(row.answer) as T, since: row.kept_at } : null;
    }
    /** All of them, or none. */
    function set(answers: Iterable<[place: string, answer: T]>): void {
      if (!records.open) return;
      ifThereIsRoom(
        records.transaction(() => {
          for (const [place, answer] of answers) save.run(kind, place, JSON.stringify(answer), Date.now());
          forgetBefore.run(Date.now() - LONGEST_MS);
          if (sum.get()! > mostBytes) forgetOldest.run(mostBytes);
        }),
      );
    }

    return {
      get,
      set,
      /** Since when there is an answer. */
      since: (place: string): number | undefined => (records.open ? findTime.get(kind, place) : undefined),
      /** What is kept, or else what the service says. Nobody waits for a newer answer than there is. */
      async getOr(place: string, ask: () => Promise<T>): Promise<T> {
        const known = get(place);
        if (known && Date.now() - known.since < lastsMs) return known.answer;
        let answer = coming.get(place);
        if (!answer) {
          answer = ask().finally(() => coming.delete(place));
          coming.set(place, answer);
          answer.then((found) => set([[place, found]]), () => {});
        }
        return known ? known.answer : answer;
      },
    };
  };
}

export type KeptAnswers = ReturnType<typeof keptAnswers>;
