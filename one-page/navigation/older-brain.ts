/*
 * Follows the driver's position along a given route and turns it into a chase camera, a display
 * and spoken instructions, all through one shared state object. init takes the map and starts the
 * location watch; startNavigation then prepares the line and where each step begins on it. From
 * there each fix runs through onGPS into the route progress, which settles step and next maneuver
 * before display and speech use them. The camera runs apart from this on animation frames, easing
 * towards the latest fix. Pages reach it through a global object on window.
 */
import type { GeoJSONSource, Map as MapInstance } from 'maplibre-gl';
import { byId } from '../../browser/dom.ts';
import { sayLine } from '../../browser/voice/speech.ts';
import { clockTime } from '../../lib/figures.ts';
import { bearingBetween, distanceBetween, isPosition, type LatLng, type LngLat } from '../../lib/geo.ts';
import { prepareLine, type RouteLine } from '../../lib/route/route-line.ts';
import { lengthOf, progressOn } from '../../lib/route/route-progress.ts';

/*
 * An earlier navigation module, whole in one script, for pages elsewhere that bring a map of their own. The next maneuver
 * is measured along the route, by the same rules as on our own pages.
 */

interface Step {
  maneuver?: { instruction?: string; type?: string; modifier?: string };
  name?: string;
  geometry?: { coordinates?: LngLat[] };
}

/**
 * Only the first leg of the first route is used.
 */
interface RouteData {
  routes?: Array<{ legs?: Array<{ distance?: number; duration?: number; steps?: Step[] }> }>;
}

/**
 * Accuracy is in metres, ts in milliseconds since the epoch.
 */
type Fix = LatLng & { accuracy: number; ts: number };

const VERSION = '3.0.0';
const NAVIGATING = { chaseZoom: 18, chasePitch: 60 };
const OPEN_DRIVE = { chaseZoom: 17, chasePitch: 50 };
const MOST_FIXES = 50;
const ON_ROUTE_M = 50;
const EARLY_M = 200;
const NOW_M = 50;

/**
 * Distances are in metres, speed in metres per second, remainingTime in seconds and heading in
 * degrees.
 */
const state = {
  map: null as MapInstance | null,
  route: null as { distance: number; duration: number } | null,
  steps: [] as Step[],
  stepIndex: 0,
  coords: [] as LatLng[],
  gps: null as Fix | null,
  gpsHistory: [] as Fix[],
  heading: 0,
  speed: 0,
  isNavigating: false,
  isOpenDrive: false,
  cameraMode: 'chase' as 'chase' | 'free',
  chaseSmooth: 0.08,
  ...NAVIGATING,
  chaseBearingOffset: 0,
  audioEnabled: true,
  lastSpokenStep: -1,
  onRoute: false,
  routeProgress: 0,
  remainingDist: 0,
  remainingTime: 0,
  nextManeuver: null as { instruction: string; type: string; modifier: string; distance: number; name: string } | null,
  hudUpdateMs: 500,
  lastHudUpdate: 0,
};

/**
 * startNavigation replaces this together with begins and state.steps; begins[i] must belong to
 * steps[i].
 */
let line: RouteLine = prepareLine([]);
/** Metres along the line to where each step begins, which is its maneuver. */
let begins: number[] = [];

let hiding: ReturnType<typeof setTimeout> | undefined;
function toast(text: string, ms = 2000): void {
  const element = byId('kt-toast');
  if (!element) return;
  element.textContent = text;
  element.classList.add('show');
  // Otherwise the timer of an earlier toast would hide this one too soon.
  clearTimeout(hiding);
  hiding = setTimeout(() => element.classList.remove('show'), ms);
}

function speak(text: string): void {
  if (!state.audioEnabled || !text) return;
  if (!sayLine(text, { rate: 1.1 })) console.log('[KT TTS]', text);
}

/**
 * Rounded to tens below a kilometre: 147 gives "150 m", 1240 gives "1.2 km".
 */
const distanceText = (metres: number) => (metres < 1000 ? `${Math.round(metres / 10) * 10} m` : `${(metres / 1000).toFixed(1)} km`);
const write = (id: string, text: string) => {
  const element = byId(id);
  if (element) element.textContent = text;
};

function showPanel(name: string | null): void {
  for (const panel of document.querySelectorAll('.kt-panel')) panel.classList.remove('active');
  if (name) byId(`kt-panel-${name}`)?.classList.add('active');
}

