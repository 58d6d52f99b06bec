import type { LatLng } from '../../lib/geo.ts';
import { randomDigits } from '../../lib/random-digits.ts';
import type { PostPlace } from './post-place.ts';

export interface PostMedia {
  /** Data URL. */
  url: string;
  type: 'image' | 'video';
}

/** A post as the driver has put it together. */
export interface Draft {
  caption: string;
  media: PostMedia | null;
  /** What the location field holds, and what the phone had put there. */
  location: string;
  foundLocation: string;
  place: PostPlace;
  at: LatLng | null;
}

/** Name and picture under which a post is sent. */
export interface Author {
  deviceId: string;
  displayName: string;
  avatar: string;
}

/** The copy of a post that stays on the phone, without pictures: those of a few posts would fill it. */
export type LocalRidePost = ReturnType<typeof localRidePost>;

export const withoutData = (picture: unknown): string => (typeof picture !== 'string' || picture.startsWith('data:') ? '' : picture);

export function localRidePost(draft: Draft, { deviceId, displayName, avatar }: Author, now = Date.now()) {
  const { caption, media, location, place, at } = draft;
  return {
    id: `post_${now}_${randomDigits(5)}`,
    userId: deviceId,
    displayName,
    avatar: withoutData(avatar),
    caption,
    mediaDataUrl: null,
    mediaType: media?.type ?? null,
    location: location || place.city,
    ...place,
    lat: at?.lat ?? null,
    lng: at?.lng ?? null,
    createdAt: now,
    likes: 0,
    comments: 0,
    friends: [],
  };
}

/** What the backend gets. The same `clientId` sent twice is one post. */
export function ridePostRequest(draft: Draft, clientId: string, { deviceId, displayName, avatar }: Author) {
  const { caption, media, location, foundLocation, place, at } = draft;
  const written = location === foundLocation ? '' : location;
  return {
    caption,
    mediaType: media?.type ?? 'image',
    lat: at?.lat ?? null,
    lng: at?.lng ?? null,
    heading: null,
    deviceId,
    locationTitle: written || place.placeName || place.city,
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
