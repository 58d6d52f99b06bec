/*
 * Runs the Open Drive page: the driver sets mode, duration, mood and preferences, and a start
 * turns them into a route and opens the map page. The state lives in device storage; changes go
 * through `saveState`, which merges, stores and repaints. A start reads that state once, takes the
 * position, asks for a way out or a loop, and hands the record to `beginDrive`. Going Back aborts
 * a signal that is passed down this path, and failures come back up it as text for an alert.
 */
import { pageAddress } from '../../browser/page/addresses.ts';
import { byId } from '../../browser/dom.ts';
import { mapPage } from '../../browser/map-page.ts';
import { readPosition } from '../../browser/position.ts';
import { askJson } from '../../browser/requests.ts';
import { deviceStore, writeMakingRoom } from '../../browser/storage.ts';
import { isConnected } from '../../browser/page/leave-page.ts';
import { whilePageLasts } from '../../browser/page/page-life.ts';
import { giveEntryBack, reserveEntry } from '../../browser/page/turn-into.ts';
import type { LatLng } from '../../lib/geo.ts';
import { DRIVE_END, handOver, milesText, moodOf, OPEN_DRIVE_KEY, optionFor, summarize, targetPoint } from '../../lib/open-drive.ts';
import { type CardPick, PICKER_KEY, type PickerState, readPickerState } from '../../lib/picker-state.ts';
import { placesOf } from '../../lib/route/joined-route.ts';
import type { RouteWishes } from '../../lib/route/directions.ts';
import { findLoop } from '../../lib/route/loop.ts';
import { asDirections, asOption, minutesText, type RouteOption, type RouteReply } from '../../lib/route/route-option.ts';
import type { RouteRecord, StoredPlace } from '../../lib/route/route-record.ts';
import { type AskRoutes, routeThrough } from '../../lib/route/route-through.ts';
import { paintSwitch } from '../../ui/switch.ts';
import { beginDrive, LOADING_MAP, noConnection } from '../begin-drive.ts';

const ROUTE_LIMIT_MS = 20_000;
const BUTTON = 'Start Open Drive';

const PREFERENCES = {
  allowTolls: false,
  avoidHighways: false,
  avoidFerries: false,
  preferScenic: false,
  avoidTraffic: true,
};

/** The page's toggles and the preference behind each. */
const TOGGLES: Record<string, keyof typeof PREFERENCES> = {
  'pref-tolls': 'allowTolls',
  'pref-highways': 'avoidHighways',
  'pref-ferries': 'avoidFerries',
  'pref-scenic': 'preferScenic',
  'pref-traffic': 'avoidTraffic',
};

/**
 * Ids of the button groups and the state field that each one sets. The buttons carry their values
 * in `data-value`.
 */
const SELECTORS = { 'mode-selector': 'travelMode', 'duration-selector': 'duration', 'mood-selector': 'mood' } as const;
const MODE_LABELS: Record<string, string> = { drive: 'Drive', bike: 'Bike' };

interface OpenDriveState {
  destination: StoredPlace | null;
  selectedRoute: CardPick | null;
  travelMode: string;
  duration: number;
  mood: string;
  preferences: typeof PREFERENCES;
  isActive: boolean;
  startedAt: string | null;
}

/**
 * Preferences may be given in part, since `saveState` merges them one level deeper than the rest.
 */
type Patch = Partial<Omit<OpenDriveState, 'preferences'>> & { preferences?: Partial<typeof PREFERENCES> };

/**
 * A function, so that each caller gets its own object and its own copy of the preferences.
 */
const getDefaultState = (): OpenDriveState => ({
  destination: null,
  selectedRoute: null,
  travelMode: 'drive',
  duration: 30,
  mood: 'mommy',
  preferences: { ...PREFERENCES },
  isActive: false,
  startedAt: null,
});

/**
 * A stored record is taken as it is, without filling gaps from the defaults. That is why readers
 * of `preferences` allow for its absence.
 */
const loadState = (): OpenDriveState => deviceStore.readJson<OpenDriveState>(OPEN_DRIVE_KEY) ?? getDefaultState();

function saveState(patch: Patch): OpenDriveState {
  const state = loadState();
  // Without the inner merge, a patch such as { preferences: { allowTolls: true } } would wipe the
  // other four preferences.
  const next = { ...state, ...patch, preferences: { ...state.preferences, ...patch.preferences } };
  writeMakingRoom(OPEN_DRIVE_KEY, next);
  _syncUI(next);
  return next;
}

function _syncUI(state: OpenDriveState = loadState()): void {
  setText('preview-dest', state.destination?.name || '—');
  setText('preview-route', state.selectedRoute?.type || '—');
  byId('mode-note')!.hidden = state.travelMode === 'drive';
  setText('preview-mode', MODE_LABELS[state.travelMode] ?? 'Walk');
  setText('preview-duration', `${state.duration} min`);
  setText('preview-mood', moodOf(state.mood)?.label ?? '—');
  byId('loop-notice')?.toggleAttribute('hidden', state.mood !== 'loop');
  for (const [id, flag] of Object.entries(TOGGLES)) {
    const toggle = byId(id);
    if (toggle) paintSwitch(toggle, Boolean(state.preferences?.[flag]), 'active');
  }
  for (const [id, field] of Object.entries(SELECTORS) as Array<[string, (typeof SELECTORS)[keyof typeof SELECTORS]]>) {
    for (const button of byId(id)?.querySelectorAll<HTMLElement>('[data-value]') ?? []) {
      // Values in the page are text while the duration is a number, so 30 has to become "30" to
      // match.
      button.classList.toggle('active', button.dataset['value'] === String(state[field]));
    }
  }
}

