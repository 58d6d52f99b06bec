/** What a capture hands on; an empty text stands for media that isn't there or isn't good enough. */
export interface CaptureBundle {
  image: string;
  video: string;
  kind: CaptureKind;
  startedAt: number;
  stoppedAt: number;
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
