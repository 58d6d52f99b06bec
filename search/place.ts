import { placePosition, type Positioned } from '../lib/places/place-position.ts';

const KIND_TAGS = ['amenity', 'shop', 'tourism', 'leisure', 'healthcare'] as const;

/** A place as any of the services answers it: flat, with map tags under `properties`, or like GeoJSON. */
export interface PlaceItem extends Positioned {
  name?: string;
  title?: string;
  label?: string;
  address?: string;
  place_name?: string;
  type?: string;
  class?: string;
  kind?: string;
  category?: string;
  distanceMiles?: unknown;
  durationMinutes?: unknown;
  properties?: Record<string, string | undefined> | null;
}

/** The one record that the search page works with: the item as it came, with these fields filled in. */
export interface Place extends PlaceItem {
  name: string;
  title: string;
  label: string;
  address: string;
  type: string;
  class: string;
  kind: string;
}

const first = (...values: unknown[]): string => String(values.find((value) => value !== null && value !== undefined && value !== '') ?? '');

/** `hint` is the kind of a place that doesn't tell its own. */
export function toPlace(item: PlaceItem, hint = ''): Place {
  const tags = item.properties ?? {};
  const tag = first(...KIND_TAGS.map((name) => tags[name]));
  const kind = first(item.kind, tags['kind'], hint, 'place');
  const type = first(item.type, tag, kind);
  const name = first(item.name, item.title, item.label, tags['name'], tags['brand'], tags['operator'], 'Result');
  const street = ['housenumber', 'street', 'city', 'state'].map((part) => tags[`addr:${part}`]).filter(Boolean).join(' ');
  const position = placePosition(item);
  return {
    ...item,
    name,
    title: name,
    label: name,
    address: first(item.address, item.place_name, tags['addr:full'], street, tags['brand'], tags['operator'], type),
    type,
    class: first(item.class, tag, kind),
    kind,
    ...(position
      ? { ...position, lon: position.lng, center: [position.lng, position.lat] }
      : { lng: item.lng ?? item.lon, lon: item.lon ?? item.lng }),
  };
}

/** All places of a reply's list. What is no record can't be shown. */
export function toPlaces(items: unknown, hint = ''): Place[] {
  if (!Array.isArray(items)) return [];
  return items.filter((item) => typeof item === 'object' && item !== null).map((item) => toPlace(item as PlaceItem, hint));
}

/** Everything a place says about itself, in lower case. */
export function placeWords(place: Place): string {
  const tags = place.properties ?? {};
  return [
    ...[place.name, place.title, place.label, place.address, place.place_name, place.class, place.type, place.kind],
    ...[...KIND_TAGS, 'cuisine', 'brand', 'operator', 'name'].map((name) => tags[name]),
  ]
    .filter(Boolean)
    .join(' ')
    .toLowerCase();
}
