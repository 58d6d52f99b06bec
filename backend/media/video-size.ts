import { largestOfMp4 } from './video/mp4.ts';
import { largestOfWebm } from './video/webm.ts';

/** 4K in each shape that phones film. */
const MOST_PIXELS = 4096 * 2304;
const WEBM = 0x1a45dfa3;

/**
 * Whether phones can play a video: by its frames, whatever its head says of them. A few kilobytes may hold one so large
 * that a page ends when it plays, and feeds play by themselves.
 */
export function isPlayableVideo(file: Buffer): boolean {
  try {
    const pixels = file.readUInt32BE(0) === WEBM ? largestOfWebm(file) : largestOfMp4(file);
    return pixels > 0 && pixels <= MOST_PIXELS;
  } catch {
    return false;
  }
}
