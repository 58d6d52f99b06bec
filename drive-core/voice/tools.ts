/*
 * Carries out what the live voice model asks for by tool name and returns plain objects for it to
 * read. `runTool` looks the name up in a table, parses the arguments and turns whatever is thrown
 * into an `error` field. The tools read the shared `drive` state and act through the navigation
 * functions and the route search on `window`. Starting a route is the delicate one: it judges a
 * search by what has changed in `drive`, and where a yes is needed it answers with a question
 * instead.
 */
import { outside } from '../../browser/page/addresses.ts';
import { byId } from '../../browser/dom.ts';
import { askJson } from '../../browser/requests.ts';
import { pause } from '../../lib/pause.ts';
import { endDrive, takeBackStart } from '../navigation/drive-control.ts';
import { instructionAhead } from '../navigation/nav-tick.ts';
import { ownNamed, questionAbout } from '../navigation/own-place.ts';
import { areCardsOpen } from '../navigation/route-cards.ts';
import { speech } from '../navigation/speech.ts';
import { wayLeft } from '../navigation/way-left.ts';
import { drive } from '../state/drive.ts';

const FIRST_FIX_MS = 2500;
const ANSWERED_MS = 8000;
const MOST_PLACES = 3;
/** Degrees around the driver that count as nearby. */
const REACH = 0.3;
/**
 * 16,093 metres give 9.99, which is told as "10.0" once rounded to one decimal.
 */
const MILES_PER_METRE = 0.000621;

export type ToolResult = Record<string, unknown>;
type Arguments = Record<string, unknown>;

const textIn = (value: unknown) => (typeof value === 'string' ? value.trim() : '');
/**
 * Compared with null, not tested for truth, because 0 is a valid latitude and longitude.
 */
const position = () => (drive.gps.lat === null || drive.gps.lng === null ? null : { lat: drive.gps.lat, lng: drive.gps.lng });

interface Reversed {
  address?: Partial<Record<'road' | 'pedestrian' | 'path' | 'town' | 'city' | 'village' | 'county', string>>;
}

async function placeName(): Promise<string> {
  const at = position();
  if (!at) return '';
  const asked = new URLSearchParams({ lat: String(at.lat), lon: String(at.lng), format: 'json', zoom: '16' });
  try {
    const headers = { 'Accept-Language': 'en' };
    const { address = {} } = await askJson<Reversed>(`${outside.geocoder}/reverse?${asked}`, { headers, timeoutMs: ANSWERED_MS, mustSucceed: true });
    const road = address.road ?? address.pedestrian ?? address.path;
    const town = address.town ?? address.city ?? address.village ?? address.county;
    // Leaves out the part that is missing, so a place without a road is given by its town alone,
    // with no stray comma.
    return [road, town].filter(Boolean).join(', ');
  } catch {
    // A failed lookup costs just the name; the caller puts its own wording in the gap and still
    // reports the rest.
    return '';
  }
}

/**
 * Instructions to the model, sent along with the state. An active navigation goes before both GPS
 * notes, even without a position.
 */
const NOTES = {
  navigating: 'Navigation is active. Do not say navigation is warming up. Use currentInstruction, destination, ETA, and distance.',
  waiting:
    'GPS not yet acquired. User is likely indoors or just opened the app. Do not ask user for location — just tell them GPS is warming up.',
  here: 'GPS active. Use locationName and coordinates to answer location questions directly without asking the user.',
};