const _getCurrentPosition = () => readPosition({ maximumAge: 8000, timeout: 9000 });

/** A new direction every time. All but loops go one way. */
const _synthesizeLoopDestination = (lat: number, lng: number, duration: number, mood: string): LatLng =>
  targetPoint({ lat, lng }, duration, mood, Math.random() * 360);

/** The service has answered, and knows no way. */
class NoRoute extends Error {}

/**
 * Everything that can go wrong below arrives here as one text: `findAndStart` returns the failures
 * it expects, and the catch translates what is thrown. No text means that there is nothing to
 * tell.
 */
async function startOpenDrive(): Promise<void> {
  const state = loadState();
  showStarting(true);
  const back = reserveEntry();
  back.addEventListener('abort', () => showStarting(false));
  const failure = await findAndStart(state, back).catch(async (error: unknown) => {
    // The service did answer, so there is no point in checking the connection as for other errors.
    if (error instanceof NoRoute) return 'Could not generate an Open Drive route right now. Please try again.';
    console.error('[KTOpenDrive] start failed:', error);
    return (await isConnected()) ? 'Could not start Open Drive. Please try again.' : noConnection(BUTTON);
  });
  // After a success the map page is opening, and after Back the driver has dropped the start. Only
  // a failure that is still awaited gives the entry back and alerts.
  if (!failure || back.aborted) return;
  giveEntryBack();
  alert(failure);
}

function showStarting(isStarting: boolean): void {
  byId('start-btn')?.toggleAttribute('disabled', isStarting);
  setText('start-btn', isStarting ? 'Finding a route…' : BUTTON);
}

/** Answers what went wrong, or nothing once the map page is opening or the driver has gone Back. */
async function findAndStart(state: OpenDriveState, back: AbortSignal): Promise<string | undefined> {
  const from = await _getCurrentPosition();
  if (!from) return 'Could not get your current location. Please enable location access and try again.';
  // Both ways of finding a route throw `NoRoute` when the service offers none, so an option is at
  // hand from here on.
  const { option, to, via } = state.mood === 'loop' ? await findRound(state, from) : await findWayOut(state, from);

  const { mood, preferences = {} } = state;
  // `via` is set for loops alone and so decides the address text. For a loop, `to` is the starting
  // point itself.
  const destination = { name: moodOf(mood)?.startName ?? 'Open Drive', address: via ? DRIVE_END.loop : DRIVE_END.elsewhere, ...to };
  const selectedRoute = handOver(option, mood);
  // The search may have taken many seconds, and Back pressed meanwhile must not end in a drive.
  if (back.aborted) return undefined;
  setText('start-btn', LOADING_MAP);
  // A function, because the time is wanted when the record is made, not when this line runs.
  const now = () => new Date().toISOString();
  await beginDrive(back, {
    address: pageAddress(mapPage()),
    button: BUTTON,
    route: () => ({ destination, origin: from, selectedRoute, preferences, active: true, startedAt: now(), isOpenDrive: true, via }),
    prepare(record) {
      // From here on the drive has begun: the page's own record is only what the next visit shows.
      saveState({ isActive: true, startedAt: now(), destination, selectedRoute: { ...summarize(option, mood), raw: option } as CardPick });
      console.log('[KTOpenDrive] Started with real route:', record);
    },
  });
  return undefined;
}

interface FoundDrive {
  option: RouteOption;
  to: LatLng;
  /** Where a loop turns. */
  via?: RouteRecord['via'];
}

/**
 * Picks a random target that suits duration and mood, then takes the option that fits the mood.
 * The list can't be empty, as `askForRoutes` throws first.
 */
async function findWayOut(state: OpenDriveState, from: LatLng): Promise<FoundDrive> {
  const to = _synthesizeLoopDestination(from.lat, from.lng, state.duration, state.mood);
  return { option: optionFor(state.mood, await askForRoutes(state, from, to))!, to };
}

const LOOP_SPREAD = 90;

/**
 * Builds a round trip that begins and ends at the start. `findLoop` proposes points to pass, and
 * `routeThrough` gets them with the start at both ends: for points A and B, that is start, A, B,
 * start. The loop code works on directions and the page on options, so answers are converted on
 * the way in and the result on the way out. The random bearing sends each loop off in a new
 * direction.
 */
async function findRound(state: OpenDriveState, start: LatLng): Promise<FoundDrive> {
  const wish = { start, bearing: Math.random() * 360, spread: LOOP_SPREAD, minutes: state.duration };
  const ask: AskRoutes = async (from, to, wishes) => (await askForRoutes(state, from, to, wishes)).map(asDirections);
  const route = await findLoop(wish, ({ via, viaWithin }) => routeThrough(start, [...via, start], { viaWithin }, ask));
  return { option: asOption(route), to: start, via: placesOf(route) };
}

