import type { LatLng } from '../../lib/geo.ts';
import { randomDigits } from '../../lib/random-digits.ts';
import { NO_PLACE, type PostPlace } from './post-place.ts';

export interface PostMedia {
  /** Data URL. */
  url: string;
  type: 'image' | 'video';
}

export interface PostLocation {
  at: LatLng | null;
  place: PostPlace;
  /** What the location field holds, and whether the driver wrote it. */
  written: string;
  isOwnWord: boolean;
}

/** A post as the driver has put it together. */
export interface Draft extends PostLocation {
  caption: string;
  media: PostMedia | null;
}

/** Name and picture of who posts. */
export interface Author {
  deviceId: string;
  displayName: string;
  avatar: string;
}

/** The copy of a post that stays on the phone. */
export type LocalRidePost = ReturnType<typeof localRidePost>;

export function localRidePost({ caption, media, written, place, at }: Draft, { deviceId, displayName, avatar }: Author, now = Date.now()) {
  return {
    id: `post_${now}_${randomDigits(5)}`,
    userId: deviceId,
    displayName,
    avatar,
    caption,
    mediaDataUrl: null,
    mediaType: media?.type ?? null,
    location: written || place.city,
    ...place,
    lat: at?.lat ?? null,
    lng: at?.lng ?? null,
    createdAt: now,
    likes: 0,
    comments: 0,
    friends: [],
  };
}

/** What the backend gets, the media once. The same `clientId` sent twice is one post. */
export function ridePostRequest(draft: Draft, clientId: string, { deviceId, displayName, avatar }: Author) {
  const { caption, media, written, isOwnWord } = draft;
  // Others read what the driver wrote and nothing else: who leaves out the street, or empties the field, doesn't want it told.
  const place = isOwnWord ? { ...NO_PLACE, placeName: written } : draft.place;
  const at = isOwnWord && !written ? null : draft.at;
  return {
    caption,
    mediaType: media?.type ?? 'image',
    lat: at?.lat ?? null,
    lng: at?.lng ?? null,
    heading: null,
    deviceId,
    locationTitle: place.placeName || place.city,
    ...place,
    ...(media && { mediaDataUrl: media.url }),
    postType: 'ride',
    mediaBase64: '',
    media: '',
    displayName,
    korvelTamboDisplayName: displayName,
    authorName: displayName,
    avatarBase64: avatar,
    avatarUrl: avatar,
    profileImageUrl: avatar,
    clientId,
  };
}
