/*
 * Turns a capture, the driver's words and a place into the plain bodies that are sent: a hazard
 * report, a private capture or a public post. Nothing is sent or asked here; the caller brings the
 * consent and the identity.
 */
import type { ReportPlace } from '../../browser/records/seen-place.ts';
import { type CaptureBundle, primaryMedia } from './evidence.ts';
import type { HazardWords } from './report-words.ts';

const SIDE_BY_SIDE = { layout: 'still_video_side_by_side' };
/** Degrees with two decimals: the part of town, not the house. */
const ROUGHLY = 100;

const mediaOf = (bundle: CaptureBundle) => ({
  ...primaryMedia(bundle),
  mediaImage: bundle.image,
  mediaVideo: bundle.video,
  mediaBundle: SIDE_BY_SIDE,
});

/**
 * A photo goes in twice, as evidence and as evidenceImage; without one the video does.
 * mostVideoBytes reckons with just these copies, so another copy of either would let a long
 * recording outgrow the limit.
 */
export function hazardReport(bundle: CaptureBundle, words: HazardWords, place: ReportPlace, deviceId: string) {
  const { media, mediaType } = primaryMedia(bundle);
  return {
    type: words.type,
    hazardType: words.type,
    hazardTags: words.tags,
    label: words.label,
    detail: words.detail,
    description: words.detail,
    note: words.detail,
    source: 'user',
    ...place,
    deviceId,
    evidence: media,
    evidenceType: mediaType,
    evidenceImage: bundle.image,
    evidenceVideo: bundle.video,
    mediaBundle: SIDE_BY_SIDE,
  };
}

export function privateCapture(bundle: CaptureBundle, caption: string, { lat, lng }: ReportPlace, ownerId: string) {
  return { ...mediaOf(bundle), caption, lat, lng, ownerId };
}

/** Without consent the post tells roughly where it was taken, and leads nobody there. */
export function ridePost(
  bundle: CaptureBundle,
  caption: string,
  place: ReportPlace,
  isAgreed: boolean,
  driver: { deviceId: string; korvelTamboDisplayName: string },
) {
  // Consent alone is not enough: without a latitude there is no destination to offer.
  const isShared = isAgreed && place.lat !== null;
  // Null has to stay null, as rounding would turn it into 0, a real place on the equator.
  // 42.123456 gives 4212.3456, then 4212, then 42.12.
  const rough = (degrees: number | null) => (degrees === null ? null : Math.round(degrees * ROUGHLY) / ROUGHLY);
  const { lat, lng, heading } = isShared ? place : { lat: rough(place.lat), lng: rough(place.lng), heading: place.heading };
  return {
    ...mediaOf(bundle),
    caption,
    locationShared: isShared,
    destinationEnabled: isShared,
    destinationLat: isShared ? lat : null,
    destinationLng: isShared ? lng : null,
    destinationLabel: isShared ? caption : '',
    lat,
    lng,
    heading,
    ...driver,
  };
}
