import type { LatLng, LngLat } from '../../lib/geo.ts';
import { remember } from '../bounded-cache.ts';
import { columnLine, type Crossing, type Heading, isHighwayRow } from './crossings.ts';
import { carriagewayAt, highwayAt } from './highways.ts';
import { eastWest, mainRoadAt, northSouth } from './main-roads.ts';
import { bearing, distance, type Edge, passingEdges, project, type RoadPoint } from './network.ts';
import { cellAt, cellSpan, COLUMNS, HIGHWAY_EVERY, LAST_ROW, modulo, toPlan, toWorld } from './plan.ts';
import type { Road } from './roads.ts';

/**
 * The plan as someone sees it who drives far: highways alone, or main roads alone, each as one straight stretch from
 * one crossing to the next. Nothing has to be laid out for it.
 */
export type Lines = 'highway' | 'main';

/** Cells between two crossings. */
const CELLS_APART: Record<Lines, number> = { highway: HIGHWAY_EVERY, main: 1 };

/** A stretch knows its ends by their place on the plan. */
const crossingKey = ({ column, row }: Crossing) => row * COLUMNS + column;
const crossingOf = (key: number): Crossing => ({ column: modulo(key, COLUMNS), row: Math.floor(key / COLUMNS) });

/** Columns from one cell to the next. Where cells get wider, the narrower side counts. */
const columnsApart = (row: number) => Math.min(cellSpan(row), cellSpan(row - 1));

/** The next crossing on a heading. */
function ahead({ column, row }: Crossing, heading: Heading, lines: Lines): Crossing {
  const cells = heading < 2 ? CELLS_APART[lines] : -CELLS_APART[lines];
  return heading % 2 ? { column: modulo(column + cells * columnsApart(row), COLUMNS), row } : { column, row: row + cells };
}

/** Whether a road leads north or east from a crossing. Where cells get wider, every second one to the north ends. */
function leads({ column, row }: Crossing, heading: Heading, lines: Lines): boolean {
  if (heading % 2) return isHighwayRow(row) === (lines === 'highway') && column % (CELLS_APART[lines] * columnsApart(row)) === 0;
  const end = row + CELLS_APART[lines];
  return row >= -LAST_ROW && end <= LAST_ROW && columnLine(column, row) === lines && columnLine(column, end - 1) === lines;
}

function roadAt(corner: Crossing, heading: Heading, lines: Lines): Road {
  const { column, row } = corner;
  if (lines === 'highway') return highwayAt(corner, heading);
  return heading % 2 ? mainRoadAt('eastWest', row, column / columnsApart(row)).road : mainRoadAt('northSouth', column / cellSpan(row), row).road;
}

function stretch(from: Crossing, a: LngLat, heading: Heading, lines: Lines): Edge | null {
  const to = ahead(from, heading, lines);
  const corner = heading < 2 ? from : to;
  if (!leads(corner, heading, lines)) return null;
  const b = toWorld(to.column, to.row);
  const direction = bearing(a, b);
  return {
    from: crossingKey(from),
    to: crossingKey(to),
    points: [a, b],
    metres: distance(a, b),
    startBearing: direction,
    endBearing: direction,
    road: roadAt(corner, heading, lines),
    cell: cellAt(corner.column, corner.row),
  };
}

const MOST_KNOWN = 30_000;
const HEADINGS: Heading[] = [0, 1, 2, 3];
const allFrom = (lines: Lines) =>
  remember(MOST_KNOWN, crossingKey, (at: Crossing): Edge[] => {
    const place = toWorld(at.column, at.row);
    return HEADINGS.map((heading) => stretch(at, place, heading, lines)).filter((one) => !!one);
  });
const stretchesFrom = { highway: allFrom('highway'), main: allFrom('main') };

export const stretchesAfter = ({ to }: Edge, lines: Lines): Edge[] => stretchesFrom[lines](crossingOf(to));

/** The stretch that passes nearest to a position. */
export function nearestStretch(at: LatLng, lines: Lines): RoadPoint | null {
  const { u, v } = toPlan(at.lat, at.lng);
  const wide = CELLS_APART[lines] * cellSpan(Math.floor(v));
  const column = Math.floor(u / wide) * wide;
  const row = Math.floor(v / CELLS_APART[lines]) * CELLS_APART[lines];
  return [{ column, row }, { column: modulo(column + wide, COLUMNS), row: row + CELLS_APART[lines] }]
    .flatMap((corner) => stretchesFrom[lines](corner))
    .map((edge) => ({ ...edge, back: stretchesAfter(edge, lines).find(({ to }) => to === edge.from) }))
    .map((edge) => project(edge, at, Number.POSITIVE_INFINITY)!)
    .reduce<RoadPoint | null>((nearest, one) => (nearest && nearest.away <= one.away ? nearest : one), null);
}

export function headingOf({ from, to }: Edge): Heading {
  const [start, end] = [crossingOf(from), crossingOf(to)];
  if (start.row !== end.row) return start.row < end.row ? 0 : 2;
  return modulo(end.column - start.column, COLUMNS) < COLUMNS / 2 ? 1 : 3;
}

/** The roads that a stretch stands for, each as one edge from line to line. */
export function roadsUnder(stretch: Edge, lines: Lines): Edge[] {
  const heading = headingOf(stretch);
  const isBack = heading > 1;
  const { column, row } = crossingOf(isBack ? stretch.to : stretch.from);
  const apart = columnsApart(row);
  const roads = Array.from({ length: CELLS_APART[lines] }, (_, i): Edge => {
    const at = heading % 2 ? { column: column + i * apart, row } : { column, row: row + i };
    const cell = cellAt(at.column, at.row);
    if (lines === 'highway') return passingEdges(cell, [carriagewayAt(at, heading)])[0]!;
    const way = heading % 2 ? eastWest(column, row, apart) : northSouth(column, row, cell.span);
    return passingEdges(cell, [way])[isBack ? 1 : 0]!;
  });
  return isBack ? roads.toReversed() : roads;
}
