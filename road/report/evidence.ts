import type { ReportPlace } from '../../browser/records/seen-place.ts';
import { LARGEST_REPORT_BODY, LARGEST_UPLOAD } from '../../lib/media/upload-size.ts';

/** What a capture hands on; an empty text stands for media that isn't there or isn't good enough. */
export interface CaptureBundle {
  image: string;
  video: string;
  kind: CaptureKind;
  startedAt: number;
  stoppedAt: number;
  /** Where the driver was when the capture was started. */
  place?: () => ReportPlace;
}

export type CaptureKind = 'hazard' | 'camera';

const MIN_IMAGE_LEN = 5000;
const MIN_VIDEO_LEN = 20_000;

/** Shorter ones are black frames and empty recordings. */
export const validImage = (data: string | null | undefined): string =>
  data?.startsWith('data:image/') && data.length >= MIN_IMAGE_LEN ? data : '';
export const validVideo = (data: string | null | undefined): string =>
  data && /^data:video\/(webm|mp4)/.test(data) && data.length >= MIN_VIDEO_LEN ? data : '';

export const isUsable = ({ image, video }: CaptureBundle): boolean => image !== '' || video !== '';

export function primaryMedia({ image, video }: CaptureBundle): { media: string; mediaType: 'image' | 'video' } {
  return { media: image || video, mediaType: image || !video ? 'image' : 'video' };
}

/** Room for what a report says besides, and what a letter of a data URL holds. */
const WORDS = 100_000;
const BYTES_A_LETTER = 3 / 4;

/** A report carries its photo twice, or in its place the video. */
export function mostVideoBytes(still: string): number {
  const letters = still ? LARGEST_REPORT_BODY - 2 * still.length : LARGEST_REPORT_BODY / 2;
  return Math.min(LARGEST_UPLOAD, (letters - WORDS) * BYTES_A_LETTER);
}
