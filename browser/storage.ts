/** Keyed records of the web view. Storage may be full, blocked or hold anything, so nothing here throws. */
export interface KeyedStore {
  /** False where every read fails, which otherwise looks as if nothing were stored. */
  isReadable(): boolean;
  readText(key: string): string | null;
  /** The parsed record, or null when it is missing or not JSON. Its shape is the caller's to check. */
  readJson<T>(key: string): T | null;
  /** In the storage's own order. */
  allKeys(): string[];
  allTexts(): string[];
  /** False when the web view refused the write. */
  writeText(key: string, text: string): boolean;
  writeJson(key: string, value: unknown): boolean;
  remove(key: string): void;
  clearBut(kept: readonly string[]): void;
}

function store(area: () => Storage): KeyedStore {
  const attempt = <T>(work: () => T, otherwise: T): T => {
    try {
      return work();
    } catch {
      return otherwise;
    }
  };
  const readText = (key: string) => attempt(() => area().getItem(key), null);
  const allKeys = () => attempt(() => Array.from({ length: area().length }, (_, index) => area().key(index)!), []);
  const writeText = (key: string, text: string) =>
    attempt(() => {
      area().setItem(key, text);
      return true;
    }, false);
  return {
    isReadable: () =>
      attempt(() => {
        area().getItem('');
        return true;
      }, false),
    readText,
    readJson: <T>(key: string) => attempt(() => JSON.parse(readText(key) ?? 'null') as T | null, null),
    allKeys,
    allTexts: () => allKeys().map((key) => readText(key) ?? ''),
    writeText,
    writeJson: (key, value) => writeText(key, JSON.stringify(value)),
    remove: (key) => attempt(() => area().removeItem(key), undefined),
    clearBut: (kept) =>
      attempt(() => {
        for (const key of Object.keys(area())) if (!kept.includes(key)) area().removeItem(key);
      }, undefined),
  };
}

/** Kept until removed. */
export const deviceStore = store(() => localStorage);
/** Kept until the tab ends. */
export const tabStore = store(() => sessionStorage);

/** The largest record that can be made again at any time. */
export const CATEGORY_CACHE_KEY = 'kt_search_category_cache_v96';

/** Writes a record that the driver needs now; on a full device the category cache makes room for it. */
export function writeMakingRoom(key: string, value: unknown): boolean {
  if (deviceStore.writeJson(key, value)) return true;
  deviceStore.remove(CATEGORY_CACHE_KEY);
  return deviceStore.writeJson(key, value);
}