async function navigationState(): Promise<ToolResult> {
  // Waits a single time for a first position, then reports whatever there is.
  if (!position()) await pause(FIRST_FIX_MS);
  const locationName = (await placeName()) || 'location not yet resolved';
  const instruction = instructionAhead();
  // Read after the waits above, so the model gets the state as it is now and not as it was when it
  // asked.
  const { gps, route, navigating, activeRouteCoords, stableHeading } = drive;
  const navSignals = {
    S_navigating: navigating,
    hasRoute: Boolean(route?.dest),
    hasCoords: activeRouteCoords.length > 0,
    hasInstruction: instruction !== null,
    bodyNav: document.body.classList.contains('nav-active'),
    modeText: byId('mode')?.textContent ?? '',
  };
  // The mode text is taken out because any text at all would count as true; it counts only when it
  // is exactly "NAV". Of the other signs, one is enough, so a route with a destination is reported
  // as navigating before the drive is under way.
  const { modeText, ...flags } = navSignals;
  const isActive = Object.values(flags).some(Boolean) || modeText === 'NAV';
  const gpsReady = position() !== null;
  const { metres, seconds } = wayLeft();
  return {
    lat: gps.lat,
    lng: gps.lng,
    locationName,
    speedMph: gps.speedMph,
    heading: stableHeading || gps.heading,
    gpsReady,
    navigating: isActive,
    navSignals,
    destination: route?.dest ?? null,
    distanceMi: route ? (metres * MILES_PER_METRE).toFixed(1) : null,
    etaMin: route ? Math.round(seconds / 60) : null,
    currentInstruction: instruction,
    note: isActive ? NOTES.navigating : gpsReady ? NOTES.here : NOTES.waiting,
  };
}

const askFirst = (question: string): ToolResult => ({ ok: false, error: `Ask the driver first: ${question} The app takes their yes itself.` });

/** The question that is open already, when the driver's words came written down before the live voice took them up. */
function openQuestion(wanted: string): string | undefined {
  const dest = drive.voiceRouteDest;
  if (!dest || !drive.routeOptions.length || !areCardsOpen()) return undefined;
  // The same destination asked for again gets the open question back instead of a second search
  // that would replace the cards.
  return dest.name.toLowerCase() === ownNamed(wanted) ? questionAbout(dest) : undefined;
}

async function startNavigation({ destination }: Arguments): Promise<ToolResult> {
  const wanted = textIn(destination);
  if (!wanted) return { ok: false, error: 'No destination specified' };
  const asked = openQuestion(wanted);
  if (asked) return askFirst(asked);
  const field = byId<HTMLInputElement>('search');
  if (field) field.value = wanted;
  // What an earlier search has left behind says nothing about this one.
  const [routeBefore, heldBefore, foundBefore] = [drive.route, drive.environment.pendingDest, drive.voiceRouteDest];
  // Not awaited yet: the search has to begin first and the flag below be set while it is still
  // running. Awaiting it here would set the flag only after the search was over.
  const searched = window.KTRoute?.search(wanted);
  // Each search begins without it.
  window.__KT_VOICE_AUTO_START_ROUTE__ = true;
  const missing = await searched;
  document.documentElement.classList.remove('kt-no-destination');
  document.documentElement.classList.add('kt-has-destination');
  // Being under way is not enough, since an earlier drive may still be running; only a different
  // route object shows that this search has started one.
  if (drive.navigating && drive.route !== routeBefore) {
    return { ok: true, message: 'Route started. Navigation voice will guide the next instruction.' };
  }
  const held = drive.environment.pendingDest;
  if (held && held !== heldBefore) {
    return { ok: true, message: `I found ${held.name} and I am holding it until GPS/outdoor readiness is confirmed.` };
  }
  // Lowered before the outcomes that wait for a yes or have failed; the two successes above return
  // with it still set.
  window.__KT_VOICE_AUTO_START_ROUTE__ = false;
  const found = drive.voiceRouteDest;
  // A place left over from an earlier search is the same object as before and raises no question.
  const question = found && found !== foundBefore && questionAbout(found);
  if (question) return askFirst(question);
  // Only far places wait for a yes, which is listened for from now on.
  if (drive.routeOptions.length) {
    window.KTHandsFree?.offerChoice();
    return { ok: false, error: `${found?.name} is over 100 miles away. Ask the driver whether to go there: their yes starts the route.` };
  }
  return { ok: false, error: missing || 'Destination search ran, but navigation did not start yet.' };
}

interface FoundPlace {
  lat: string;
  lon: string;
  display_name: string;
}