function draw(source: string, geometry: GeoJSON.Geometry): void {
  // Without a map, or a source of that name in its style, nothing is drawn; the sources aren't
  // created here.
  state.map?.getSource<GeoJSONSource>(source)?.setData({ type: 'Feature', properties: {}, geometry });
}

const ERRORS: Partial<Record<number, string>> = { 1: 'Location permission denied', 2: 'GPS signal lost', 3: 'GPS timeout' };

/**
 * The methods refer to GPS and not to this, so they also work when passed on by themselves.
 */
const GPS = {
  watchId: null as number | null,
  options: { enableHighAccuracy: true, timeout: 15_000, maximumAge: 0 },
  start(): void {
    // The DOM types say geolocation is always there; the cast makes the check for its absence
    // meaningful.
    const phone = navigator.geolocation as Geolocation | undefined;
    if (!phone) toast('GPS unavailable');
    // A second start keeps the running watch, so fixes aren't handled twice.
    if (!phone || GPS.watchId !== null) return;
    toast('Acquiring GPS…');
    GPS.watchId = phone.watchPosition(
      onGPS,
      (error) => {
        console.warn('[KT GPS]', error.message);
        toast(ERRORS[error.code] ?? 'GPS error', 3000);
      },
      GPS.options,
    );
  },
  stop(): void {
    if (GPS.watchId !== null) navigator.geolocation.clearWatch(GPS.watchId);
    // Null lets start begin a new watch.
    GPS.watchId = null;
  },
  getLast: () => state.gps,
};

/** At once: the camera's frames then start from there. */
function showChaseView(): void {
  const { map, chaseZoom: zoom, chasePitch: pitch } = state;
  map?.jumpTo({ zoom, pitch });
  if (view) Object.assign(view, { zoom, pitch });
}

function onGPS({ coords, timestamp }: GeolocationPosition): void {
  const before = state.gps;
  const fix: Fix = { lat: coords.latitude, lng: coords.longitude, accuracy: coords.accuracy || 20, ts: timestamp || Date.now() };
  state.gps = fix;
  state.gpsHistory = [...state.gpsHistory, fix].slice(-MOST_FIXES);
  const metres = before ? distanceBetween(before.lat, before.lng, fix.lat, fix.lng) : 0;
  const seconds = before ? (fix.ts - before.ts) / 1000 : 0;
  // A device may report null, or NaN while standing still. Then the bearing from the previous fix
  // is used, and without movement the old heading stays.
  if (coords.heading !== null && Number.isFinite(coords.heading)) state.heading = coords.heading;
  else if (before && metres > 0) state.heading = bearingBetween(before.lat, before.lng, fix.lat, fix.lng);
  // Without a reported speed, 30 m in 2 s gives 15 m/s. Fixes with the same time leave the old
  // speed, which also avoids dividing by zero.
  if (coords.speed !== null && Number.isFinite(coords.speed)) state.speed = coords.speed;
  else if (seconds > 0) state.speed = metres / seconds;
  // In chase mode zoom and pitch are set again with each fix; in free mode the map is left alone.
  if (state.cameraMode === 'chase') showChaseView();
  if (state.isNavigating) updateRouteProgress(fix);
  if (state.isOpenDrive) draw('user', { type: 'Point', coordinates: [fix.lng, fix.lat] });
}

function updateRouteProgress({ lat, lng }: Fix): void {
  const place = progressOn(line, lat, lng);
  if (!state.route || !place) return;
  const { distance, duration } = state.route;
  const done = place.progressM;
  // A route without length counts as finished. With 2500 of 10000 m done this is 0.25, and of 600
  // s there remain 450.
  state.routeProgress = Math.min(1, Math.max(0, distance ? done / distance : 1));
  state.remainingDist = Math.max(0, distance - done);
  state.remainingTime = duration * (1 - state.routeProgress);
  // Told once each time the driver leaves the route.
  if (state.onRoute && place.distanceM >= ON_ROUTE_M) {
    toast('Off route — recalculating…');
    speak('You are off route. Recalculating.');
  }
  // Set only after the check above, which needs the value from the fix before.
  state.onRoute = place.distanceM < ON_ROUTE_M;
  // Off the route the step stays where it was. The step has to move before the next maneuver is
  // sought, since that search begins after stepIndex.
  if (state.onRoute) advance(done);
  findNextManeuver(done);
  updateHUD();
  speakManeuverIfNeeded();
}

