import type { GeoJSONSource, Marker } from 'maplibre-gl';
import type { LngLat } from '../lib/geo.ts';
import { drawDriver } from '../ui/driver-mark.ts';
import { LARGE_TILES } from '../ui/route-drawing.ts';
import { pageState } from './state.ts';

const SOURCE = 'kt-user-pos';
const GLOW = 'kt-marker-glow';
const GLIDE_MS = 400;
/** Degrees; a larger jump is cut, not animated. */
const JUMP = 0.01;

interface Pose {
  at: LngLat;
  heading: number;
}

/** What is on screen now, which is where the next glide starts. */
let rendered: Pose | null = null;
let frame = 0;

/** Where the driver is on the map: with a weak signal that is more than they surely know. */
export const shownPlace = (): LngLat | null => rendered?.at ?? pageState().userPos;

/** The pose at a fraction (0 to 1) of the way, turning the short way round. */
function poseBetween(from: Pose, to: Pose, fraction: number): Pose {
  const turn = ((to.heading - from.heading + 540) % 360) - 180;
  return {
    at: [from.at[0] + (to.at[0] - from.at[0]) * fraction, from.at[1] + (to.at[1] - from.at[1]) * fraction],
    heading: (from.heading + turn * fraction + 360) % 360,
  };
}

const isJump = (from: LngLat, to: LngLat) => Math.hypot(to[0] - from[0], to[1] - from[1]) > JUMP;

/** Builds the marker once the map has its first style. */
export function addMarker(createMarker: (element: HTMLCanvasElement) => Marker): void {
  const state = pageState();
  const { map } = state;
  if (!map) return;
  const at = state.userPos ?? [0, 0];
  map.addSource(SOURCE, { type: 'geojson', data: point(at), ...LARGE_TILES });
  map.addLayer({
    id: GLOW,
    type: 'circle',
    source: SOURCE,
    paint: { 'circle-radius': 40, 'circle-color': 'rgba(168,85,247,0.15)', 'circle-blur': 1.2 },
  });
  state.markerEl = drawDriver();
  state.marker = createMarker(state.markerEl).setLngLat(at).addTo(map);
  // Nobody is shown off the coast of Africa while their place is unknown.
  if (!state.userPos) show(false);
}

function show(visible: boolean): void {
  const { map, markerEl } = pageState();
  if (markerEl) markerEl.style.visibility = visible ? '' : 'hidden';
  if (map?.getLayer(GLOW)) map.setLayoutProperty(GLOW, 'visibility', visible ? 'visible' : 'none');
}

/** Moves the marker to a position: at once the first time and for large jumps, else gliding. */
export function updateMarker(lng: number, lat: number, heading: number | undefined): void {
  if (!pageState().marker) return;
  const to: Pose = { at: [lng, lat], heading: heading ?? rendered?.heading ?? 0 };
  placeGlow(to.at);
  cancelAnimationFrame(frame);
  if (!rendered || isJump(rendered.at, to.at)) {
    draw(to);
    return;
  }
  const from = rendered;
  const start = performance.now();
  const step = () => {
    const fraction = Math.min(1, (performance.now() - start) / GLIDE_MS);
    draw(poseBetween(from, to, fraction));
    if (fraction < 1) frame = requestAnimationFrame(step);
  };
  frame = requestAnimationFrame(step);
}

/** Once for each position: it is too faint for anybody to see that it doesn't glide. */
function placeGlow(at: LngLat): void {
  // A change of base map takes the glow away with the old style.
  pageState().map?.getSource<GeoJSONSource>(SOURCE)?.setData(point(at));
}

function draw(pose: Pose): void {
  pageState().marker?.setLngLat(pose.at).setRotation(pose.heading);
  if (!rendered) show(true);
  rendered = pose;
}

function point(at: LngLat): GeoJSON.Feature {
  return { type: 'Feature', properties: {}, geometry: { type: 'Point', coordinates: at } };
}
