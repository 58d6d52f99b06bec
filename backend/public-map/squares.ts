import { distanceBetween, type LatLng, type LngLat, METRES_PER_DEGREE, narrowingAt } from '../../lib/geo.ts';

/** About a square kilometre of the earth, named by its row, counted north from the equator, and its column, counted east from the antimeridian. */
export type Square = `${number}/${number}`;

export interface Box {
  south: number;
  west: number;
  north: number;
  east: number;
}

const ROW_DEGREES = 0.01;
export const SQUARE_M = ROW_DEGREES * METRES_PER_DEGREE;

/** They are as wide from one whole degree to the next, so that squares lie above each other. */
const columnsIn = (row: number) => Math.floor((360 / ROW_DEGREES) * Math.max(0.02, narrowingAt(Math.floor(row * ROW_DEGREES))));

const rowOf = (lat: number) => Math.floor(lat / ROW_DEGREES + 1e-9);
const columnOf = (lng: number, row: number) => Math.floor(((lng + 180) / 360) * columnsIn(row) + 1e-9);
/** Past the antimeridian they begin anew. */
const named = (row: number, column: number): Square => `${row}/${(column + columnsIn(row)) % columnsIn(row)}`;
const partsOf = (square: Square) => square.split('/').map(Number) as [row: number, column: number];

export const squareAt = ({ lat, lng }: LatLng): Square => named(rowOf(lat), columnOf(lng, rowOf(lat)));

export function boxOf(square: Square): Box {
  const [row, column] = partsOf(square);
  const wide = 360 / columnsIn(row);
  return { south: row * ROW_DEGREES, north: (row + 1) * ROW_DEGREES, west: column * wide - 180, east: (column + 1) * wide - 180 };
}

/** Those that lie in the box around a position, the nearest first. */
export function squaresAround(at: LatLng, metres: number): Square[] {
  const reach = metres / METRES_PER_DEGREE;
  const wide = reach / Math.max(0.02, narrowingAt(at.lat));
  const found: Square[] = [];
  for (let row = rowOf(at.lat - reach); row <= rowOf(at.lat + reach); row++) {
    for (let column = columnOf(at.lng - wide, row); column <= columnOf(at.lng + wide, row); column++) found.push(named(row, column));
  }
  const away = (square: Square) => {
    const { south, west, north, east } = boxOf(square);
    return distanceBetween(at.lat, at.lng, (south + north) / 2, (west + east) / 2);
  };
  return found.map((square) => ({ square, metres: away(square) })).sort((a, b) => a.metres - b.metres).map(({ square }) => square);
}

/** Whoever drives beside a border needs both sides. */
const BESIDE_M = 60;
const STEP_M = 150;

function innerPart({ south, west, north, east }: Box): Box {
  const reach = BESIDE_M / METRES_PER_DEGREE;
  const wide = reach / Math.max(0.02, Math.min(narrowingAt(south), narrowingAt(north)));
  return { south: south + reach, north: north - reach, west: west + wide, east: east - wide };
}

/** Those that a line crosses, in its order. */
export function squaresAlong(line: LngLat[]): Square[] {
  const found = new Set<Square>();
  /** Where one is beside no other square than the one before. */
  let inner: Box | undefined;
  for (const [i, [lng, lat]] of line.entries()) {
    const [fromLng, fromLat] = line[i - 1] ?? [lng, lat];
    const steps = Math.max(1, Math.ceil(distanceBetween(fromLat, fromLng, lat, lng) / STEP_M));
    for (let step = 1; step <= steps; step++) {
      const part = step / steps;
      const at = { lat: fromLat + (lat - fromLat) * part, lng: fromLng + (lng - fromLng) * part };
      // Of a long way, that is nearly everywhere.
      if (inner && at.lat > inner.south && at.lat < inner.north && at.lng > inner.west && at.lng < inner.east) continue;
      const around = squaresAround(at, BESIDE_M);
      for (const square of around) found.add(square);
      inner = around.length === 1 ? innerPart(boxOf(around[0]!)) : undefined;
    }
  }
  return [...found];
}

/** Few boxes that cover the squares, and nothing else. */
export function boxesOver(squares: Square[]): Box[] {
  const rows = new Map<number, number[]>();
  for (const [row, column] of squares.map(partsOf)) rows.set(row, [...(rows.get(row) ?? []), column]);
  const boxes: Array<Box & { last: number; columns: string }> = [];
  for (const [row, columns] of [...rows].sort(([a], [b]) => a - b)) {
    columns.sort((a, b) => a - b);
    let first = columns[0]!;
    for (const [i, column] of columns.entries()) {
      if (columns[i + 1] === column + 1) continue;
      const { south, north, east } = boxOf(`${row}/${column}`);
      const { west } = boxOf(`${row}/${first}`);
      const key = `${west} ${east}`;
      // A run above one that is as wide makes it higher.
      const below = boxes.find((box) => box.last === row - 1 && box.columns === key);
      if (below) Object.assign(below, { north, last: row });
      else boxes.push({ south, west, north, east, last: row, columns: key });
      first = columns[i + 1]!;
    }
  }
  return boxes.map(({ south, west, north, east }) => ({ south, west, north, east }));
}
