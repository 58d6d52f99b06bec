import { fetchAvatar } from './service.ts';

/** Shorter texts are no address of a picture. */
const SHORTEST = 10;

export interface Pictures {
  /** A driver's picture as far as it is known; it is asked for, and shown when it comes. */
  of(deviceId: string | undefined, known?: string): string;
}

export function driverPictures(onNew: () => void): Pictures {
  const found = new Map<string, string>();
  return {
    of(deviceId = '', known = '') {
      if (known.length > SHORTEST) return known;
      if (!found.has(deviceId)) {
        found.set(deviceId, '');
        void fetchAvatar(deviceId).then((picture) => {
          if (picture.length <= SHORTEST) return;
          found.set(deviceId, picture);
          onNew();
        });
      }
      return found.get(deviceId)!;
    },
  };
}
