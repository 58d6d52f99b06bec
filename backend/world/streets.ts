/*
 * Turns the links of a street plan into ways that can be drawn and addressed. Links are gathered
 * by line name and joined while one begins where the last ended; a gap starts a new way with its
 * own road and house numbers. At a roundabout the links stop at its edge, so a street through it
 * falls into two ways, and the circle is added as a way of its own.
 */
import type { LngLat } from '../../lib/geo.ts';
import { chance } from '../chance.ts';
import type { Corner } from './grid.ts';
import { BLOCKS_NORTH, houseNumber } from './main-roads.ts';
import { type Axis, streetName, stretchStart } from './names.ts';
import type { Cell } from './plan.ts';
import type { Road, Way } from './roads.ts';
import { edgeOfCircle, roundabout } from './roundabout.ts';
import type { StreetPlan } from './street-plan.ts';

/** The small streets of a plan, each as long as it runs without a gap. */
export function streetsOf({ grid, links, through, circle }: StreetPlan): Way[] {
  const { cell, east } = grid;
  /** Where a street that comes from `other` ends: at the corner itself, or at the edge of the roundabout. */
  const endAt = (corner: Corner, other: Corner): LngLat => {
    const here = grid.at(corner).world;
    return circle && isSame(corner, circle) ? edgeOfCircle(here, grid.at(other).world) : here;
  };
  const lines = new Map<string, Way[]>();
  // The links of a line have to come in order from its low end, as `planStreets` lists them: each
  // is compared with the latest way alone.
  for (const { line, from, to } of links) {
    const ways = lines.get(line) ?? [];
    lines.set(line, ways);
    const [start, end] = [endAt(from, to), endAt(to, from)];
    const last = ways.at(-1);
    const number = numberAt(cell, line, to, east);
    if (last && isSame(last.points.at(-1)!, start)) {
      // The length before the push is the index of the new point: a second link makes the joints
      // [0, 1, 2].
      last.joints.push(last.points.length);
      last.points.push(end);
      // The first number stays that of the way's beginning; the last moves along with its end.
      last.houses![1] = number;
    } else {
      const road = streetRoad(cell, line, through);
      ways.push({ road, points: [start, end], joints: [0, 1], houses: [numberAt(cell, line, from, east), number] });
    }
  }
  const ways = [...lines.values()].flat();
  if (!circle) return ways;
  // The neighbours that a link still ties to the circle. With none left there is no roundabout to
  // draw.
  const arms = links.flatMap(({ from, to }) => (isSame(from, circle) ? [to] : isSame(to, circle) ? [from] : []));
  return arms.length ? [...ways, roundabout(cell, grid.at(circle).world, arms.map((arm) => endAt(circle, arm)))] : ways;
}

function streetRoad(cell: Cell, line: string, through: Corner): Road {
  const { column, row, span } = cell;
  const index = Number(line.slice(1));
  const axis: Axis = line[0] === 'y' ? 'eastWest' : 'northSouth';
  // First the band that the street lies in, then how far along it the cell is. Dividing by the
  // span counts cells: column 12 with a span of 4 is 3.
  const place = axis === 'eastWest' ? [row, column / span] : [column / span, row];
  const start = stretchStart(place[1]!, place[0]!);
  const isMain = line === 'd' || index === through[axis === 'eastWest' ? 1 : 0];
  // Drawn from where the stretch starts, not from the cell, so pieces of one street in several
  // cells agree. On a minor street 0.7 means estimated.
  const known = chance(`${axis} limit known`, place[0]!, start, index);
  return {
    kind: isMain ? 'tertiary' : 'minor',
    name: line === 'd' ? streetName('northSouth', column, 0, row) : streetName(axis, place[0]!, index, start),
    limit: isMain ? 30 : 25,
    limitKnown: isMain || known < 0.6 ? 'posted' : known < 0.85 ? 'estimated' : 'unknown',
  };
}

function numberAt({ column, row, span }: Cell, line: string, [x, y]: Corner, east: number): number {
  const [along, other] = line[0] === 'y' ? [column / span, row] : [row, column / span];
  const part = line[0] === 'y' ? x / east : y / BLOCKS_NORTH;
  // Numbers count from where the name begins: at the stretch's start, or for the diagonal at its
  // own cell. In cell 3, corner 2 of 8 is at 3.25.
  return houseNumber(along + part, line === 'd' ? along : stretchStart(along, other));
}

const isSame = (a: readonly [number, number], b: readonly [number, number]) => a[0] === b[0] && a[1] === b[1];
