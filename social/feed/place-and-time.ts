/*
 * Turns a time into an age such as '5m ago', and the fields of a record into one line about its
 * place. Both give an empty text when nothing can be read.
 */
import { asText, type FeedRecord, isPresent, textOf } from './record.ts';

const MINUTE = 60;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/** How long ago something was; an empty text when that can't be read. */
export function timeAgo(time: unknown, now = Date.now()): string {
  // Zero and an empty text become NaN; otherwise 0 would count as a date in 1970.
  const then = typeof time === 'string' || typeof time === 'number' ? new Date(time || NaN).getTime() : NaN;
  if (Number.isNaN(then)) return '';
  const seconds = (now - then) / 1000;
  // A time still ahead gives negative seconds and lands here too.
  if (seconds < MINUTE) return 'just now';
  if (seconds < HOUR) return `${Math.floor(seconds / MINUTE)}m ago`;
  if (seconds < DAY) return `${Math.floor(seconds / HOUR)}h ago`;
  return `${Math.floor(seconds / DAY)}d ago`;
}

/** Where something was, as far as its record says; nothing is said twice. */
export function locationLine(record: FeedRecord): string {
  // Number('') is 0, so an empty heading has to be caught before it reads as north.
  const heading = isPresent(record['headingDeg']) ? Number(record['headingDeg']) : NaN;
  const parts = [
    textOf(record, 'state', 'stateAbbr'),
    textOf(record, 'city', 'town', 'municipality'),
    textOf(record, 'roadName', 'road', 'street', 'placeName', 'ref'),
    asText(record['direction']),
    Number.isFinite(heading) ? `Heading ${Math.round(heading)}°` : '',
  ];
  const said = [...new Set(parts.filter(Boolean))];
  const { lat, lng } = record;
  // Coordinates only stand in when there are no words: 42.36012 shows as 42.3601.
  if (!said.length && lat && lng) {
    const [north, east] = [Number(lat), Number(lng)];
    if (Number.isFinite(north) && Number.isFinite(east)) return `${north.toFixed(4)}, ${east.toFixed(4)}`;
  }
  return said.join(' · ');
}
