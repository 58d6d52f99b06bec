import { bareWords } from '../bare-words.ts';
import { distanceBetween, type LatLng } from '../geo.ts';
import { distanceWords } from '../speech/spoken-distance.ts';

/* Where a saved address lies. There may be one in each town, so only an address with its position leads home from anywhere. */

export interface Located {
  name?: string;
  address?: string;
  lat?: number | null;
  lng?: number | null;
}

/** What tells where a place is: some have no more than a name. */
export const wordsFor = ({ name, address }: Located) => address || name || '';

/** Everybody calls their own so: a business of that name is nobody's home. */
export const lacksAddress = ({ name = '', address }: Located) => !address && /^(?:home|work)$/i.test(name);

/** A place whose words are the same as before is where it was, also when somebody tells of it who doesn't know where. */
export const whereItWas = <Place extends Located>(place: Place, before: Located | null | undefined): Place =>
  !place.lat && before?.lat && wordsFor(before) === wordsFor(place) ? { ...place, lat: before.lat, lng: before.lng } : place;

/** As the place search answers. */
export interface FoundPlace extends LatLng {
  name: string;
  address?: string;
  /** "address" for streets and houses, "town", or what it offers. */
  kind?: string;
}

/** Where the driver was. Some records don't tell when, or how exactly. */
export interface Whereabouts extends LatLng {
  ts?: number;
  /** Metres. */
  accuracy?: number;
}

/** What a saved address may mean. */
export interface Meant extends FoundPlace {
  /** As the driver wrote it, with its town. */
  written: string;
  isTownWritten: boolean;
  /** From the driver. */
  metres: number;
  /** Nothing else can be meant. */
  isSure: boolean;
  /** It is called so, though more was written. */
  isNamed: boolean;
}

/** Farther away there may be another town of that name. */
const NEAR_M = 50_000;
/** Each town may have such a street: who doesn't write which one has to stand there. */
const THERE_M = 1000;
/** Longer ago, they may have driven on. */
const STILL_THERE_MS = 3 * 60_000;
/** Nobody answers more questions; who means another one writes its town. */
const MOST_ASKED = 3;
/** A street comes in pieces. */
const SAME_SPOT_M = 1000;

const SHORTENED =
  /^(?:STREET|STRASSE|AVENUE|ROAD|BOULEVARD|COURT|DRIVE|LANE|PLACE|SQUARE|PARKWAY|HIGHWAY|FREEWAY|CIRCLE|TERRACE|TRAIL|SAINT|MOUNT|FORT|(?:NORTH|SOUTH)?(?:EAST|WEST)?)$/;

/** "St", "Ave" and "Blvd" have some letters of the word, in its order. Elm Street is no short Elmwood Street. */
function isShortFor(short: string, word: string): boolean {
  if (short === word) return true;
  if (short.length > 4 || short[0] !== word[0] || !SHORTENED.test(word)) return false;
  let at = 0;
  for (const letter of word) if (letter === short[at]) at += 1;
  return at === short.length;
}

/** Germans write "Bahnhofstr." for Bahnhofstraße. */
const addressWords = (text: string) => bareWords(text).map((word) => word.replace(/(?<=.)STR$/, 'STRASSE'));

const isIn = (words: string[], others: string[]) => words.every((word) => others.some((one) => isShortFor(word, one) || isShortFor(one, word)));

/** A driver writes the street first: of a house that is its name, of a café it stands in the address. */
function partsOf({ name, address = '', kind }: FoundPlace): { first: string; town: string } {
  if (kind === 'town') return { first: '', town: name };
  if (kind === 'address') return { first: name, town: address };
  const [, street = '', town = ''] = /^(?:([^,]*), )?(.*)$/.exec(address)!;
  return { first: `${name} ${street}`, town };
}

