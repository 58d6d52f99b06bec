import { kt2 } from '../../browser/kt2.ts';
import { isConnected } from '../../browser/page/leave-page.ts';
import { findAddress } from '../../browser/find-address.ts';
import { ownPlace } from '../../browser/records/fixed-places.ts';
import { keepPosition, needsNoQuestion } from '../../browser/records/place-position.ts';
import { driverPlace } from '../../browser/weak-signal.ts';
import { clearMatch } from '../../lib/clear-match.ts';
import { isFarAway } from '../../lib/far-away.ts';
import { distanceBetween, type LatLng } from '../../lib/geo.ts';
import type { Destination } from '../../lib/route/route-record.ts';
import { askWhether, type Meant } from '../../lib/places/saved-address.ts';
import { readReply } from '../../lib/speech/answers.ts';
import { readSentence } from '../../lib/speech/sentence.ts';
import { distanceWords } from '../../lib/speech/spoken-distance.ts';
import { type Answers, askDriver } from '../question.ts';
import { show, toast } from '../shown.ts';
import { dropWaiting, speak } from '../voice.ts';
import { hasScreens, showScreen } from './screens.ts';
import { readDestination, writtenAddress } from './spoken-address.ts';

const SEARCH_AFTER_MS = 300;
/** Longer than any line that announces it. */
const LEAVE_AT_LATEST_MS = 6000;
/** A driver who hears nothing says it again. */
const SILENT_AT_MOST_MS = 500;
const SHORT = 30;
const NO_GPS = 'Waiting for GPS. Try again in a moment.';

interface Outcome {
  ok: boolean;
  reason?: string;
  fallback?: 'search';
  destination?: Destination;
  routeStarted?: true;
}

/** What the driver wants to find; none once there is a way, or a page to choose on. */
let wish: object | null = null;

const CHANGES_MIND_WITHIN_MS = 20_000;
let setOutAt = -Infinity;
/** A "never mind" may still be about the way that has just begun. */
export const hasJustSetOut = (): boolean => Math.abs(Date.now() - setOutAt) < CHANGES_MIND_WITHIN_MS;

/** The driver has changed their mind; false when nothing was being looked for. */
export function giveUpWay(): boolean {
  const wasWanted = wish !== null;
  wish = null;
  return wasWanted;
}

/** Finds a spoken place and starts the way there; the driver has to look at the search only when there is a choice. */
export const eyeNavigateTo = (destination?: string): Promise<Outcome> => lead(destination);

/** The same of a place as the driver named it. */
export const leadTo = (place: string): void => void kt2().eyeNavigateTo?.(place.toLowerCase());

/** The same of one that they only want to find: nothing but their yes ends the way that they are on. */
export const findFor = (place: string): void => void lead(place.toLowerCase(), undefined, Boolean(kt2().routeGet?.()?.active));

/** What else may be said to the offer of a place. */
export const aboutPlace = (name: string): Pick<Answers, 'elsewhere' | 'howFar'> => ({
  elsewhere: leadTo,
  howFar: (isOpen) => void tellHowFar(name, isOpen),
});

/** One word leads there then, but for who only wonders how far they are from home. */
export async function tellHowFar(name: string, isOffered?: () => boolean): Promise<void> {
  try {
    const text = writtenAddress(name);
    const saved = await savedNamed(text, () => void tellHowFar(name));
    if (saved === null) return;
    const found = saved ?? (await findPlace(text));
    const place = Array.isArray(found) ? found[0]! : found;
    const here = driverPlace();
    // They have answered, or gone on to something else.
    if (isOffered?.() === false) return;
    if (place === 'none') return tell(`I could not find ${text}.`);
    if (!here?.lat) return tell(NO_GPS);
    if (saved && !isOffered) tell(awayLine(here, place));
    else offerByDistance(here, place);
  } catch {
    tell("I can't tell how far that is right now.");
  }
}

function awayLine(here: LatLng, place: Destination): string {
  const distance = distanceWords(distanceBetween(here.lat, here.lng, place.lat, place.lng));
  return `${place.name} is about ${distance} away in a straight line.`;
}

const offerByDistance = (here: LatLng, place: Destination) =>
  askDriver(`${awayLine(here, place)} Should I go there?`, { yes: () => void lead(place.name, place), elsewhere: leadTo });

const NO_NAME = /\b(?:it|this|that|me|you)\b/i;

/** Whoever has been asked for a place may say no more than "Boston". */
function nameIn(answer: string): string | null {
  const [clause, ...others] = readSentence(answer, true).clauses;
  if (!clause || others.length || /asks|forbids/.test(clause.act) || NO_NAME.test(answer) || kt2().isEyeCommand?.(answer)) return null;
  return readSentence(`take me to ${clause.words}`).route?.name ?? null;
}

