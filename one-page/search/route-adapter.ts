/*
 * Puts ktFetchRoute on window, which turns the route service's answers into the Directions shape
 * that the page works with. A call goes through ask, which adds the driver's preferences, sends
 * the request and drops options without a line; adaptOption and adaptStep then fill in the fields
 * that the service left out. With places to pass on the way, routeThrough gets ask as its means to
 * fetch routes. Failures are thrown, so callers have to catch them.
 */
import { fetchInTime } from '../../browser/fetch-in-time.ts';
import { kt2 } from '../../browser/kt2.ts';
import { readShellSettings } from '../../browser/records/shell-settings.ts';
import type { LatLng } from '../../lib/geo.ts';
import type { AdaptedRoute, DirectionsResponse, RouteWishes } from '../../lib/route/directions.ts';
import { engineInstruction, followerInstruction, ownWords } from '../../lib/guidance/maneuver-wording.ts';
import { hasLine, type RouteOption, type RouteReply } from '../../lib/route/route-option.ts';
import { maneuverType, type RouteStep } from '../../lib/route/route-step.ts';
import { routeThrough } from '../../lib/route/route-through.ts';
import { METRES_PER_MILE } from '../../lib/units.ts';

const MOST_ROUTES = 3;
/** A lost answer must not keep the driver waiting for ever. */
const NO_ANSWER_MS = 20_000;

type Preferences = Record<string, boolean>;

/** What the driver has set holds for every route, unless the caller says otherwise. */
function preferencesOf(wishes: RouteWishes): Preferences {
  // A caller's false holds against a setting that is on; only a wish left out falls back to the
  // setting.
  const settings = readShellSettings();
  const wanted = {
    avoidHighways: wishes.avoidHighways ?? settings['avoid_highways'],
    avoidTolls: wishes.avoidTolls ?? settings['avoid_tolls'],
    avoidFerries: wishes.avoidFerries ?? settings['avoid_ferries'],
    preferScenic: wishes.preferScenic ?? settings['prefer_scenic'],
  };
  // Only what is switched on is sent: with tolls avoided and the rest off, this is just
  // avoidTolls: true.
  return Object.fromEntries(Object.entries(wanted).flatMap(([name, isOn]) => (isOn ? [[name, true]] : [])));
}

/** Many services have no words of their own, or some for the end that are true only once the driver is there. */
function wordsOf(step: RouteStep, next: RouteStep | undefined): string {
  // The service's own words come first, except an arrival text, which would be announced too
  // early. The first step is then worded by itself, the others with a look at the step after them.
  const own = ownWords(step);
  if (own && !/^you have arrived/i.test(own)) return own;
  return maneuverType(step) === 'depart' ? engineInstruction(step) : followerInstruction(step, next);
}

/** Worded as on the main map page, with all that its words are made of. */
function adaptStep(step: RouteStep, next: RouteStep | undefined): RouteStep {
  // Empty and zero defaults let readers use these fields without checking each one. The maneuver
  // is spread first, so any further fields it has are kept.
  const { maneuver } = step;
  return {
    ...step,
    distance: step.distance || 0,
    duration: step.duration || 0,
    name: step.name || '',
    mode: step.mode || 'driving',
    maneuver: {
      ...maneuver,
      type: maneuver?.type || 'turn',
      modifier: maneuver?.modifier || '',
      instruction: wordsOf(step, next),
      bearing_after: maneuver?.bearing_after || 0,
      bearing_before: maneuver?.bearing_before || 0,
      location: maneuver?.location ?? [0, 0],
    },
    intersections: step.intersections ?? [],
  };
}

function adaptOption(option: RouteOption, preferences: Preferences): AdaptedRoute {
  // The defaults apply only to fields left out. Distance is in metres and duration in seconds,
  // turned into miles with one decimal and whole minutes for _korvel below.
  const { distanceMeters: distance = 0, durationSeconds: duration = 0, geometry, steps = [], name = '' } = option;
  const { routeId, tags, routeType, isAlternate, personality } = option;
  // The service gives no weight of its own here, so the duration stands in for it.
  const weight = { weight: duration, weight_name: 'duration' };
  // One option becomes one leg with all its steps; the last step has no next one, so adaptStep
  // gets undefined there.
  return {
    distance,
    duration,
    geometry: { type: 'LineString', coordinates: geometry?.coordinates ?? [] },
    ...weight,
    legs: [{ distance, duration, summary: name, steps: steps.map((step, i) => adaptStep(step, steps[i + 1])) }],
    _korvel: {
      routeId,
      name,
      tags,
      routeType,
      isAlternate,
      personality,
      distanceMi: (distance / METRES_PER_MILE).toFixed(1),
      durationMin: Math.round(duration / 60),
      preferences,
    },
  };
}

async function ask(origin: LatLng, destination: LatLng, wishes: RouteWishes): Promise<AdaptedRoute[]> {
  const preferences = preferencesOf(wishes);
  // The 20 seconds hold only if the caller sets no timeout.
  const { suppressImmediateTurn, onward, timeoutMs = NO_ANSWER_MS } = wishes;
  const response = await fetchInTime(`${kt2().apiBase || '/api/korvel-tambo'}/route`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    // A phone without a course reports north.
    body: JSON.stringify({ origin, destination, context: { preferences, heading: wishes.heading || null, suppressImmediateTurn, onward } }),
    timeoutMs,
    turn: 'urgent',
  });
  if (!response.ok) throw new Error(`Route API ${response.status}`);
  const reply = (await response.json()) as RouteReply;
  // Only a plain false counts as failure; a reply without ok is judged by its options.
  if (reply.ok === false) throw new Error(reply.error || 'Route failed');
  // Filtered before the cut to three, so that an option without a line does not take the place of
  // one that can be driven.
  const options = (reply.result?.options ?? []).filter(hasLine);
  if (!options.length) throw new Error('No routes returned');
  return options.slice(0, MOST_ROUTES).map((option) => adaptOption(option, preferences));
}

// Callers look at the number of its parameters to know that it takes wishes.
async function ktFetchRoute(
  fromLat: number,
  fromLng: number,
  toLat: number,
  toLng: number,
  options: RouteWishes | undefined,
): Promise<DirectionsResponse> {
  const [from, to] = [
    { lat: fromLat, lng: fromLng },
    { lat: toLat, lng: toLng },
  ];
  // The places on the way are taken out, since ask knows only an origin and a destination; the
  // other wishes go along unchanged.
  const { via, ...wishes } = options ?? {};
  // With via there is a single route; without it there are one to three, as ask throws rather than
  // give an empty list.
  return { routes: via ? [await routeThrough(from, [...via, to], wishes, ask)] : await ask(from, to, wishes), code: 'Ok' };
}

/** The page's way to the route service. */
export function installRouteAdapter(): void {
  // Has to run before the first search for loops, which calls window.ktFetchRoute without checking
  // that it is there.
  window.ktFetchRoute = ktFetchRoute;
  console.log('[KTRouteAdapter] loaded — Mapbox-free routing active');
}
