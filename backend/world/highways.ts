import { chance } from '../chance.ts';
import { type Crossing, crossingKind, type Heading, isHighwayRow, columnLine, RAMP_FOOT_M, spot } from './crossings.ts';
import { highwayName, mainRoadName, stretchStart, townName } from './names.ts';
import { type Cell, cellAt, cellSpan, columnMetres, HIGHWAY_EVERY, modulo, ROW_METRES, toWorld } from './plan.ts';
import type { Road, Way } from './roads.ts';

type Point = [u: number, v: number];

/** Half the distance between the two carriageways. */
const ASIDE_M = 14;
const SHAPE_EVERY_M = 230;
/** Where ramps leave and join the carriageway, in metres from the crossing, both before and behind it. */
const RAMPS_AT = { level: [], bridge: [], interchange: [330], cloverleaf: [85, 420] };
/** Every so many highways, one is a motorway with an interstate number. */
const MOTORWAY_EVERY = HIGHWAY_EVERY * 4;

const COMPASS = ['North', 'East', 'South', 'West'];

/** Stretches of a highway, in cells, that charge toll or don't. */
const TOLL_STRETCH = 12;

/** The highway that leads on a heading from or through a crossing. */
export function highwayAt(at: Crossing, heading: Heading): Road {
  const span = cellSpan(at.row);
  const [axis, line, along] = heading % 2 ? (['eastWest', at.row, at.column / span] as const) : (['northSouth', at.column, at.row] as const);
  const isMotorway = modulo(axis === 'eastWest' ? line : line / span, MOTORWAY_EVERY) === 0;
  // Odd numbers run north and south, even ones east and west.
  const number = 2 * Math.floor(chance(`${axis} ref`, line) * 48) + (axis === 'eastWest' ? 4 : 3);
  return {
    kind: isMotorway ? 'motorway' : 'trunk',
    name: highwayName(axis, line),
    ref: `${isMotorway ? 'I' : 'US'}-${number}`,
    limit: isMotorway ? 65 : 55,
    limitKnown: 'posted',
    oneWay: true,
    toll: chance(`${axis} toll`, line, Math.floor(along / TOLL_STRETCH)) < 0.2,
  };
}

function signpost(at: Crossing, heading: Heading): string {
  const ahead = spot(at, heading, 9000, 0);
  return `${highwayAt(at, heading).ref} ${COMPASS[heading]}, ${townName(cellAt(...ahead))}`;
}

/** The highways along a cell's south and west side, with the ramps of the crossing at its corner. */
export function highwaysOf(cell: Cell): Way[] {
  const ways = carriagewaysOf(cell);
  const corner = { column: cell.column, row: cell.row };
  const kind = crossingKind(corner);
  if (kind === 'cloverleaf') ways.push(...cloverleaf(corner));
  if (kind === 'interchange') ways.push(...interchange(corner, cell.span));
  return ways;
}

export function carriagewaysOf({ column, row }: Cell): Way[] {
  const along: Heading[] = [...(columnLine(column, row) === 'highway' ? ([0, 2] as const) : []), ...(isHighwayRow(row) ? ([1, 3] as const) : [])];
  return along.map((heading) => carriagewayAt({ column, row }, heading));
}

/** One direction of the highway that leads north or east from a crossing, up to the next line. */
export function carriagewayAt(corner: Crossing, heading: Heading): Way {
  const { column, row } = corner;
  const other = heading % 2 ? { column: column + cellSpan(row), row } : { column, row: row + 1 };
  const [from, to] = heading < 2 ? [corner, other] : [other, corner];
  return carriageway(from, to, heading, highwayAt(corner, heading));
}

