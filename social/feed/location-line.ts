import { asText, type FeedRecord, isPresent, textOf } from './record.ts';

const TOWN = ['city', 'town', 'municipality'];
const ROAD = ['roadName', 'road', 'street', 'placeName', 'ref'];

/** The same place as a destination: who goes there doesn't ask which way somebody was heading. */
export const placeName = (record: FeedRecord): string =>
  [...new Set([textOf(record, ...ROAD), textOf(record, ...TOWN)])].filter(Boolean).join(', ');

/** Where something was, as far as its record says; nothing is said twice. */
export function locationLine(record: FeedRecord): string {
  const heading = isPresent(record['headingDeg']) ? Number(record['headingDeg']) : NaN;
  const parts = [
    textOf(record, 'state', 'stateAbbr'),
    textOf(record, ...TOWN),
    textOf(record, ...ROAD),
    asText(record['direction']),
    Number.isFinite(heading) ? `Heading ${Math.round(heading)}°` : '',
  ];
  const said = [...new Set(parts.filter(Boolean))];
  const { lat, lng } = record;
  if (!said.length && lat && lng) {
    const [north, east] = [Number(lat), Number(lng)];
    if (Number.isFinite(north) && Number.isFinite(east)) return `${north.toFixed(4)}, ${east.toFixed(4)}`;
  }
  return said.join(' · ');
}
