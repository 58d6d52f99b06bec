import { type Ask, inTime, nobodyKnows } from './ask.ts';
import type { KeptAnswers } from './kept-answers.ts';
import { type Box, boxesOver, boxOf, type Square } from './squares.ts';

/** Streets and places hardly change. */
const LASTS_MS = 30 * 24 * 3_600_000;
/** Whoever drives doesn't wait for longer; the answer is kept for the next question. */
const PATIENCE_MS = 6000;
const MOST_AT_HAND = 400;

/** An element of the map as the map data service answers it. */
export interface Element {
  type: 'node' | 'way' | 'relation';
  id: number;
  lat?: number;
  lon?: number;
  center?: { lat: number; lon: number };
  geometry?: Array<{ lat: number; lon: number } | null>;
  tags?: Partial<Record<string, string>>;
}

interface Wanted {
  /** What is asked for, each with its filters, as in `way["highway"]`. */
  selections: string[];
  /** `geom` for lines, `center` for places. */
  shape: 'geom' | 'center';
}

/** What the map has in some areas, each a box or a circle as the map data service writes them. */
export async function askMap(overpass: string, ask: Ask, { selections, shape, areas }: Wanted & { areas: string[] }): Promise<Element[]> {
  const parts = areas.flatMap((area) => selections.map((selection) => `${selection}(${area});`));
  const { status, json } = await ask(overpass, { form: { data: `[out:json][timeout:25];(${parts.join('')});out tags ${shape} qt;` } });
  const { elements, remark } = json as { elements?: Element[]; remark?: string };
  // With a remark, the service has given up half way.
  if (status !== 200 || !elements || remark) throw nobodyKnows(remark ?? `status ${status}`);
  return elements;
}

interface Layer<T> extends Wanted {
  name: string;
  /** What a square has of the elements of many. */
  read: (elements: Element[], box: Box) => T[];
}

/** One kind of thing on the map, kept by the square: many are asked for at once, and each only once. */
export function mapSquares<T>(overpass: string, ask: Ask, kept: KeptAnswers, { name, selections, shape, read }: Layer<T>) {
  const stored = kept<T[]>(name, LASTS_MS);
  const atHand = new Map<Square, { found: T[]; since: number }>();
  const coming = new Map<Square, Promise<void>>();

  const isNew = (square: Square) => Date.now() - (atHand.get(square)?.since ?? stored.since(square) ?? 0) < LASTS_MS;
  const hold = (square: Square, found: T[], since: number) => {
    atHand.delete(square);
    atHand.set(square, { found, since });
    if (atHand.size > MOST_AT_HAND) atHand.delete(atHand.keys().next().value!);
  };

  async function fetchAll(squares: Square[]): Promise<void> {
    const areas = boxesOver(squares).map(({ south, west, north, east }) => [south, west, north, east].map((degrees) => degrees.toFixed(6)).join());
    const elements = await askMap(overpass, ask, { selections, shape, areas });
    const near = sortedByBox(elements, squares.map(boxOf));
    const answers = squares.map((square, i) => [square, read(near[i]!, boxOf(square))] as [Square, T[]]);
    for (const [square, found] of answers) hold(square, found, Date.now());
    stored.set(answers);
  }

  /** Asks for those that nobody has asked for yet. */
  function fetch(squares: Square[]): void {
    const missing = squares.filter((square) => !coming.has(square) && !isNew(square));
    if (!missing.length) return;
    const fetching = fetchAll(missing).finally(() => missing.forEach((square) => coming.delete(square)));
    // Whoever needs it hears of the failure.
    fetching.catch(() => {});
    for (const square of missing) coming.set(square, fetching);
  }

  function known(square: Square): T[] | null {
    const near = atHand.get(square);
    if (near) return near.found;
    const kept = stored.get(square);
    if (kept) hold(square, kept.answer, kept.since);
    return kept?.answer ?? null;
  }

  return {
    isKept: isNew,
    /** Also while its answer is still on the way. */
    isNew: (square: Square) => coming.has(square) || isNew(square),
    fetch,
    /** What is known by now of these squares. */
    known: (squares: Square[]): T[] => squares.flatMap((square) => known(square) ?? []),
    /** Waits a little until a square is known; fails when nobody can tell. */
    async need(square: Square): Promise<void> {
      if (known(square)) return;
      fetch([square]);
      await inTime(PATIENCE_MS, coming.get(square));
    },
    /** What there is in all of them. While nobody answers, what is known by now has to do; it fails where even the first is unknown. */
    async all(squares: Square[]): Promise<T[]> {
      fetch(squares);
      await inTime(PATIENCE_MS, Promise.all(new Set(squares.map((square) => coming.get(square))))).catch((error: unknown) => {
        if (!known(squares[0]!)) throw error;
      });
      return squares.flatMap((square) => known(square) ?? []);
    },
  };
}

/** Gives for each box the elements that may lie in it: in a city, to read all for each square would keep everybody waiting. */
function sortedByBox(elements: Element[], boxes: Box[]): Element[][] {
  const found = boxes.map((): Element[] => []);
  const rows = new Map<number, number[]>();
  for (const [i, { south }] of boxes.entries()) rows.set(south, [...(rows.get(south) ?? []), i]);
  for (const element of elements) {
    const { south, west, north, east } = extentOf(element);
    for (const row of rows.values()) {
      const first = boxes[row[0]!]!;
      if (first.south > north || first.north < south) continue;
      for (const i of row) if (boxes[i]!.west <= east && boxes[i]!.east >= west) found[i]!.push(element);
    }
  }
  return found;
}

function extentOf({ lat, lon, center, geometry }: Element): Box {
  const box = { south: Infinity, west: Infinity, north: -Infinity, east: -Infinity };
  for (const point of geometry ?? [center ?? { lat: lat ?? Number.NaN, lon: lon ?? Number.NaN }]) {
    if (!point) continue;
    box.south = Math.min(box.south, point.lat);
    box.north = Math.max(box.north, point.lat);
    box.west = Math.min(box.west, point.lon);
    box.east = Math.max(box.east, point.lon);
  }
  return box;
}

export type MapSquares<T> = ReturnType<typeof mapSquares<T>>;
