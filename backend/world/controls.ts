import type { LatLng, LngLat } from '../../lib/geo.ts';
import { distanceBetween } from '../../lib/geo.ts';
import { remember } from '../bounded-cache.ts';
import { chance } from '../chance.ts';
import type { Control, ControlType } from '../streets.ts';
import { crossingKind } from './crossings.ts';
import { bigEdges, type Edge, isSame, jointKey, roadsAtEnd, streetEdges } from './network.ts';
import { type Cell, cellKey, cellsAround, nearLng, round6, toPlan, toWorld } from './plan.ts';
import { isHighway } from './roads.ts';
import { quarter } from './town.ts';

/** Signs stand this far before the junction, on the road that has to wait. */
const SIGN_M = 9;

export function controlsAround(at: LatLng, metres: number): Control[] {
  const { u, v } = toPlan(at.lat, at.lng);
  const found = new Map<number, Control>();
  for (const cell of cellsAround(u, v, metres + 200)) {
    for (const control of controlsOf(cell)) {
      if (distanceBetween(at.lat, at.lng, control.lat, control.lng) <= metres) found.set(control.number, control);
    }
  }
  return [...found.values()];
}

/** Enough for all who drive in a region: each is small, but streets have to be laid out to find what stands in it. */
const MOST_CELLS = 4000;

const controlsOf: (cell: Cell) => Control[] = remember(MOST_CELLS, cellKey, (cell) => [
  ...mainSignals(cell),
  ...streetEdges(cell).flatMap(signFor),
  ...railwayCrossings(cell),
]);

function control(type: ControlType, [lng, lat]: LngLat): Control {
  return { type, lat: round6(lat), lng: round6(nearLng(lng, 0)), number: jointKey([lng, lat]) };
}

/** Lights where main roads meet, and where ramps reach one. */
function mainSignals(cell: Cell): Control[] {
  const corner = crossingKind(cell) === 'level' ? [control('traffic_signals', toWorld(cell.column, cell.row))] : [];
  const rampFeet = bigEdges(cell).filter(({ road }) => road.ramp?.exit && crossingKind(cell) === 'interchange');
  return [...corner, ...rampFeet.map((edge) => control('traffic_signals', edge.points.at(-1)!))];
}

/** What someone who drives along a small street finds at its end. */
function signFor(edge: Edge): Control[] {
  const { road, points, to } = edge;
  if (road.circle) return [];
  const odds = chance('sign', to % 1e9, Math.floor(to / 1e9), Math.round(edge.endBearing / 90));
  const before = () => pointBefore(edge, SIGN_M);
  if (odds < 0.02) return [control('crossing', pointBefore(edge, edge.metres / 2))];
  // Most small streets end without a sign and need no closer look.
  if (odds > 0.45 && road.kind === 'minor') return [];
  const others = roadsAtEnd(edge).filter((other) => !isSame(other, edge.back));
  if (others.some((other) => other.road.circle)) return [control('yield', before())];
  const meetsMain = others.some((other) => other.road.kind === 'primary' || other.road.kind === 'secondary');
  if (meetsMain) return [road.kind === 'tertiary' ? control('traffic_signals', points.at(-1)!) : control('stop', before())];
  return odds < 0.06 && others.length > 1 ? [control('stop', before())] : [];
}

function pointBefore({ points }: Edge, metres: number): LngLat {
  const [from, to] = [points.at(-2)!, points.at(-1)!];
  const part = Math.min(0.5, metres / distanceBetween(from[1], from[0], to[1], to[0]));
  return [to[0] + (from[0] - to[0]) * part, to[1] + (from[1] - to[1]) * part];
}

/** Streets cross the railway on its level; highways have bridges. */
function railwayCrossings(cell: Cell): Control[] {
  const { railway } = quarter(cell);
  if (!railway) return [];
  // The main road in the south runs along the railway's end, which may lie a hand's breadth off it.
  const line = [beyond(railway[1]!, railway[0]!), ...railway.slice(1)];
  const found: Control[] = [];
  for (const { points, road, back } of [...bigEdges(cell), ...streetEdges(cell)]) {
    // One direction of each road is enough.
    if (isHighway(road) || (back && jointKey(points[0]!) > jointKey(points.at(-1)!))) continue;
    for (let i = 1; i < points.length; i++) {
      for (let j = 1; j < line.length; j++) {
        const at = meeting(points[i - 1]!, points[i]!, line[j - 1]!, line[j]!);
        if (at) found.push(control('railroad_crossing', at));
      }
    }
  }
  return found;
}

function beyond(from: LngLat, to: LngLat): LngLat {
  return [to[0] + (to[0] - from[0]) * 0.05, to[1] + (to[1] - from[1]) * 0.05];
}

function meeting(a: LngLat, b: LngLat, c: LngLat, d: LngLat): LngLat | null {
  const [x, y] = [b[0] - a[0], b[1] - a[1]];
  const [dx, dy] = [d[0] - c[0], d[1] - c[1]];
  const across = x * dy - y * dx;
  if (!across) return null;
  const onRoad = ((c[0] - a[0]) * dy - (c[1] - a[1]) * dx) / across;
  const onLine = ((c[0] - a[0]) * y - (c[1] - a[1]) * x) / across;
  return onRoad >= 0 && onRoad < 1 && onLine >= 0 && onLine < 1 ? [a[0] + x * onRoad, a[1] + y * onRoad] : null;
}
