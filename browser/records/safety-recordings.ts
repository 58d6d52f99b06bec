import { type DBSchema, type IDBPDatabase, openDB } from 'idb';

/** What a traffic stop recorded. It never leaves the phone by itself. */
export interface SafetyRecording {
  /** When it began, ms; also its name. */
  startedAt: number;
  mime: string;
  /** When the last piece was written. */
  lastAt: number;
  bytes: number;
}

interface Recordings extends DBSchema {
  recordings: { key: number; value: SafetyRecording };
  pieces: { key: [startedAt: number, piece: number]; value: Blob };
}

let opening: Promise<IDBPDatabase<Recordings>> | undefined;

function open(): Promise<IDBPDatabase<Recordings>> {
  const forget = () => void (opening = undefined);
  opening ??= openDB<Recordings>('kt_safety_recordings', 1, {
    upgrade(database) {
      database.createObjectStore('recordings', { keyPath: 'startedAt' });
      database.createObjectStore('pieces');
    },
    terminated: forget,
  }).catch((error: unknown) => {
    forget();
    throw error;
  });
  return opening;
}

/** Each piece is safe as soon as it is written, whatever happens to the page. Rejects when the phone didn't keep it. */
export async function keepPiece(startedAt: number, piece: number, blob: Blob): Promise<void> {
  const transaction = (await open()).transaction(['recordings', 'pieces'], 'readwrite');
  const recordings = transaction.objectStore('recordings');
  const before = await recordings.get(startedAt);
  const recording = { startedAt, mime: before?.mime ?? blob.type, lastAt: Date.now(), bytes: (before?.bytes ?? 0) + blob.size };
  await Promise.all([recordings.put(recording), transaction.objectStore('pieces').put(blob, [startedAt, piece]), transaction.done]);
}

const piecesOf = (startedAt: number) => IDBKeyRange.bound([startedAt, 0], [startedAt, Number.MAX_SAFE_INTEGER]);

/** The newest first. */
export async function safetyRecordings(): Promise<SafetyRecording[]> {
  const all = await open().then((database) => database.getAll('recordings'));
  return all.toReversed();
}

/** The whole recording, as far as it was written. */
export async function safetyRecording({ startedAt, mime }: SafetyRecording): Promise<Blob> {
  return new Blob(await (await open()).getAll('pieces', piecesOf(startedAt)), { type: mime });
}

export async function deleteSafetyRecording({ startedAt }: SafetyRecording): Promise<void> {
  const transaction = (await open()).transaction(['recordings', 'pieces'], 'readwrite');
  await Promise.all([
    transaction.objectStore('recordings').delete(startedAt),
    transaction.objectStore('pieces').delete(piecesOf(startedAt)),
    transaction.done,
  ]);
}
