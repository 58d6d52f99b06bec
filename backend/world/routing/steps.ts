/*
 * Turns the legs of a route into the steps that a driver follows. stepsOf walks the legs in order
 * and opens a step at the start and wherever maneuverBetween finds something to do; each leg then
 * adds its metres, seconds and points to the step that is open. A joint's intersection goes into
 * that step too, so a new step must be opened before it is added. An arrival step closes the list,
 * and sums are rounded only at the end.
 */
import type { LngLat } from '../../../lib/geo.ts';
import type { Intersection, Lane, Maneuver, Step } from '../../routing/route-option.ts';
import { type Edge, isSame, roadsAtEnd } from '../network.ts';
import { isHighway } from '../roads.ts';
import { instructionFor } from './instructions.ts';
import { turnAngle } from './search.ts';
import { thinLine } from './thin-line.ts';

/** An edge of a route, cut where the route starts or ends on it. */
export interface Leg {
  edge: Edge;
  points: LngLat[];
  metres: number;
  seconds: number;
}

const STRAIGHT = 22;

export function modifierOf(angle: number): string {
  const size = Math.abs(angle);
  const side = angle > 0 ? 'right' : 'left';
  if (size < STRAIGHT) return 'straight';
  if (size < 52) return `slight ${side}`;
  if (size < 125) return side;
  return size < 172 ? `sharp ${side}` : 'uturn';
}

/** What the driver has to do between two edges, or null when the road simply goes on. */
export function maneuverBetween(from: Edge, to: Edge): Pick<Maneuver, 'type' | 'modifier'> | null {
  const angle = turnAngle(from, to);
  const modifier = modifierOf(angle);
  if (isSame(to, from.back)) return { type: 'turn', modifier: 'uturn' };
  if (to.road.circle) return from.road.circle ? null : { type: 'roundabout', modifier: 'right' };
  if (from.road.circle) return { type: 'exit roundabout', modifier: 'right' };

  // A ramp that leads straight ahead still gets a side: 5 degrees becomes 'slight right'. lanesFor
  // relies on this, since 'straight' would match all three lanes before an off ramp.
  const atLeastSlight = modifier === 'straight' ? `slight ${angle < 0 ? 'left' : 'right'}` : modifier;
  if (to.road.ramp) {
    if (from.road.ramp) return { type: 'continue', modifier };
    return { type: isHighway(from.road) ? 'off ramp' : 'on ramp', modifier: atLeastSlight };
  }
  if (from.road.ramp && isHighway(to.road)) return { type: 'merge', modifier: 'slight left' };

  const isSameRoad = from.road.name === to.road.name && from.road.ref === to.road.ref;
  if (modifier === 'straight') return isSameRoad ? null : { type: 'new name', modifier };
  // The way back and ramps do not count as choices. When nothing else is left, even a sharp bend
  // is no turn, only a new name if the road changes.
  const others = roadsAtEnd(from).filter((edge) => !isSame(edge, to) && !isSame(edge, from.back) && !edge.road.ramp);
  const angles = others.map((edge) => turnAngle(from, edge));
  // At 30 degrees, another road at 50 leaves this one the straightest, but one at 40 does not, as
  // it would have to be beyond 45.
  const isStraightest = angles.every((other) => Math.abs(other) > Math.abs(angle) + 15);
  if (!others.length || (isSameRoad && isStraightest && Math.abs(angle) < 52)) {
    return isSameRoad ? null : { type: 'new name', modifier };
  }
  const [only] = angles;
  // A fork has just one other road, on the opposite side: 30 and -40 degrees have a negative
  // product, and both are below 65.
  const isFork = angles.length === 1 && only! * angle < 0 && Math.abs(only!) < 65 && Math.abs(angle) < 65;
  if (isFork) return { type: 'fork', modifier: `slight ${angle > 0 ? 'right' : 'left'}` };
  const goesOn = angles.some((other) => Math.abs(other) < 45);
  // At a T-junction with roads at 90 and -90 degrees, nothing lies within 45 degrees of straight
  // on.
  if (!goesOn && Math.abs(angle) >= 45 && angles.some((other) => other * angle < 0)) return { type: 'end of road', modifier };
  return { type: isSameRoad ? 'continue' : 'turn', modifier };
}