function advance(done: number): void {
  // With steps beginning at 0, 300 and 800 m, 350 m driven gives index 1. The step never goes
  // back, even if the measured progress does.
  const driven = begins.findLastIndex((metres) => metres <= done);
  if (driven <= state.stepIndex) return;
  state.stepIndex = driven;
  console.log('[KT] Step advanced to', driven);
}

function findNextManeuver(done: number): void {
  // With the same steps, at 350 m and stepIndex 1, this finds index 2, which is 450 m ahead. When
  // none is left the index is -1, no step is found there and nextManeuver becomes null.
  const next = state.steps.findIndex(({ maneuver }, i) => maneuver && i > state.stepIndex && begins[i]! >= done);
  const { maneuver, name = '' } = state.steps[next] ?? {};
  state.nextManeuver = maneuver
    ? {
        instruction: maneuver.instruction || name || 'Continue',
        type: maneuver.type || 'straight',
        modifier: maneuver.modifier || '',
        distance: begins[next]! - done,
        name,
      }
    : null;
}

function updateHUD(): void {
  const now = Date.now();
  // A skipped refresh isn't made up for by a timer; a later fix brings the display up to date.
  if (now - state.lastHudUpdate < state.hudUpdateMs) return;
  state.lastHudUpdate = now;
  const { nextManeuver: next } = state;
  if (next) {
    write('kt-hud-next', next.instruction);
    write('kt-hud-dist', distanceText(next.distance));
    write('kt-hud-street', next.name);
    const icon = byId('kt-hud-maneuver-icon');
    if (icon) icon.className = `kt-maneuver-icon kt-maneuver-${next.type}`;
  }
  write('kt-hud-eta', clockTime(now + state.remainingTime * 1000));
  // Metres per second times 3.6 are km/h: 15 becomes 54.
  write('kt-hud-speed', `${Math.round(state.speed * 3.6)} km/h`);
  const fill = byId('kt-hud-progress-fill');
  if (fill) fill.style.width = `${(state.routeProgress * 100).toFixed(1)}%`;
}

/** Once for each maneuver: early, or at the turn for whoever comes upon it late. */
function speakManeuverIfNeeded(): void {
  const { nextManeuver: next, stepIndex, lastSpokenStep } = state;
  // The current step stands for the maneuver that follows it, so one number is enough to remember
  // what was said.
  if (!next || next.distance >= EARLY_M || lastSpokenStep === stepIndex) return;
  // Marked even while audio is off, so unmuting doesn't bring back an instruction already passed
  // over.
  state.lastSpokenStep = stepIndex;
  // At 147 m the distance is said first; at 50 m or less, just the instruction.
  speak(next.distance > NOW_M ? `In ${distanceText(next.distance)}, ${next.instruction}` : next.instruction);
}

let frame = 0;
/**
 * The camera's own eased position, apart from the fix it moves towards; null until the first frame
 * that has both map and fix.
 */
let view: (LatLng & { zoom: number; pitch: number; bearing: number }) | null = null;

function tickCamera(): void {
  // Requested before the checks below, so the loop survives frames without a fix or in free mode.
  frame = requestAnimationFrame(tickCamera);
  const { map, gps, heading, chaseZoom, chasePitch, chaseSmooth } = state;
  if (state.cameraMode !== 'chase' || !gps || !map) return;
  // From where the driver is, not from the other end of the world.
  view ??= { lat: gps.lat, lng: gps.lng, zoom: chaseZoom, pitch: chasePitch, bearing: heading };
  // The shorter way round: from 350 to 10 degrees this gives 20, not -340.
  const turn = ((heading - view.bearing + 540) % 360) - 180;
  view = {
    lat: view.lat + (gps.lat - view.lat) * chaseSmooth,
    lng: view.lng + (gps.lng - view.lng) * chaseSmooth,
    bearing: (view.bearing + turn * chaseSmooth + 360) % 360,
    zoom: view.zoom + (chaseZoom - view.zoom) * 0.04,
    pitch: view.pitch + (chasePitch - view.pitch) * 0.024,
  };
  map.jumpTo({ center: [view.lng, view.lat], zoom: view.zoom, pitch: view.pitch, bearing: view.bearing });
}

function startCamera(): void {
  // Keeps a single loop running, however often a mode is started.
  cancelAnimationFrame(frame);
  frame = requestAnimationFrame(tickCamera);
}

