/*
 * Turns a route's coordinates into a small SVG line with a dot at each end. The installed function
 * finds the boxes of one kind, matches each to a route by its data-idx, and has the points
 * thinned, flattened and scaled before lit-html renders them there. The boxes must therefore be in
 * the page before it is called.
 */
import { html, render } from 'lit-html';
import { kt2 } from '../../browser/kt2.ts';
import { isPosition, type LngLat, narrowingAt } from '../../lib/geo.ts';
import type { AdaptedRoute } from '../../lib/route/directions.ts';

const WIDTH = 72;
const HEIGHT = 104;
const MARGIN = 10;
/** More say nothing at this size. */
const MOST_POINTS = 160;

type Shown = AdaptedRoute | { route: AdaptedRoute };

/** The line as it lies on the ground, as large as its place allows. */
export function fitted(points: LngLat[]): Array<[x: number, y: number]> {
  // 320 points give a step of 2: 160 even indexes, plus the last point (319), which is kept so
  // that the end dot sits on the real end.
  const every = Math.ceil(points.length / MOST_POINTS);
  const few = points.filter((_, i) => i % every === 0 || i === points.length - 1);
  const narrowing = narrowingAt(few[0]?.[1] ?? 0);
  // Latitude is negated because SVG's y grows downwards and north has to be up.
  const flat = few.map(([lng, lat]) => [lng * narrowing, -lat] as const);
  const [xs, ys] = [flat.map(([x]) => x), flat.map(([, y]) => y)];
  const [left, top] = [Math.min(...xs), Math.min(...ys)];
  const [width, height] = [Math.max(...xs) - left, Math.max(...ys) - top];
  // One scale for both axes keeps the shape true. The tiny divisor stands in for a zero extent: a
  // route of one repeated point lands in the middle, at 36,52, instead of at NaN.
  const scale = Math.min((WIDTH - 2 * MARGIN) / (width || 1e-9), (HEIGHT - 2 * MARGIN) / (height || 1e-9));
  const place = (value: number, from: number, size: number, room: number) => Math.round((value - from) * scale + (room - size * scale) / 2);
  return flat.map(([x, y]) => [place(x, left, width, WIDTH), place(y, top, height, HEIGHT)]);
}

function drawing({ geometry }: AdaptedRoute) {
  const line = fitted(geometry.coordinates.filter(isPosition));
  const [start, end] = [line[0], line.at(-1)];
  if (!start || !end) return '';
  return html`<svg viewBox="0 0 ${WIDTH} ${HEIGHT}" preserveAspectRatio="xMidYMid meet" aria-hidden="true">
    <polyline points=${line.join(' ')} fill="none" stroke="#a855f7" stroke-width="3" stroke-linejoin="round" stroke-linecap="round" />
    <circle cx=${start[0]} cy=${start[1]} r="4" fill="#fff" />
    <circle cx=${end[0]} cy=${end[1]} r="4" fill="#22d3ee" />
  </svg>`;
}

/** Draws each route's shape behind its card. */
export function installRoutePreviews(): void {
  kt2().renderMiniRoutePreviews = (within: ParentNode, routes: Shown[]) => {
    // The first route decides for the whole list, so lists can't be mixed.
    const kind = routes[0] && 'route' in routes[0] ? 'opendrive' : 'search';
    for (const box of within.querySelectorAll<HTMLElement>(`.kt-mini-route-map[data-preview-kind="${kind}"]`)) {
      const shown = routes[Number(box.dataset['idx'])];
      if (shown) render(drawing('route' in shown ? shown.route : shown), box);
    }
  };
}
