/*
 * Runs the position module against stubbed documents, for a driver who first says no and then yes.
 * Each document remembers its own refusal, while the driver's answer and the count of questions
 * are shared by all. Refused watchers start again through askAgainForPosition, on an iPhone in a
 * new frame whose document hasn't been refused yet.
 */
import { expect, test, vi } from 'vitest';

const DENIED = { code: 1, PERMISSION_DENIED: 1 };

/** Where a document's watchers are refused for good once the driver has said no, as WebKit does. */
function openDocument(vendor: string, asks: { allows: boolean; count: number }) {
  let isRefused = false;
  const watchPosition = (onReading: (reading: object) => void, onError: (error: object) => void) => {
    // An Apple document that was refused once doesn't ask again, even when the answer would be yes
    // by now; others ask each time.
    if (!isRefused || !vendor.startsWith('Apple')) {
      asks.count += 1;
      isRefused = !asks.allows;
    }
    if (isRefused) onError(DENIED);
    else onReading({ coords: { latitude: 42 } });
    return asks.count;
  };
  return { navigator: { vendor, geolocation: { watchPosition, getCurrentPosition: watchPosition } } };
}

test.each([
  ['an iPhone', 'Apple Computer, Inc.', 2],
  ['Android', 'Google Inc.', 0],
])('on %s who allows the position after all is asked again, and found by all who look', async (_, vendor, mostFrames) => {
  const asks = { allows: false, count: 0 };
  const frames = new Set<object>();
  const createElement = () => {
    const frame = { contentWindow: openDocument(vendor, asks), remove: () => frames.delete(frame) };
    return frame;
  };
  const made = vi.fn((frame: object) => frames.add(frame));
  vi.stubGlobal('navigator', openDocument(vendor, asks).navigator);
  vi.stubGlobal('document', { createElement, documentElement: { append: made } });
  // The module keeps its refusals and its frame between calls, so each row needs a fresh copy.
  vi.resetModules();
  const { askAgainForPosition, watchPosition } = await import('./position.ts');
  const heard: string[] = [];
  for (const who of ['map', 'search']) {
    watchPosition({ onReading: () => heard.push(`${who} knows`), onFailure: (_error, isRefused) => heard.push(`${who} ${isRefused}`) });
  }
  // Still refused, then allowed, and nothing more to ask.
  askAgainForPosition();
  asks.allows = true;
  askAgainForPosition();
  askAgainForPosition();
  expect(heard).toEqual(['map true', 'search true', 'map true', 'search true', 'map knows', 'search knows']);
  // On the iPhone the refused round and the allowed one make a frame each, and the second takes
  // the first away: two made, one left.
  expect([made.mock.calls.length, frames.size]).toEqual([mostFrames, Math.min(1, mostFrames)]);

  // The same for who looks but once, on a page that watches nothing.
  asks.allows = false;
  // This copy knows of no frame, so on the iPhone it begins at the page's own document, which is
  // still refused.
  vi.resetModules();
  const { askAgainForPosition: askAgain, readPosition } = await import('./position.ts');
  const looks = [await readPosition({})];
  asks.allows = true;
  askAgain();
  looks.push(await readPosition({}));
  // The stub tells no longitude, and toEqual passes over an undefined lng.
  expect(looks).toEqual([null, { lat: 42 }]);
});