function startNavigation(data?: RouteData): void {
  const leg = data?.routes?.[0]?.legs?.[0];
  // Unusable data leave a drive already under way as it is.
  if (!leg) {
    toast('Invalid route data');
    return;
  }
  const steps = leg.steps ?? [];
  // Points are kept by step, because their counts show where each step begins.
  const parts = steps.map(({ geometry }) => (geometry?.coordinates ?? []).filter(isPosition));
  const points = parts.flat();
  line = prepareLine(points);
  let index = 0;
  begins = parts.map((part) => {
    // index counts the points of all earlier steps. With parts of 3, 2 and 0 points the places are
    // 0, 3 and 5; the last lies past the end, so that step begins at the line's full length.
    const metres = line.along[index] ?? lengthOf(line);
    index += part.length;
    return metres;
  });
  const greeting = state.nextManeuver?.instruction ?? 'Proceed to route.';
  // onRoute starts as true, so a first fix 50 m or more from the line is announced as off route.
  // lastSpokenStep is -1 so that step 0 can be spoken.
  Object.assign(state, {
    route: { distance: leg.distance ?? 0, duration: leg.duration ?? 0 },
    steps,
    coords: points.map(([lng, lat]) => ({ lat, lng })),
    stepIndex: 0,
    isNavigating: true,
    isOpenDrive: false,
    cameraMode: 'chase',
    lastSpokenStep: -1,
    onRoute: true,
    ...NAVIGATING,
  });
  draw('route', { type: 'LineString', coordinates: points });
  showChaseView();
  showPanel('nav');
  toast('Navigation started');
  speak(`Navigation started. ${greeting}`);
  startCamera();
}

function stopNavigation(): void {
  Object.assign(state, {
    isNavigating: false,
    isOpenDrive: false,
    cameraMode: 'free',
    route: null,
    steps: [],
    coords: [],
    nextManeuver: null,
    stepIndex: 0,
  });
  byId('kt-panel-nav')?.classList.remove('active');
  toast('Navigation ended');
  speak('Navigation ended.');
  // Only the camera stops; the location watch goes on until GPS.stop is called.
  cancelAnimationFrame(frame);
}

function startOpenDrive(): void {
  // Ending navigation here stops the progress updates, and onGPS draws the driver's point instead.
  Object.assign(state, { isOpenDrive: true, isNavigating: false, cameraMode: 'chase', ...OPEN_DRIVE });
  showChaseView();
  showPanel('ar');
  toast('Open Drive mode');
  startCamera();
}

function recenter(): void {
  const { gps, map, heading } = state;
  if (!gps || !map) {
    toast('No GPS fix');
    return;
  }
  // Outside navigation the open drive view is used, even if that mode isn't on.
  Object.assign(state, { cameraMode: 'chase', ...(state.isNavigating ? NAVIGATING : OPEN_DRIVE) });
  map.easeTo({ center: [gps.lng, gps.lat], zoom: state.chaseZoom, pitch: state.chasePitch, bearing: heading, duration: 800 });
  toast('Recentered');
}

function toggleAudio(): void {
  // This affects lines still to come; one being spoken isn't cut off.
  state.audioEnabled = !state.audioEnabled;
  byId('kt-audio-toggle')?.classList.toggle('muted', !state.audioEnabled);
  toast(state.audioEnabled ? 'Audio on' : 'Audio muted');
}

function init(map?: MapInstance | null): void {
  if (!map) {
    console.error('[KT Brain] No map instance');
    return;
  }
  state.map = map;
  // The watch begins before any drive, so a position may already be known when one starts.
  GPS.start();
  const buttons = { 'kt-btn-recenter': recenter, 'kt-btn-stop': stopNavigation, 'kt-btn-audio': toggleAudio, 'kt-btn-opendrive': startOpenDrive };
  for (const [id, act] of Object.entries(buttons)) {
    const button = byId(id);
    // The click is kept from handlers further up the page. Buttons the page doesn't have are
    // passed over.
    button?.addEventListener('click', (event) => {
      event.preventDefault();
      event.stopPropagation();
      act();
    });
    if (button) console.log('[KT Brain] Wired', id);
  }
  console.log(`[KT Brain] v${VERSION} initialized`);
}

Object.assign(window, {
  KorvelTamboNavigationBrain: {
    init,
    startNavigation,
    stopNavigation,
    startOpenDrive,
    recenter,
    toggleAudio,
    // A shallow copy: assigning to its fields changes nothing here, but the objects and arrays
    // inside are the live ones.
    getState: () => ({ ...state }),
    GPS,
    version: VERSION,
  },
});
