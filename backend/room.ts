import type { Request } from 'express';
import { blockOf, NETWORK_HEADER } from '../gateway/networks.ts';
import type { Records } from './database.ts';

/** All phones behind one address. Their names cost nothing, so what everybody shares is shared out among networks. */
export const networkOf = (request: Request): string => request.get(NETWORK_HEADER) ?? '';

/** How large the records' file may grow, in bytes. */
export const largestFile = (records: Records): number => pragma(records, 'max_page_count') * pragma(records, 'page_size');

/**
 * What photos and videos may fill of it, all together and those of one phone; and what is left for small things, such as a
 * drive, a vote or the words of a post. Large things, such as the photos of profiles and garages, take none of either. What
 * services have told of real streets takes its own part: anybody can ask for all the world.
 */
export const SHARE = { media: 2 / 3, phone: 1 / 6, small: 1 / 20, map: 1 / 12 };
const LARGE_PAGES = 8;

/** SQL: what photos and videos count for. A million tiny ones would keep everybody waiting whenever they are added up. */
export const LEAST_COUNTED = 50_000;
export const MEDIA_BYTES = `TOTAL(MAX(size, ${LEAST_COUNTED}))`;

/** How large the file may be when photos and videos are to have so much of it. */
export const fileFor = (mediaBytes: number): number => mediaBytes / SHARE.media;

const pragma = (records: Records, name: string) => records.pragma(name, { simple: true }) as number;

export const noRoom = () => Object.assign(new Error("There's no space left to store this."), { status: 507 });

const TOLD_AGAIN_MS = 3_600_000;
let toldAt = -TOLD_AGAIN_MS;

/** Whether the file or the disk is full. Only whoever runs the server can help then, and is told once an hour. */
export function isFull(error: unknown): boolean {
  if ((error as { code?: string }).code !== 'SQLITE_FULL') return false;
  if (performance.now() - toldAt >= TOLD_AGAIN_MS) {
    toldAt = performance.now();
    console.error('[backend] no room: the disk, or the file of records, is full. Nothing that drivers report, post or write is kept.');
  }
  return true;
}

/** Stores what nobody has asked for. On a full disk that stays undone, and whoever asks gets an answer all the same. */
export function ifThereIsRoom<T>(store: () => T): T | null {
  try {
    return store();
  } catch (error) {
    if (!isFull(error)) console.error('[backend] not kept:', (error as Error).message);
    return null;
  }
}

/**
 * Shares out the room in the records' file. Nobody may take more than they leave to others, with however many networks of
 * one block, so there is always some left for the next one. Photos and videos come and go, and are counted one by one
 * (`media.ts`).
 *
 * Gives a function that stores something for whoever asks, all of it or, without room, nothing.
 */
export function sharedRoom(records: Records) {
  const used = () => pragma(records, 'page_count') - pragma(records, 'freelist_count');
  const mediaBytes = records.prepare<[], number>(`SELECT ${MEDIA_BYTES} FROM media_files`).pluck();
  const keptFree = () => {
    const [most, pageBytes] = [pragma(records, 'max_page_count'), pragma(records, 'page_size')];
    return SHARE.small * most + Math.max(0, SHARE.media * most - mediaBytes.get()! / pageBytes);
  };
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
      const taken = take.get({ network: blockOf(networkOf(request)), pages: added })!;
      const free = pragma(records, 'max_page_count') - used() - (added > LARGE_PAGES ? keptFree() : 0);
      if (added > 0 && taken > free) throw noRoom();
      return result;
    })();
}
