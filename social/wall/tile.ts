/*
 * Draws one item of the wall as a button. Its media come from the rules for its kind, and without
 * a video or image there is no tile at all. The data attributes carry the viewer's content, since
 * the viewer reads the clicked element and not the record; a renamed attribute has to be renamed
 * there too.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { hazardConfidence, hazardRingClass } from '../feed/hazard-confidence.ts';
import { addressIn } from '../feed/card-media.ts';
import { type FeedRecord, isPresent } from '../feed/record.ts';
import type { ObservationItem } from './observation-items.ts';
import { hazardMedia, keObservationMedia, type WallMedia } from './observation-media.ts';
import {
  keObservationDateLabelV78L,
  keObservationDesc,
  keObservationLabelV73E,
  keObservationTitle,
  keObservationType,
} from './observation-words.ts';

/**
 * Decides on the confidence badge, which a post can have as well, for instance through a hazardId.
 * The three flags count only as a real true, not as 1 or 'true'.
 */
const isHazardReport = (record: FeedRecord, kind: ObservationItem['kind']) =>
  kind === 'hazard' ||
  Boolean(record['hazardId']) ||
  isPresent(record['hazardConfidencePercent']) ||
  record['reportType'] === 'korvel_eye' ||
  [record['createdByKorvelEye'], record['korvelEyeGenerated'], record['verifiedByKorvelEye']].includes(true);

/** The tile of a hazard shows a small copy of it; the viewer has room for more. */
const wholePicture = (item: FeedRecord, kind: ObservationItem['kind'], image: string) =>
  (kind === 'hazard' && addressIn(item, ['imageUrl'])) || image;

/** One picture of the wall, with what the viewer says about it; nothing for a record whose media can't be shown. */
export function keObservationTile({ item, kind }: ObservationItem): TemplateResult | typeof nothing {
  const media = kind === 'hazard' ? hazardMedia(item) : keObservationMedia(item);
  if (!media.video && !media.image) return nothing;
  const date = keObservationDateLabelV78L(item);
  const type = keObservationType(item, kind);
  // The larger picture is put into data-image only when the tile's media have an image. A hazard
  // found by the ending of its video has none, so its imageUrl isn't passed on beside the video.
  return html`<button
    class="ke-observation-tile"
    data-kind=${kind}
    data-title=${keObservationTitle(item, kind)}
    data-desc=${keObservationDesc(item, kind)}
    data-type=${type}
    data-video=${media.video}
    data-image=${media.image && wholePicture(item, kind, media.image)}
    data-poster=${media.poster}
  >
    ${tileMedia(media)} ${date ? html`<span class="ke-tile-date-v78l">${date}</span>` : nothing}
    <span class="ke-tile-type">${type}</span>
    <span class="ke-tile-label">${keObservationLabelV73E(item, kind)}</span>
    ${isHazardReport(item, kind) ? html`<span class="ke-tile-confidence ${hazardRingClass(item)}">${hazardConfidence(item)}%</span>` : nothing}
  </button>`;
}

/**
 * The muted attribute only sets the default, so the property is set too; browsers may refuse to
 * start a video with sound by themselves. Without a poster, nothing leaves the attribute out.
 */
const tileMedia = ({ video, image, poster }: WallMedia) =>
  video
    ? html`<video
        class="ke-tile-media ke-loop-video"
        data-ke-loop="1"
        src=${video}
        poster=${poster || nothing}
        muted
        .muted=${true}
        loop
        playsinline
        preload="none"
      ></video>`
    : html`<img class="ke-tile-media" src=${image} alt="" loading="lazy" decoding="async" />`;