async function nearbyPlaces({ query }: Arguments): Promise<ToolResult> {
  const at = position();
  if (!at) return { error: 'GPS not available' };
  // The box runs 0.3 degrees each way, as west, north, east, south: around latitude 40 and
  // longitude -100 it is -100.3, 40.3, -99.7, 39.7.
  const asked = new URLSearchParams({
    q: textIn(query) || 'places',
    lat: String(at.lat),
    lon: String(at.lng),
    format: 'json',
    limit: String(MOST_PLACES),
    countrycodes: 'us',
    // Without it the service looks everywhere, whatever position it is given.
    viewbox: [at.lng - REACH, at.lat + REACH, at.lng + REACH, at.lat - REACH].join(','),
    bounded: '1',
  });
  // A failure is not caught here; it travels up to `runTool`, which reports it to the model.
  const found = await askJson<FoundPlace[]>(`${outside.geocoder}/search?${asked}`, { timeoutMs: ANSWERED_MS, mustSucceed: true });
  // The short name is the part of the address before its first comma. Coordinates arrive as text
  // and leave as numbers.
  const told = ({ display_name: address, lat, lon }: FoundPlace) => ({ name: address.split(',')[0], address, lat: Number(lat), lng: Number(lon) });
  return { places: found.slice(0, MOST_PLACES).map(told) };
}

function currentVision(): ToolResult {
  // The last frame may be old, so its age goes along: 7,400 milliseconds are told as 7 seconds.
  const { last, lastAt } = drive.vision;
  if (!last) return { available: false, note: 'Vision system active but no frame captured yet. KTVision runs every 5.5 seconds.' };
  return {
    available: true,
    sceneType: last.sceneType ?? 'unknown',
    visibleScene: last.visibleScene || last.reason || 'No plain scene description available yet.',
    roadVisible: last.roadVisible === true,
    laneCount: last.laneCount,
    hazards: last.hazards,
    visualPositionHint: last.visualPositionHint,
    roadCondition: last.roadCondition ?? null,
    timingAdjustment: last.timingAdjustment ?? null,
    lastUpdatedSeconds: lastAt === null ? null : Math.round((Date.now() - lastAt) / 1000),
    note: last.roadVisible
      ? 'Camera vision is seeing a driving or road-related scene.'
      : 'Camera vision is not currently seeing a road. Describe the visibleScene honestly and do not invent road conditions.',
  };
}

/** What the model behind the live voice may do here. */
const TOOLS: Record<string, (given: Arguments) => ToolResult | Promise<ToolResult>> = {
  get_navigation_state: navigationState,
  start_navigation: startNavigation,
  stop_navigation() {
    // It knows of no other way to take back where it has just set out to.
    if (!takeBackStart()) endDrive();
    return { ok: true };
  },
  get_nearby_places: nearbyPlaces,
  start_open_drive() {
    speech.eye("Let's just drive.");
    return { ok: true };
  },
  get_current_vision: currentVision,
};

function parse(text: string): Arguments {
  try {
    const given: unknown = JSON.parse(text);
    // `typeof null` is "object" too, and a tool that takes its arguments apart would throw on
    // null. Whatever is not an object becomes an empty one, so each tool has to cope with missing
    // arguments.
    return given !== null && typeof given === 'object' ? (given as Arguments) : {};
  } catch {
    return {};
  }
}

/** Runs a tool. The model hears of a failure, too. */
export async function runTool(name: string, given: string): Promise<ToolResult> {
  // The name comes from the model, and the own-property test keeps one like "constructor" from
  // finding something inherited.
  if (!Object.hasOwn(TOOLS, name)) return { error: `Unknown tool: ${name}` };
  try {
    // The `await` matters: without it, a tool that fails later would reject outside this `try`,
    // and the model would get no answer.
    return await TOOLS[name]!(parse(given));
  } catch (error) {
    // `start_navigation` reports `ok: false` when it declines, so a thrown error is given the same
    // shape.
    return { ...(name === 'start_navigation' && { ok: false }), error: error instanceof Error ? error.message : String(error) };
  }
}
