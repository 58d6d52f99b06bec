/*
 * Puts a record into the words and emoji of its tile and of the viewer. Each function reads a list
 * of fields in order of preference and ends in a fixed text, so that a sparse record still says
 * something; only the date may be empty. Hazards are first matched against the ranked word rules,
 * while posts use their own descriptions.
 */
import { localDate } from '../../lib/figures.ts';
import { ranked } from '../../lib/hazards/kinds.ts';
import { SHOWN } from '../../lib/hazards/table.ts';
import { locationLine } from '../feed/location-line.ts';
import { asText, type FeedRecord, firstPresent, keIsKorvelReport } from '../feed/record.ts';
import type { ObservationItem } from './observation-items.ts';
import { keObservationMedia } from './observation-media.ts';

type Kind = ObservationItem['kind'];

/** The first kind with a word in the hazard's own decides. Picture and words are chosen in different orders. */
const EMOJI = ranked((key) => SHOWN[key].wallEmoji).map(({ words, emoji }) => ({ answer: emoji, pattern: new RegExp(words) }));
const LABELS = ranked((key) => SHOWN[key].wallLabel).map(({ words, label }) => ({ answer: label, pattern: new RegExp(words) }));

const LONGEST_LABEL = 34;
/**
 * With the three dots a cut label has at most 34 characters, no more than the longest one that
 * stays whole.
 */
const SHORTENED_TO = 31;

const firstText = (record: FeedRecord, ...fields: string[]) => asText(firstPresent(record, fields));
/**
 * The patterns are built without the i flag, so the text is lowered first: 'Black ice' is tested
 * as 'black ice'.
 */
const answerTo = (text: string, rules: typeof EMOJI) => rules.find(({ pattern }) => pattern.test(text.toLowerCase()))?.answer;

function shortened(text: string): string {
  const line = text.replace(/\s+/g, ' ').trim();
  return line.length > LONGEST_LABEL ? `${line.slice(0, SHORTENED_TO).trim()}...` : line;
}

/** The emoji that says what a tile shows. */
export function keObservationType(record: FeedRecord, kind: Kind): string {
  if (kind === 'post') {
    // A video address is enough without a mediaType, and a mediaType of 'video' is enough without
    // an address.
    const isVideo = keObservationMedia(record).video || asText(record['mediaType']).toLowerCase() === 'video';
    return isVideo ? '🎥' : '🖼️';
  }
  if (keIsKorvelReport(record)) return '👁️';
  return answerTo(firstText(record, 'type', 'hazardType', 'label', 'title'), EMOJI) ?? '⚠️';
}

/** The few words at the foot of a tile. */
export function keObservationLabelV73E(record: FeedRecord, kind: Kind): string {
  if (kind === 'hazard') {
    const known = answerTo(firstText(record, 'type', 'hazardType', 'label', 'title', 'caption'), LABELS);
    // The caption may lead to a known label but isn't shown itself: a hazard with nothing but a
    // caption that no rule knows reads 'Road report'.
    return known ?? shortened(firstText(record, 'title', 'label', 'hazardType', 'type') || 'Road report');
  }
  const { city, state } = record;
  // Needs both parts; a city or state alone is tried later, just before 'Road scene'.
  const region = asText(city) && asText(state) ? `${asText(city)}, ${asText(state)}` : '';
  const described = firstText(
    record,
    'korvelDescription',
    'aiDescription',
    'sceneDescription',
    'generatedCaption',
    'caption',
    'title',
    'placeName',
  );
  return shortened(described || region || firstText(record, 'city', 'state') || 'Road scene');
}

export function keObservationTitle(record: FeedRecord, kind: Kind): string {
  if (kind === 'post') return firstText(record, 'caption', 'title', 'label') || 'Road Moment';
  return firstText(record, 'title', 'label', 'type', 'hazardType') || 'Road Observation';
}

export function keObservationDesc(record: FeedRecord, kind: Kind): string {
  if (kind === 'post') {
    return firstText(record, 'caption', 'description') || locationLine(record) || 'Visual road context for Korvel Eye learning.';
  }
  return firstText(record, 'description', 'note', 'message') || locationLine(record) || 'Observation captured for road awareness.';
}

/** The day of a record; its year only when that isn't this one. */
export function keObservationDateLabelV78L(record: FeedRecord, now = new Date()): string {
  const value = firstPresent(record, ['createdAt', 'reportedAt', 'capturedAt', 'timestamp', 'updatedAt', 'date']);
  // A number is taken as milliseconds since 1970, anything else is parsed as text. What gives no
  // date, such as 'soon', ends as an empty label.
  const date = new Date(typeof value === 'number' ? value : asText(value));
  if (Number.isNaN(date.getTime())) return '';
  const year = date.getFullYear() === now.getFullYear() ? undefined : 'numeric';
  return localDate(date, { month: 'short', day: 'numeric', year });
}
