import { mediaAddress } from '../../lib/media/media-address.ts';
import { asText, type FeedRecord, valuesOf } from './record.ts';

/** Where a record may name its media, the best field first. */
const STILL = [
  'mediaImageUrl',
  'mediaImageThumbnailUrl',
  'mediaBundle.imageUrl',
  'mediaBundle.imageThumbnailUrl',
  'evidenceImageUrl',
  'evidenceImageThumbnailUrl',
];
const VIDEO = ['mediaVideoUrl', 'mediaBundle.videoUrl', 'evidenceVideoUrl'];
const POSTER = ['mediaVideoPosterUrl', 'mediaBundle.videoPosterUrl', 'mediaPosterUrl', 'mediaThumbnailUrl', ...STILL];
const THUMBNAIL = [...STILL, 'mediaUrl', 'mediaDataUrl', 'media', 'evidenceUrl', 'evidenceImageUrl', 'evidencePosterUrl', 'mediaThumbnailUrl'];
const FULL = [...VIDEO, 'evidenceUrl', 'mediaUrl', 'mediaDataUrl', 'media', 'evidenceImageUrl', 'evidencePosterUrl'];

const VIDEO_ENDING = /\.(mp4|mov|webm)(\?.*)?$/i;

export interface CardMedia {
  image: string;
  video: string;
  poster: string;
}

/** The first address among fields that a page may load, and that has the right ending where that counts. */
export const addressIn = (record: FeedRecord, fields: readonly string[], ending = /./): string =>
  valuesOf(record, fields)
    .map(mediaAddress)
    .find((address) => ending.test(address)) ?? '';

/** What a card shows: a still beside a video, one of them, or nothing. */
export function cardMedia(record: FeedRecord): CardMedia | null {
  const image = addressIn(record, STILL);
  const video = addressIn(record, VIDEO);
  if (image && video) return { image, video, poster: addressIn(record, POSTER) };

  const thumbnail = addressIn(record, THUMBNAIL);
  const full = addressIn(record, FULL) || thumbnail;
  if (!full) return null;
  const isVideo = asText(record['mediaType']) === 'video' || VIDEO_ENDING.test(full);
  return isVideo ? { image: '', video: full, poster: thumbnail === full ? '' : thumbnail } : { image: full, video: '', poster: '' };
}