export function askWhereTo(): void {
  let name: string | null = null;
  askDriver('Tell me where you want to go.', {
    yes: () => leadTo(name!),
    elsewhere: leadTo,
    read(said) {
      if (readReply(said) === 'no') return 'no';
      name = nameIn(said);
      return name ? 'yes' : null;
    },
  });
}

/** The place may have been found already. */
async function lead(destination?: string, place?: Destination, isAsked = false): Promise<Outcome> {
  const mine = (wish = {});
  try {
    return await goTo(destination, () => wish === mine, place, isAsked);
  } finally {
    if (wish === mine) wish = null;
  }
}

async function goTo(destination: string | undefined, isWanted: () => boolean, place?: Destination, isAsked = false): Promise<Outcome> {
  if (!destination || destination.trim().length < 2) return failed('empty destination');
  const text = writtenAddress(destination);
  if (!driverPlace()?.lat) {
    tell(NO_GPS);
    toast('GPS not ready — try again');
    return failed('no gps');
  }
  try {
    if (place) return await start(place, isWanted);
    let isTold = false;
    const tellSearch = () => {
      if (isTold || !isWanted()) return;
      isTold = true;
      tell(`Searching for ${text}.`);
      toast(`🧿 Locating: ${text.slice(0, SHORT)}`);
    };
    const silent = setTimeout(tellSearch, SILENT_AT_MOST_MS);
    const onFound = (found: Destination) => (isAsked ? offerSearch('', text, found) : void lead(found.name, found));
    const saved = await savedNamed(text, onFound, isWanted).finally(() => clearTimeout(silent));
    if (!isWanted()) return GIVEN_UP;
    if (saved === null) return failed('no saved place');
    tellSearch();
    const found = saved ?? (await findPlace(text));
    if (!isWanted()) return GIVEN_UP;
    if (found === 'none') {
      offerSearch(`I could not find ${text}.`, text);
      return failed('no geocode results');
    }
    if (Array.isArray(found)) {
      offerSearch(`I found several places for ${text}.`, text, found[0]);
      return failed('several geocode results');
    }
    if (isAsked) {
      offerSearch('', text, found);
      return failed('not asked to go');
    }
    const here = driverPlace();
    if (!saved && here && isFarAway(here, found)) {
      offerByDistance(here, found);
      return failed('far away');
    }
    return await start(found, isWanted);
  } catch (error) {
    if (!isWanted()) return GIVEN_UP;
    kt2()._eyeAutoNav = false;
    console.error('[Korvel Eye] navigation failed', error);
    const isGuided = kt2().routeGet?.()?.active;
    if ((isGuided || !hasScreens()) && !(await isConnected())) {
      tell(`I can't look up ${destination}. Try again in a moment.`);
      return failed('no connection');
    }
    if (isGuided) offerSearch('Something went wrong.', destination);
    else openSearch(`Something went wrong. Opening search for ${destination}.`, destination);
    return failed(error instanceof Error ? error.message : String(error));
  }
}

const GIVEN_UP: Outcome = { ok: false, reason: 'given up' };
const failed = (reason: string): Outcome => ({ ok: false, reason, fallback: 'search' });

function tell(line: string, onSaid?: () => void): void {
  show(line);
  speak(line, { onSaid });
}

async function start(place: Destination, isWanted: () => boolean): Promise<Outcome> {
  const short = place.name.slice(0, SHORT);
  if (!kt2().searchExecuteAutoNav) {
    openSearch(`Opening navigation for ${place.name}.`, place.name);
    return { ...failed('searchExecuteAutoNav not ready'), destination: place };
  }
  tell(`Found ${place.name}. Building your route now.`);
  toast(`📍 ${short}`);
  const greeting = `Starting route to ${place.name}. Drive safe.`;
  await kt2().searchExecuteAutoNav!(place, greeting, isWanted);
  if (!isWanted()) return GIVEN_UP;
  setOutAt = Date.now();
  if (hasScreens()) {
    show(greeting);
    dropWaiting();
  } else {
    tell(greeting);
  }
  toast(`🧭 Routing to ${short}`);
  return { ok: true, destination: place, routeStarted: true };
}

/** Who asks where their home is wants to know what the app has, and not to leave for it. */
export async function tellOwnAddress(): Promise<void> {
  try {
    const home = await ownPlace('home');
    tell(home ? `Home is saved as ${home.address || 'a place on the map'}.` : 'No home address saved yet.');
  } catch {
    tell("I can't look up your home address right now.");
  }
}

/**
 * Home and work mean the driver's own; undefined for any other place, null for one that isn't saved, or whose position only
 * the driver can tell: `onFound` hears of it then.
 */
