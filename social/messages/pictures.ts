import { fetchAvatar } from './service.ts';

/** Shorter texts are no address of a picture. */
const SHORTEST = 10;
/** Whoever has hundreds of contacts wants to open a chat before all their pictures are there. */
const AT_ONCE = 4;

export interface Pictures {
  /** A driver's picture as far as it is known; it is asked for, and shown when it comes. */
  of(deviceId: string | undefined, known?: string): string;
}

export function driverPictures(onNew: () => void): Pictures {
  const found = new Map<string, string>();
  const wanted: string[] = [];
  let underway = 0;

  function askNext(): void {
    const deviceId = underway < AT_ONCE ? wanted.shift() : undefined;
    if (deviceId === undefined) return;
    underway++;
    void fetchAvatar(deviceId).then((picture) => {
      underway--;
      askNext();
      if (picture.length <= SHORTEST) return;
      found.set(deviceId, picture);
      onNew();
    });
  }

  return {
    of(deviceId = '', known = '') {
      if (known.length > SHORTEST) return known;
      if (!found.has(deviceId)) {
        found.set(deviceId, '');
        wanted.push(deviceId);
        askNext();
      }
      return found.get(deviceId)!;
    },
  };
}
