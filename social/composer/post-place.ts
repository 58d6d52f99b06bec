/** What is where the driver writes; unknown parts are empty. */
export interface PostPlace {
  placeName: string;
  placeType: string;
  streetName: string;
  city: string;
  state: string;
}

/**
 * Every part is '' instead of null, so `joined`, `||` and a spread into a post need no check for a
 * missing one.
 */
export const NO_PLACE: PostPlace = { placeName: '', placeType: '', streetName: '', city: '', state: '' };

/** The reply of the geocoding service for a position. */
export interface FoundAddress {
  name?: string;
  address?: Record<string, string | undefined>;
}

/**
 * The order in a list is the order of preference: an address with both a town and a county gives
 * the town as `city`.
 */
const FIELDS = {
  placeName: ['attraction', 'tourism', 'park', 'recreation_ground', 'leisure', 'amenity', 'building', 'shop', 'natural'],
  placeType: ['tourism', 'leisure', 'amenity', 'natural', 'shop', 'building'],
  streetName: ['road', 'pedestrian', 'footway', 'cycleway'],
  city: ['city', 'town', 'village', 'hamlet', 'county'],
  state: ['state'],
};

export function readPlace({ name, address = {} }: FoundAddress): PostPlace {
  // `find(Boolean)` passes over missing and empty parts alike.
  const first = (names: string[]) => names.map((part) => address[part]).find(Boolean) ?? '';
  const place = Object.fromEntries(Object.entries(FIELDS).map(([field, names]) => [field, first(names)])) as unknown as PostPlace;
  // The reply's own name wins over the fields; an empty one falls back to them.
  return { ...place, placeName: name || place.placeName };
}

const joined = (parts: string[], between: string) => parts.filter(Boolean).join(between);

const regionOf = ({ city, state }: PostPlace): string => joined([city, state], ', ');
/**
 * Empty parts leave no separator behind: street "Main Street" and city "Whiteridge" alone give
 * "Main Street · Whiteridge".
 */
export const labelOf = (place: PostPlace): string => joined([place.placeName, place.streetName, regionOf(place)], ' · ');