async function savedNamed(text: string, onFound: (place: Destination) => void, isWanted = () => true): Promise<Destination | null | undefined> {
  const type = /^(?:my\s+)?(home|work)$/i.exec(text)?.[1]?.toLowerCase() as 'home' | 'work' | undefined;
  if (!type) return undefined;
  const place = await ownPlace(type);
  if (!place) {
    tell(`No ${type} address saved yet. Add one in Saved Places.`);
    return null;
  }
  const name = type === 'home' ? 'Home' : 'Work';
  const address = place.address ?? '';
  if (place.lat && place.lng) return { name, lat: place.lat, lng: place.lng, address };
  const here = driverPlace();
  const maybe = here?.lat ? await findAddress(address, here) : [];
  if (!isWanted()) return null;
  if (!here?.lat) tell(NO_GPS);
  else if (!maybe.length) offerSearch(`I could not find ${address}.`, address);
  else if (needsNoQuestion(maybe[0]!)) {
    void keepPosition(place, maybe[0]!);
    return { name, lat: maybe[0]!.lat, lng: maybe[0]!.lng, address };
  } else {
    askWhich(name, maybe, (one) => {
      void keepPosition(place, one);
      onFound({ name, lat: one.lat, lng: one.lng, address });
    });
  }
  return null;
}

/** There may be such a street in each town, and another one is a stranger's. */
function askWhich(name: string, [first, ...others]: Meant[], onChosen: (one: Meant) => void): void {
  askDriver(askWhether(name, first!), {
    yes: () => onChosen(first!),
    elsewhere: leadTo,
    no(said) {
      if (GIVES_UP.test(said)) return;
      if (others.length) askWhich(name, others, onChosen);
      else tell(`Check your ${name} address in Saved Places.`);
    },
  });
}

const features = async (query: string) => {
  const { lat, lng } = driverPlace() ?? {};
  return (await window.ktSearchGeocode!(query, lat, lng)).features;
};

type Feature = Awaited<ReturnType<typeof features>>[number];

async function findPlace(text: string): Promise<Destination | Destination[] | 'none'> {
  const { query, isNearest } = readDestination(text);
  const found = await features(query);
  if (!found.length) return 'none';
  const match = isNearest ? found[0]! : clearMatch(found, query);
  return match ? toPlace(match, text) : found.map((one) => toPlace(one, text));
}

function toPlace({ text, place_name: whole = '', center: [lng, lat], _korvel: own }: Feature, asked: string): Destination {
  return { name: text || whole || asked, lat, lng, address: own?.address || whole };
}

/** Two of a chain differ only by where they are. */
const nameWithAddress = ({ name, address }: Destination) => (address && address !== name ? `${name}, ${address}` : name);

const DRIVE = /^(?:start|begin) (?:(?:the|my) )*(?:drive|driving|route|trip|navigation|navigating)$/i;
const startsDrive = (said: string) => readSentence(said).clauses.some(({ act, words }) => act === 'wants' && DRIVE.test(words));

/** Who says more than no wants no other place either. */
const GIVES_UP = /\b(?:cancel|never ?mind|forget|stop|thanks?)\b/i;
/** "The other one", "what else is there", "are there any others" */
const WANTS_ANOTHER =
  /^\W*(?:(?:what|which|how|is|are|about|there|show|tell|give|me|the|any|an?)\s+)*(?:others?|another|else|second|next|different)(?: (?:one|ones|place|places|is there|are there|have you got|did you find))?\W*$/i;

/**
 * Who is guided stays on the map until they want to leave it, and hears of one place after which they may see the others.
 * On a page with screens nobody needs a finger for the first either.
 */
function offerSearch(found: string, query: string, first?: Destination): void {
  const isGuided = kt2().routeGet?.()?.active;
  if (first && (isGuided || hasScreens())) {
    if (!isGuided) showSearch(query);
    const since = Date.now();
    askDriver(`${found} Should I go to ${nameWithAddress(first)}?`.trim(), {
      yes: () => void lead(first.name, first),
      no: (said) => void (isGuided && !GIVES_UP.test(said) && offerSearch('There are others.', query)),
      read(said) {
        // Whoever has tapped another one by now means that.
        if ((kt2()._searchRoutesReadyAt ?? 0) > since) return null;
        return readReply(said) ?? (startsDrive(said) ? 'yes' : WANTS_ANOTHER.test(said) ? 'no' : null);
      },
    });
  } else if (!isGuided) openSearch(`${found} Opening search.`, query);
  else askDriver(`${found} Should I open the search?`, { yes: () => showSearch(query), isFinal: true });
}

function showSearch(query: string): void {
  const search = () => void kt2().searchQuery?.(readDestination(query).query);
  if (!hasScreens()) return search();
  showScreen('search');
  setTimeout(search, SEARCH_AFTER_MS);
}

/** A page that is left takes its voice along, so the line is heard first. */
function openSearch(line: string, query: string): void {
  if (hasScreens()) {
    tell(line);
    return showSearch(query);
  }
  const mine = (wish = {});
  const open = () => {
    if (wish !== mine) return;
    wish = null;
    showSearch(query);
  };
  tell(line, open);
  setTimeout(open, kt2()._eyeMuted ? SEARCH_AFTER_MS : LEAVE_AT_LATEST_MS);
}