function carriageway(from: Crossing, to: Crossing, heading: Heading, road: Road): Way {
  const startKind = crossingKind(from);
  const endKind = crossingKind(to);
  const start = spot(from, heading, 0, startKind === 'level' ? 0 : ASIDE_M);
  const end = spot(to, heading, 0, endKind === 'level' ? 0 : ASIDE_M);
  const first = [start, ...RAMPS_AT[startKind].map((metres) => spot(from, heading, metres, ASIDE_M))];
  const last = [...RAMPS_AT[endKind].map((metres) => spot(to, heading, -metres, ASIDE_M)).toReversed(), end];
  // Between the ramps the line follows the bends of the ground.
  const open = [first.at(-1)!, last[0]!] as const;
  const metres = Math.hypot((open[1][0] - open[0][0]) * columnMetres(from.row), (open[1][1] - open[0][1]) * ROW_METRES);
  const pieces = Math.max(2, Math.round(metres / SHAPE_EVERY_M));
  const shape = Array.from({ length: pieces - 1 }, (_, i) => between(open[0], open[1], (i + 1) / pieces));
  return {
    road,
    points: [...first, ...shape, ...last].map((point) => toWorld(...point)),
    joints: [...first.keys(), ...last.map((_, i) => first.length + shape.length + i)],
  };
}

/** Ramps for every turn from one highway to another: wide curves to the right, loops to the left. */
function cloverleaf(at: Crossing): Way[] {
  return ([0, 1, 2, 3] as const).flatMap((heading) => {
    const right = ((heading + 1) % 4) as Heading;
    const left = ((heading + 3) % 4) as Heading;
    const road = highwayAt(at, heading);
    const exit = exitNumber(at, heading);
    const outer = curve(
      spot(at, heading, -420, ASIDE_M),
      spot(at, heading, -130, 130),
      spot(at, right, 420, ASIDE_M),
    );
    const radius = 85 - ASIDE_M;
    const loop = Array.from({ length: 22 }, (_, i) => {
      const turned = (i / 21) * 1.5 * Math.PI;
      return spot(at, heading, 85 + radius * Math.sin(turned), 85 - radius * Math.cos(turned));
    });
    loop[21] = spot(at, left, -85, ASIDE_M);
    return [
      ramp(outer, road, signpost(at, right), `${exit}A`),
      ramp(loop, road, signpost(at, left), `${exit}B`),
    ];
  });
}

/** Ramps between a highway and the main road that crosses it. */
function interchange(at: Crossing, span: number): Way[] {
  const alongRow = isHighwayRow(at.row);
  const headings: Heading[] = alongRow ? [1, 3] : [0, 2];
  const line = alongRow ? at.column / span : at.row;
  const along = alongRow ? at.row : at.column / span;
  const axis = alongRow ? 'northSouth' : 'eastWest';
  const crossRoad = mainRoadName(axis, line, stretchStart(along, line), isScenic(axis, line, stretchStart(along, line)));
  return headings.flatMap((heading) => {
    const road = highwayAt(at, heading);
    const foot = spot(at, heading, 0, RAMP_FOOT_M);
    const off = curve(spot(at, heading, -330, ASIDE_M), spot(at, heading, -120, RAMP_FOOT_M), foot);
    const on = curve(foot, spot(at, heading, 120, RAMP_FOOT_M), spot(at, heading, 330, ASIDE_M));
    return [
      ramp(off, road, `${crossRoad}, ${townName(cellAt(...foot))}`, exitNumber(at, heading)),
      ramp(on, road, signpost(at, heading)),
    ];
  });
}

/** Main roads lined with trees, which are called parkways. */
export function isScenic(axis: string, line: number, start: number): boolean {
  return chance(`${axis} scenic`, line, start) < 0.25;
}

function ramp(points: Point[], highway: Road, toward: string, exit?: string): Way {
  return {
    road: { ...highway, name: '', ref: undefined, limit: 35, limitKnown: 'estimated', ramp: { toward, exit } },
    points: points.map((point) => toWorld(...point)),
    joints: [0, points.length - 1],
  };
}

/** Exits count the miles along the highway. */
function exitNumber(at: Crossing, heading: Heading): string {
  const miles = heading % 2 ? (at.column / cellSpan(at.row)) * 0.86 : at.row * 0.86;
  return String(1 + modulo(Math.round(miles), 180));
}

/** A bend from a to b that leaves and arrives in the direction of the bend's corner. */
function curve(a: Point, corner: Point, b: Point): Point[] {
  const steps = 8;
  return Array.from({ length: steps + 1 }, (_, i) => {
    if (i === 0) return a;
    if (i === steps) return b;
    return between(between(a, corner, i / steps), between(corner, b, i / steps), i / steps);
  });
}

export function between(a: Point, b: Point, part: number): Point {
  return [a[0] + (b[0] - a[0]) * part, a[1] + (b[1] - a[1]) * part];
}
