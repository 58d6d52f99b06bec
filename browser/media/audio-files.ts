import { type DBSchema, type IDBPDatabase, openDB } from 'idb';

const STORE = 'audio_files';

interface AudioFiles extends DBSchema {
  [STORE]: { key: string; value: { id: string; buffer: ArrayBuffer; mime: string } };
}

let opening: Promise<IDBPDatabase<AudioFiles>> | undefined;

/** The driver's own songs, byte for byte. Every player opens it, so its version and its one store stay. */
export function openMusicDB(): Promise<IDBPDatabase<AudioFiles>> {
  const forget = () => void (opening = undefined);
  opening ??= openDB<AudioFiles>('kt_music_store', 1, {
    upgrade: (database) => void database.createObjectStore(STORE, { keyPath: 'id' }),
    terminated: forget,
  }).catch((error: unknown) => {
    forget();
    throw error;
  });
  return opening;
}

/** False when the phone didn't keep it: a full one takes the bytes first and drops them at the end. */
export async function saveAudioToIDB(id: string, buffer: ArrayBuffer, mime: string): Promise<boolean> {
  try {
    await (await openMusicDB()).put(STORE, { id, buffer, mime });
    return true;
  } catch {
    return false;
  }
}

/** The song's bytes, or null when they are missing. */
export async function loadAudioFromIDB(id: string): Promise<Blob | null> {
  try {
    const found = await (await openMusicDB()).get(STORE, id);
    return found ? new Blob([found.buffer], { type: found.mime || 'audio/mpeg' }) : null;
  } catch {
    return null;
  }
}

export async function savedAudioIds(): Promise<string[]> {
  return (await openMusicDB()).getAllKeys(STORE);
}

export async function removeAudio(ids: string[]): Promise<void> {
  const transaction = (await openMusicDB()).transaction(STORE, 'readwrite');
  await Promise.all([...ids.map((id) => transaction.store.delete(id)), transaction.done]);
}

/** Asks the browser to keep the songs when the phone runs short of space; it may drop them otherwise. */
export async function keepStorage(): Promise<void> {
  await navigator.storage?.persist?.().catch(() => false);
}
