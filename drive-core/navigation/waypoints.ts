/*
 * Turns the line and steps of a route into a list of waypoints, and words what comes next for the
 * maneuver bar, the search field and the voice. `init` fills the list and sets the index back to
 * 0; `current`, `next` and `maneuverAhead` read from that shared pair. Shown and spoken text both
 * come from `format`, which takes its distance from `metresTo`. Before `init`, or past the end of
 * the list, there is no current waypoint, and `format` answers the plain string 'Continue' instead
 * of an object, so callers have to tell the two apart.
 */
import { byId } from '../../browser/dom.ts';
import { distanceBetween, type LatLng } from '../../lib/geo.ts';
import { readStep } from '../../lib/route/route-step.ts';
import { note } from '../state/diagnostics.ts';
import { drive, type DriveGps } from '../state/drive.ts';
import type { FeatureStep } from '../state/route.ts';
import { cleanStreet } from './feature-step.ts';
import { speech } from './speech.ts';
import { type Maneuver, maneuverAt, streetFromInstruction, type Waypoint, waypointsOf } from './waypoint.ts';
import { cleanInstruction, distanceText, spokenDistance } from './wording.ts';

/**
 * A fixed time for which a line counts as being spoken; the real end of the speech isn't asked
 * for.
 */
const SPEAKING_MS = 1200;
const FIRST_AFTER_MS = 900;
const OFF_ROUTE_EVERY_MS = 14_000;

interface Formatted {
  display: string;
  speak: string;
  distanceText: string;
  street: string;
  dir: 'left' | 'right' | 'straight';
}

const capitalised = (text: string) => text.charAt(0).toUpperCase() + text.slice(1);

/** By road to the waypoint that comes next, if anybody knows; else as the crow flies. */
function metresTo(waypoint: Waypoint, gps: Readonly<DriveGps> = drive.gps): number {
  // `toWaypointM` is measured to the waypoint that comes next, so it would be wrong for a later
  // one. 0 is a valid distance here; only a missing or infinite one falls through to the straight
  // line.
  const byRoad = waypoint === waypoints.current() ? drive.place?.toWaypointM : undefined;
  if (byRoad !== undefined && byRoad !== Infinity) return byRoad;
  // Without a position, the waypoint's own distance has to do, then 999 m, which reads as "0.6
  // mi".
  return gps.lat === null || gps.lng === null ? (waypoint.distance ?? 999) : distanceBetween(gps.lat, gps.lng, waypoint.lat, waypoint.lng);
}

/** The waypoints of the route that is being driven. */
export const waypoints = {
  _wps: [] as Waypoint[],
  _idx: 0,
  _steps: [] as FeatureStep[],
  _offRouteAt: 0,
  _speakQ: false,

  init(coords: readonly LatLng[], steps: ReadonlyArray<FeatureStep | null>): void {
    // Gaps are dropped, so an index into `_steps` may differ from one into the list that was
    // handed in.
    waypoints._steps = steps.filter((step) => step !== null);
    waypoints._wps = waypointsOf(coords, waypoints._steps);
    waypoints._idx = 0;
    const hasSteps = waypoints._steps.length > 0;
    note('WP', hasSteps ? 'street-aware init' : 'init', { count: waypoints._wps.length, steps: waypoints._steps.length, first: waypoints._wps[0] });
    // The timer reads the state when it fires, not now: a drive that has ended within these 900 ms
    // stays silent.
    if (!hasSteps && waypoints._wps.length) setTimeout(waypoints._announceFirst, FIRST_AFTER_MS);
  },
  current: (): Waypoint | null => waypoints._wps[waypoints._idx] ?? null,
  next: (): Waypoint | null => waypoints._wps[waypoints._idx + 1] ?? null,
  cleanStreet,
  streetFromInstruction,

  /** What happens at a waypoint, as it is shown and said. */
  format(waypoint: Waypoint | null, gps?: DriveGps): Formatted | 'Continue' {
    // Looked up by identity: the waypoint must be the very object from `_wps`, not a copy.
    const maneuver = waypoint && maneuverAt(waypoints._wps, waypoints._wps.indexOf(waypoint));
    if (!waypoint || !maneuver) return 'Continue';
    const distance = distanceText(metresTo(waypoint, gps));
    const text = cleanInstruction(maneuver.instruction, maneuver.street);
    // At 200 m, "Turn left onto Main St." becomes "In 656 ft, turn left onto Main St".
    const speak = `In ${distance}, ${text.charAt(0).toLowerCase()}${text.slice(1)}`;
    return { display: capitalised(text), speak, distanceText: distance, street: maneuver.street, dir: readStep(maneuver.step).side ?? 'straight' };
  },
  _announceFirst(): void {
    const waypoint = waypoints.current();
    const maneuver = maneuverAhead();
    if (!waypoint || !maneuver || !drive.navigating) return;
    const line = `${cleanInstruction(maneuver.instruction, maneuver.street)} in ${spokenDistance(metresTo(waypoint))}.`;
    speech.nav(line, { force: true });
    note('WP', 'First instruction fired', { line });
  },
  _announceNext(gps?: DriveGps): void {
    const told = waypoints.format(waypoints.current(), gps);
    // With nothing ahead, the word 'Continue' is itself spoken.
    waypoints._speak(typeof told === 'string' ? told : told.speak);
  },
  _speak(text?: string): void {
    if (!text) return;
    // Holds back the notice of `tick`, so that it doesn't cut into this line.
    waypoints._speakQ = true;
    speech.nav(text);
    setTimeout(() => void (waypoints._speakQ = false), SPEAKING_MS);
  },
  /** Tells a driver who has left the route that a new one has been asked for. */
  tick(): void {
    const now = Date.now();
    // `_offRouteAt` starts at 0, so the first notice comes at once and later ones more than 14 s
    // apart. The absolute difference keeps a clock that was set far back from silencing them.
    if (!drive.reroute.active || waypoints._speakQ || Math.abs(now - waypoints._offRouteAt) <= OFF_ROUTE_EVERY_MS) return;
    waypoints._offRouteAt = now;
    waypoints._speak('Recalculating.');
  },

  updateHUD(): void {
    const bar = byId('ktManeuverBar');
    const told = waypoints.format(waypoints.current());
    if (!bar) return;
    bar.style.display = waypoints.current() ? 'block' : 'none';
    bar.textContent = typeof told === 'string' ? told : told.display;
    // The search field mirrors the bar and stays read-only until `unlockTop`.
    waypoints.setTop(bar.textContent);
  },
  clearHUD(): void {
    if (byId('ktManeuverBar')) byId('ktManeuverBar')!.style.display = 'none';
    waypoints.unlockTop();
    if (!drive.navigating) window.KTTopHUD?.hide();
  },
  setTop(text?: string): void {
    const field = byId<HTMLInputElement>('search');
    if (!field) return;
    // Without a text the field is emptied, but locked all the same.
    field.value = text ?? '';
    field.readOnly = true;
  },
  unlockTop: (): void => byId('search')?.removeAttribute('readonly'),
};

export type Waypoints = typeof waypoints;

/** What the driver has to do next; null without a route. */
export const maneuverAhead = (): Maneuver | null => maneuverAt(waypoints._wps, waypoints._idx);

export function installWaypoints(): void {
  window.KTWaypoints = waypoints;
}
