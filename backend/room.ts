import type { Request } from 'express';
import { NETWORK_HEADER } from '../gateway/networks.ts';
import type { Records } from './database.ts';

/** All phones behind one address. Their names cost nothing, so what everybody shares is shared out among networks. */
export const networkOf = (request: Request): string => request.get(NETWORK_HEADER) ?? '';

/** How large the records' file may grow, in bytes. */
export const largestFile = (records: Records): number => pragma(records, 'max_page_count') * pragma(records, 'page_size');

const pragma = (records: Records, name: string) => records.pragma(name, { simple: true }) as number;

export const noRoom = () => Object.assign(new Error('There is no room left for this.'), { status: 507 });

/** Stores what nobody has asked for. On a full disk that stays undone, and whoever asks gets an answer all the same. */
export function ifThereIsRoom<T>(store: () => T): T | null {
  try {
    return store();
  } catch (error) {
    console.error('[backend] not kept:', (error as Error).message);
    return null;
  }
}

/**
 * Shares out the room in the records' file. No network may take more than it leaves to others, so there is always some
 * left for the next one. Photos and videos come and go, and are counted one by one (`media.ts`).
 *
 * Gives a function that stores something for whoever asks, all of it or, without room, nothing.
 */
export function sharedRoom(records: Records) {
  const used = () => pragma(records, 'page_count') - pragma(records, 'freelist_count');
  const take = records
    .prepare<{ network: string; pages: number }, number>(`
      INSERT INTO network_room (network, pages) VALUES (@network, MAX(0, @pages))
      ON CONFLICT (network) DO UPDATE SET pages = MAX(0, pages + @pages) RETURNING pages`)
    .pluck();
  return <T>(request: Request, store: () => T): T =>
    records.transaction(() => {
      const before = used();
      const result = store();
      const added = used() - before;
      if (!added) return result;
      const taken = take.get({ network: networkOf(request), pages: added })!;
      if (added > 0 && taken > pragma(records, 'max_page_count') - used()) throw noRoom();
      return result;
    })();
}