export function stepsOf(legs: Leg[], destinationSide: string | undefined, withInstructions: boolean, isFar: boolean): Step[] {
  const steps: Step[] = [];
  const begin = (maneuver: Maneuver, leg: Leg) => {
    const { name, ref, ramp } = leg.edge.road;
    const signs = { name, ...(ref && { ref }), ...(ramp && { destinations: ramp.toward }), ...(ramp?.exit && { exits: ramp.exit }) };
    if (withInstructions) maneuver.instruction = instructionFor(maneuver, signs);
    steps.push({
      maneuver,
      ...signs,
      mode: 'driving',
      driving_side: 'right',
      distance: 0,
      duration: 0,
      geometry: { type: 'LineString', coordinates: [maneuver.location] },
      intersections: [],
    });
  };

  for (const [i, leg] of legs.entries()) {
    const before = legs[i - 1];
    const location = leg.points[0]!;
    if (!before) {
      const bearing = Math.round(leg.edge.startBearing);
      begin({ type: 'depart', location, bearing_before: 0, bearing_after: bearing }, leg);
      steps[0]!.intersections.push({ location, bearings: [bearing], entry: [true], out: 0 });
    } else {
      const found = maneuverBetween(before.edge, leg.edge);
      if (found) {
        const exit = found.type === 'roundabout' ? exitCount(legs, i) : undefined;
        const bearings = { bearing_before: Math.round(before.edge.endBearing), bearing_after: Math.round(leg.edge.startBearing) };
        begin({ ...found, location, ...bearings, ...(exit && { exit }) }, leg);
      }
      // Thousands of junctions where nobody does anything would make up most of a far route.
      if (found || !isFar) {
        const intersection = intersectionOf(before.edge, leg.edge, location, found);
        // Where only the road in and the road out meet there is no choice to show, unless a
        // maneuver happens there.
        if (found || intersection.bearings.length > 2) steps.at(-1)!.intersections.push(intersection);
      }
    }
    const step = steps.at(-1)!;
    step.distance += leg.metres;
    step.duration += leg.seconds;
    // A leg's first point is the joint that begin or the leg before has already put in.
    step.geometry.coordinates.push(...leg.points.slice(1));
  }

  const last = legs.at(-1)!;
  const location = last.points.at(-1)!;
  const bearing = Math.round(last.edge.endBearing);
  begin({ type: 'arrive', ...(destinationSide && { modifier: destinationSide }), location, bearing_before: bearing, bearing_after: 0 }, last);
  const arrival = steps.at(-1)!;
  // A GeoJSON LineString needs two positions, so the arrival holds the same one twice.
  arrival.geometry.coordinates.push(location);
  arrival.intersections.push({ location, bearings: [(bearing + 180) % 360], entry: [true], in: 0 });
  for (const step of steps) {
    step.distance = Math.round(step.distance * 10) / 10;
    step.duration = Math.round(step.duration * 10) / 10;
    if (isFar) step.geometry.coordinates = thinLine(step.geometry.coordinates as LngLat[]);
  }
  return steps;
}

/** Ways out of a roundabout are counted from where one drives in, up to the one that the route takes. */
function exitCount(legs: Leg[], entered: number): number {
  let count = 1;
  // A joint passed on the circle adds one, however many roads leave there; the joint where the
  // route itself leaves is not passed. Passing two joints with ways out makes it the third exit.
  for (let i = entered; legs[i + 1]?.edge.road.circle; i++) {
    if (roadsAtEnd(legs[i]!.edge).some(({ road }) => !road.circle)) count++;
  }
  return count;
}

function intersectionOf(from: Edge, to: Edge, location: LngLat, maneuver: Pick<Maneuver, 'type' | 'modifier'> | null): Intersection {
  const roads = roadsAtEnd(from).map((edge) => ({ edge, bearing: Math.round(edge.startBearing) % 360, entry: !isSame(edge, from.back) }));
  // A one-way road has no edge back, so the road driven in on is added here with its bearing
  // turned round: 270 + 180 gives 90.
  if (!from.back) roads.push({ edge: from, bearing: Math.round(from.endBearing + 180) % 360, entry: false });
  // in and out are indices into this order, so they can be looked up only after sorting.
  roads.sort((a, b) => a.bearing - b.bearing);
  const lanes = lanesFor(from, maneuver);
  return {
    location,
    bearings: roads.map(({ bearing }) => bearing),
    entry: roads.map(({ entry }) => entry),
    in: roads.findIndex(({ edge }) => isSame(edge, from.back ?? from)),
    out: roads.findIndex(({ edge }) => isSame(edge, to)),
    ...(lanes && { lanes }),
  };
}

/** Wide roads have lanes of their own for those who leave them. */
function lanesFor(from: Edge, maneuver: Pick<Maneuver, 'type' | 'modifier'> | null): Lane[] | null {
  if (!maneuver?.modifier) return null;
  const signs =
    maneuver.type === 'off ramp'
      ? [['straight'], ['straight'], ['straight', 'slight right']]
      : from.road.kind === 'primary' && maneuver.type === 'turn'
        ? [['left'], ['straight'], ['straight', 'right']]
        : null;
  // A sharp right shares the lane for right turns, so on a primary road only the third lane is
  // active. A slight left matches no sign there, and the intersection gets no lanes.
  const wanted = maneuver.modifier.replace(/^sharp /, '');
  if (!signs?.some((indications) => indications.includes(wanted))) return null;
  return signs.map((indications) => {
    const valid = indications.includes(wanted);
    return { indications, valid, active: valid };
  });
}
