/*
 * Builds a roundabout as a closed one-way ring: streets are cut off where they meet the circle,
 * and those meeting points, passed in as `arms`, become the ring's joints.
 */
import { type LngLat, pointAt } from '../../lib/geo.ts';
import { between } from './highways.ts';
import { circleName } from './names.ts';
import { type Cell, METRES_PER_DEGREE, nearLng, round6 } from './plan.ts';
import type { Way } from './roads.ts';

const RADIUS_M = 21;

/** Where a street that comes from somewhere meets the circle around a corner. */
export function edgeOfCircle(middle: LngLat, from: LngLat): LngLat {
  // A degree of longitude shrinks with latitude, so it is scaled before measuring. Both points
  // must be on the same turn of longitude and must differ, or `metres` is 0 below.
  const x = (from[0] - middle[0]) * Math.cos((middle[1] * Math.PI) / 180);
  const y = from[1] - middle[1];
  const metres = Math.hypot(x, y) * METRES_PER_DEGREE;
  return between(middle, from, RADIUS_M / metres).map(round6) as LngLat;
}

/** Traffic goes round it against the clock. */
export function roundabout(cell: Cell, middle: LngLat, arms: LngLat[]): Way {
  const angleOf = (point: LngLat) => Math.atan2(point[1] - middle[1], (point[0] - middle[0]) * Math.cos((middle[1] * Math.PI) / 180));
  // Angles grow against the clock from east, so ascending order is the driving direction. At least
  // one arm is needed.
  const sorted = arms.map((point) => ({ point, angle: angleOf(point) })).sort((a, b) => a.angle - b.angle);
  const points: LngLat[] = [];
  const joints: number[] = [];
  for (const [i, { point, angle }] of sorted.entries()) {
    joints.push(points.length);
    points.push(point);
    const next = sorted[i + 1]?.angle ?? sorted[0]!.angle + 2 * Math.PI;
    // Steps of at most 0.5 radians: a quarter circle of 1.57 takes 4 pieces, so 3 points between
    // its arms.
    const pieces = Math.ceil((next - angle) / 0.5);
    for (let piece = 1; piece < pieces; piece++) {
      // Turns the angle into a compass bearing: 0 is east, 90.
      points.push(aside(middle, 90 - ((angle + ((next - angle) * piece) / pieces) * 180) / Math.PI, RADIUS_M));
    }
  }
  joints.push(points.length);
  points.push(sorted[0]!.point);
  return { road: { kind: 'tertiary', name: circleName(cell), limit: 15, limitKnown: 'estimated', oneWay: true, circle: true }, points, joints };
}

function aside(from: LngLat, bearing: number, metres: number): LngLat {
  const { lat, lng } = pointAt(from[1], from[0], bearing, metres);
  return [round6(nearLng(lng, from[0])), round6(lat)];
}