/** Frankfurt is Frankfurt am Main, but Orange isn't East Orange, and the W of "12 W Main St" no West Haven. */
function isNamedIn(typed: string[], town: string): boolean {
  const own = addressWords(town.trim().split(/[\s-](?=\p{Ll})|\(/u)[0]!);
  return own.length > 0 && isIn(own, typed);
}

/** "MA 02110", "SW1A 1AA" */
const AFTER_TOWN = /^(?:\d{4,6}|[A-Z]{2}|(?=.*\d)(?=.*[A-Z]).{2,4})$/;
const BEFORE_TOWN = /^\d{4,6}$/;
/** Nothing else follows a postcode. */
const COUNTRY = /(?<=\d.*[, ]\d{5}\b[^,]*),[^,\d]+$/;

/** State and postcode tell no more than the town beside them. A lone number before it is the house's. */
function isPostal(typed: string[], at: number, isTown: (at: number) => boolean): boolean {
  const before = typed.slice(0, at);
  if (BEFORE_TOWN.test(typed[at]!) && isTown(at + 1)) return before.some((word) => /\d/.test(word));
  return AFTER_TOWN.test(typed[at]!) && isTown(before.findLastIndex((word, i) => isTown(i) || !AFTER_TOWN.test(word)));
}

/** What was written, with the town of the place. Linden Street is in Linden only for who writes the word twice. */
function compare(typed: string[], place: FoundPlace) {
  const { first, town } = partsOf(place);
  const left = [...typed];
  for (const word of addressWords(first)) {
    const at = left.findIndex((one) => one && isIn([one], [word]));
    if (at >= 0) left[at] = '';
  }
  const towns = town.split(',');
  const written = towns.filter((part) => isNamedIn(left, part)).flatMap(addressWords);
  // In "12 W Main St, West Haven" the W is the street's.
  const isLast = (at: number) => left.findLastIndex((word) => isIn([word], [left[at]!])) === at;
  const isTown = (at: number) => Boolean(left[at]) && isIn([left[at]!], written) && isLast(at);
  const isMore = (word: string, at: number) => Boolean(word) && !isTown(at) && !isPostal(typed, at, isTown);
  const more = left.filter(isMore);
  // "Klinikum Bayreuth" needs no second Bayreuth, and who named another town means that.
  const isTownTold = written.length > 0 || towns.some((part) => isIn(addressWords(part), typed.slice(-addressWords(part).length)));
  return {
    town,
    isTownWritten: written.length > 0,
    isWhole: !more.length,
    lacksTown: !isTownTold && !more.some((word) => /\p{L}{3}/u.test(word)),
    /** Without state and postcode. */
    told: typed.filter((word, at) => !left[at] || isTown(at) || isMore(word, at)),
  };
}

/** The places that an address may mean, the likeliest first. */
export function placesMeant(written: string, found: FoundPlace[], from: Whereabouts): Meant[] {
  const typed = addressWords(written.replace(COUNTRY, ''));
  const compared = found.map((place) => ({ ...place, ...compare(typed, place), metres: metresTo(from, place) }));
  // Of a café in that house the search tells the café.
  const isThere = ({ address = '', told }: (typeof compared)[number]) => /\d/.test(written) && isIn(told, addressWords(address));
  const named = compared.filter((place) => isIn(addressWords(place.name), typed) || isThere(place));
  const whole = named.filter(({ isWhole }) => isWhole);
  const inTown = compared.filter(({ isTownWritten }) => isTownWritten);
  const misspelt = inTown.length ? inTown : compared.slice(0, 1);
  // Maps lack many houses: without its town, the one that they have may be another street's.
  const likely = whole.some(({ isTownWritten }) => isTownWritten) ? whole : named.length ? [...new Set([...whole, ...named])] : misspelt;
  const apart = likely.filter((place, i) => !likely.slice(0, i).some((other) => metresTo(other, place) < SAME_SPOT_M));
  const isOnlyOne = whole.length > 0 && apart.length === 1;
  return apart.slice(0, MOST_ASKED).map(({ lat, lng, name, address, metres, town, isTownWritten, lacksTown }) => ({
    lat,
    lng,
    name,
    address,
    metres,
    isTownWritten,
    written: lacksTown ? `${written}, ${town}` : written,
    isSure: isOnlyOne && (isTownWritten ? metres < NEAR_M : standsWithin(THERE_M - metres, from)),
    isNamed: named.length > 0,
  }));
}

/** A phone without a signal tells where it was, or only roughly where it is. */
const standsWithin = (metres: number, { ts = 0, accuracy = Infinity }: Whereabouts) => accuracy < metres && Date.now() - ts < STILL_THERE_MS;

const metresTo = (from: LatLng, to: LatLng) => distanceBetween(from.lat, from.lng, to.lat, to.lng);

/** Of a house the name is the street, and the address only the town. */
export const wholeAddress = ({ name, address = '' }: Pick<FoundPlace, 'name' | 'address'>) =>
  address.includes(name) ? address : [name, address].filter(Boolean).join(', ');

/** Asked once; after a yes the position is kept. */
export const askWhether = (name: string, place: Meant) => `Is ${name} at ${wholeAddress(place)}, ${distanceWords(place.metres)} away?`;
