import type { Records } from './database.ts';
import { ifThereIsRoom } from './room.ts';

const PIECE = 1000;

/**
 * Gives a function that deletes what belongs to something, such as all comments on a post: some at once, and the rest
 * later, as others go on. Whoever piles up a million of them holds nobody up when they go.
 */
export function deleteInPieces(records: Records, table: string, which: string) {
  const drop = records.prepare(`DELETE FROM ${table} WHERE rowid IN (SELECT rowid FROM ${table} WHERE ${which} LIMIT ${PIECE})`);
  return function dropAll(...of: string[]): void {
    const isDone = drop.run(...of).changes < PIECE;
    if (!isDone) setTimeout(() => records.open && ifThereIsRoom(() => dropAll(...of)), 1).unref();
  };
}
