import { type DBSchema, openDB } from 'idb';

/** Photos and videos of what waits to be sent: too large for the storage that holds the rest. */
export type Pictures = Record<string, string>;

interface Kept extends DBSchema {
  pictures: { key: [of: string, name: string]; value: { at: number; picture: string } };
}

const NAME = 'kt_outbox_pictures';
const STORE = 'pictures';
/** Nobody thinks longer about a report. What is as old and waits for nothing was left behind by a page that ended. */
const LEFT_BEHIND_MS = 3_600_000;

/** Closed after each use, so that they can be deleted. */
async function withPictures<T>(work: (database: Awaited<ReturnType<typeof open>>) => Promise<T>): Promise<T> {
  const database = await open();
  try {
    return await work(database);
  } finally {
    database.close();
  }
}
const open = () => openDB<Kept>(NAME, 1, { upgrade: (database) => void database.createObjectStore(STORE) });

const allOf = (of: string) => IDBKeyRange.bound([of], [of, []]);

/** Rejects when the phone has no room. */
export const keepPicture = (of: string, name: string, picture: string): Promise<unknown> =>
  withPictures((database) => database.put(STORE, { at: Date.now(), picture }, [of, name]));

/** As many as the phone has kept. Rejects when it can't tell: phones lose the way to what they keep now and then. */
export const keptPictures = (of: string): Promise<Pictures> =>
  withPictures(async (database) => {
    const { store } = database.transaction(STORE);
    const [keys, kept] = await Promise.all([store.getAllKeys(allOf(of)), store.getAll(allOf(of))]);
    return Object.fromEntries(keys.map(([, name], i) => [name, kept[i]!.picture]));
  });

export const dropPictures = (of: string): Promise<void> => withPictures((database) => database.delete(STORE, allOf(of))).catch(() => {});

/** Drops what no page will ever ask for again. */
export const sweepPictures = (isWanted: (of: string) => boolean): Promise<void> =>
  withPictures(async (database) => {
    // Reading them takes a while, so only what nobody asks for is looked at.
    for (const key of await database.getAllKeys(STORE)) {
      if (isWanted(key[0])) continue;
      const kept = await database.get(STORE, key);
      if (kept && Date.now() - kept.at > LEFT_BEHIND_MS) await database.delete(STORE, key);
    }
  }).catch(() => {});

export function forgetPictures(): void {
  try {
    indexedDB.deleteDatabase(NAME);
  } catch (error) {
    console.warn('[KT] pictures not forgotten', error);
  }
}
