import { asText, type FeedRecord, isPresent, textOf } from './record.ts';

/** Where something was, as far as its record says; nothing is said twice. */
export function locationLine(record: FeedRecord): string {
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
  if (!said.length && lat && lng) {
    const [north, east] = [Number(lat), Number(lng)];
    if (Number.isFinite(north) && Number.isFinite(east)) return `${north.toFixed(4)}, ${east.toFixed(4)}`;
  }
  return said.join(' · ');
}
