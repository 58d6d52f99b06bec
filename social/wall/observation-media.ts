/*
 * Picks the video, image and poster addresses of a record out of the many fields they may stand
 * in, each an empty string when there is none. For hazards the endings of the addresses decide
 * first; only when neither list yields one do the names of the fields decide, as they do for
 * posts. In each list the order is the preference, so moving a field can change what a record with
 * several of them shows.
 */
import { addressIn } from '../feed/card-media.ts';
import { asText, type FeedRecord, firstPresent } from '../feed/record.ts';

export interface WallMedia {
  image: string;
  video: string;
  poster: string;
}

const VIDEO = ['mediaVideoUrl', 'evidenceVideoUrl', 'videoUrl', 'video', 'mediaBundle.videoUrl', 'mediaBundle.mediaVideoUrl', 'mediaBundle.video'];
const IMAGE = [
  'mediaImageUrl',
  'evidenceImageUrl',
  'imageUrl',
  'image',
  'thumbnailUrl',
  'evidenceUrl',
  'mediaBundle.imageUrl',
  'mediaBundle.mediaImageUrl',
  'mediaBundle.imageThumbnailUrl',
  'mediaBundle.videoPosterUrl',
  'mediaBundle.posterUrl',
];
const EITHER = ['mediaUrl', 'fullMediaUrl'];
const POSTER = ['mediaVideoPosterUrl', 'evidenceVideoPosterUrl', 'posterUrl', 'mediaBundle.videoPosterUrl'];

/** The evidence of hazards may be named for the other kind, so there the addresses' endings count. */
const HAZARD_VIDEO = [
  'evidenceVideoUrl',
  'mediaVideoUrl',
  'videoUrl',
  'evidenceUrl',
  'evidenceImageUrl',
  'mediaUrl',
  'mediaBundle.videoUrl',
  'mediaBundle.mediaVideoUrl',
];
const HAZARD_IMAGE = [
  'evidenceImageThumbnailUrl',
  'evidenceThumbnailUrl',
  'evidencePosterUrl',
  'evidenceVideoPosterUrl',
  'snapshotUrl',
  'mediaImageThumbnailUrl',
  'mediaThumbnailUrl',
  'mediaVideoPosterUrl',
  'mediaPosterUrl',
  'posterUrl',
  'mediaBundle.imageThumbnailUrl',
  'mediaBundle.videoPosterUrl',
  'mediaBundle.posterUrl',
  'mediaBundle.imageUrl',
  'mediaBundle.mediaImageUrl',
  'evidenceImageUrl',
  'imageUrl',
  'mediaImageUrl',
  'mediaUrl',
];

/**
 * Takes the end of the address or a query after the ending, but no fragment: '/a.mp4?x=1' matches,
 * '/a.mp4#t=1' matches only VIDEO_ENDING.
 */
const SHARED_VIDEO_ENDING = /\.(mp4|mov|m4v|webm)($|\?)/i;
const VIDEO_ENDING = /\.(mp4|mov|m4v|webm)($|[?#])/i;
const IMAGE_ENDING = /\.(jpe?g|png|webp|gif)($|[?#])/i;

export function keObservationMedia(record: FeedRecord): WallMedia {
  const either = addressIn(record, EITHER);
  const type = asText(firstPresent(record, ['mediaType', 'typeHint'])).toLowerCase();
  const isVideo = type === 'video' || SHARED_VIDEO_ENDING.test(either);
  // An address from EITHER fills one gap, not both: mediaUrl '/media/1' with mediaType 'VIDEO'
  // gives a video and no image.
  const video = addressIn(record, VIDEO) || (isVideo ? either : '');
  const image = addressIn(record, IMAGE) || (isVideo ? '' : either);
  return { video, image, poster: addressIn(record, POSTER) || image };
}

export function hazardMedia(record: FeedRecord): WallMedia {
  const video = addressIn(record, HAZARD_VIDEO, VIDEO_ENDING);
  const image = addressIn(record, HAZARD_IMAGE, IMAGE_ENDING);
  if (video) return { video, image: '', poster: image };
  if (image) return { video: '', image, poster: image };
  const named = keObservationMedia(record);
  // Here only field names have decided, so an imageUrl ending in .mp4 would come out as the image;
  // it is dropped, as an img couldn't show it.
  const unlessVideo = (address: string) => (VIDEO_ENDING.test(address) ? '' : address);
  return { video: named.video, image: unlessVideo(named.image), poster: unlessVideo(named.poster) };
}
