/*
 * Holds `isPlayableVideo` against packed films from a folder and small ones made in memory, some
 * of them cut short or oddly named.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { gunzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { quickest } from '../../test/kit/quickest.ts';
import { film } from './test-video.ts';
import { isPlayableVideo } from './video-size.ts';

const FILMS = new URL('video/films/', import.meta.url);
const read = (name: string) => gunzipSync(readFileSync(new URL(name, FILMS)));

// The file's name decides what is expected: those that begin with `4k` must pass, all others must
// fail.
test.each(readdirSync(FILMS))('%s can be played unless its frames are larger than it says', (name) => {
  expect(isPlayableVideo(read(name))).toBe(name.startsWith('4k'));
});

test('each frame counts, and what can not be read is not played', () => {
  const [small, huge] = [[640, 480], [16_383, 16_383]] as const;
  const whole = film([[...small], [...small]]);
  // The huge frame comes second, with 268 million pixels where about 9.4 million are allowed.
  // Without its last byte, the film's outer part reaches past the end.
  expect([whole, film([[...small], [...huge]]), whole.subarray(0, -1), read('4k.mp4.gz').subarray(0, 500), Buffer.from('a video')].map(isPlayableVideo)).toEqual([
    true,
    false,
    false,
    false,
    false,
  ]);
});

test('a name of zeros is read as fast as any other', () => {
  // Zeros are dropped from the end alone, so the `x` keeps them and makes this another codec; the
  // two below leave plain `V_VP8`.
  const odd = film([[640, 480]], Buffer.alloc(0), `V_VP8${'\0'.repeat(100_000)}x`);
  expect([odd, film([[640, 480]], Buffer.alloc(0), 'V_VP8\0\0')].map(isPlayableVideo)).toEqual([false, true]);
  expect(quickest(() => isPlayableVideo(odd), 1000)).toBeLessThan(1000);
});