/**
 * Asks the backend for routes between two points and answers at least one, or throws. `heading`
 * and `onward` come only from the loop search; a way out leaves them undefined.
 */
async function askForRoutes(
  { mood, preferences = {} as OpenDriveState['preferences'] }: OpenDriveState,
  origin: LatLng,
  destination: LatLng,
  { heading, onward }: RouteWishes = {},
): Promise<RouteOption[]> {
  // The scenic mood wins over avoiding highways. The preferences still go along in full, so that
  // wish isn't lost from the request.
  const routeType = mood === 'scenic' ? 'scenic' : preferences.avoidHighways ? 'surface' : 'recommended';
  const reply = await askJson<RouteReply>('/api/korvel-tambo/route', {
    body: { origin, destination, context: { routeType, preferences, heading, onward } },
    timeoutMs: ROUTE_LIMIT_MS,
    turn: 'urgent',
  });
  // A reply that isn't ok counts the same as one without options.
  const options = (reply.ok && reply.result?.options) || [];
  if (!options.length) throw new NoRoute();
  return options;
}

/** Flips the preference behind a toggle. */
function togglePref(toggle: Element): void {
  const flag = TOGGLES[toggle.id];
  // The stored value is read at the moment of the click. A preference that is missing there counts
  // as off and turns on.
  if (flag) saveState({ preferences: { [flag]: !loadState().preferences?.[flag] } });
}

/**
 * An empty name drops out together with its separator, while a missing distance shows as "0 mi".
 */
const pickedText = ({ name, duration = 0, distance = 0 }: NonNullable<PickerState['selectedRouteMeta']>) =>
  [name, minutesText(duration), `${distance} mi`].filter(Boolean).join(' • ');

/** Shows what the route picker was last asked for, and takes it over when nothing was chosen here yet. */
function adoptPickedRoute(): void {
  const { destination, selectedRoute, selectedRouteMeta } = readPickerState(deviceStore.readJson(PICKER_KEY));
  if (!destination) {
    setText('destination-display', 'No destination');
    setText('route-display', 'Search for a destination first');
    return;
  }
  setText('destination-display', destination.name);
  const { type = '', duration = '', distance = '' } = selectedRoute ?? {};
  if (selectedRoute) setText('route-display', [type, duration, distance].join(' • '));
  else if (selectedRouteMeta) setText('route-display', pickedText(selectedRouteMeta));
  else setText('route-display', 'No route selected');
  // A destination already in the state stays, even when the picker holds a newer one; the texts
  // above show the picker's in either case.
  if (!loadState().destination) saveState({ destination, selectedRoute });
}

/**
 * Elements that the page doesn't have are passed over in silence.
 */
function setText(id: string, text: string): void {
  const element = byId(id);
  if (element) element.textContent = text;
}

/**
 * What scripts of the page can reach through `window.KTOpenDrive`. Changes made with its
 * `saveState` repaint the page like a click does.
 */
const KTOpenDrive = {
  loadState,
  saveState,
  getOpenDriveState: loadState,
  startOpenDrive,
  _getCurrentPosition,
  _synthesizeLoopDestination,
  _formatMiles: milesText,
  // Destination and route stay in the record, so the previews still show the last drive.
  endOpenDrive: () => saveState({ isActive: false, startedAt: null }),
  getDefaultState,
  // The wrapper takes no argument, so a call from outside draws what is stored.
  _syncUI: () => _syncUI(),
};

declare global {
  interface Window {
    KTOpenDrive?: typeof KTOpenDrive;
  }
}

/**
 * Wires up the page once its elements exist: listeners are attached only to those found at this
 * moment.
 */
export function installOpenDrive(): void {
  window.KTOpenDrive = KTOpenDrive;
  for (const [id, field] of Object.entries(SELECTORS)) {
    byId(id)?.addEventListener('click', (event) => {
      // The click may land on something inside a button, hence `closest`. A click between the
      // buttons finds no value and changes nothing.
      const value = event.target instanceof Element && event.target.closest<HTMLElement>('[data-value]')?.dataset['value'];
      // The duration is stored as a number because the target and the loop are reckoned from it.
      if (value) saveState({ [field]: field === 'duration' ? Number(value) : value });
    });
  }
  for (const id of Object.keys(TOGGLES)) {
    // `currentTarget` is the toggle that has the listener, whereas `target` could be a child
    // without the id that `togglePref` looks up.
    byId(id)?.addEventListener('click', (event) => togglePref(event.currentTarget as Element));
  }
  byId('start-btn')?.addEventListener('click', () => void startOpenDrive());
  // Back from the drive, the web view may show the page as it was left.
  window.addEventListener('pageshow', ({ persisted }) => persisted && showStarting(false), { signal: whilePageLasts() });
  adoptPickedRoute();
  // Needed even after the line above, which repaints only when it takes over a picked route.
  _syncUI();
}
