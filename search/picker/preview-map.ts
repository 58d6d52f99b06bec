import type { GeoJSONSource, LineLayerSpecification, Map as MapInstance } from 'maplibre-gl';
import { byId } from '../../browser/dom.ts';
import { createMap, loadMapLibrary } from '../../browser/map/map-library.ts';
import { whilePageLasts } from '../../browser/page/page-life.ts';
import { isPosition, type LatLng, type LngLat } from '../../lib/geo.ts';
import { isDarkMap, ON_LIGHT } from '../../ui/route-drawing.ts';

const SOURCE = 'kt-preview-route';
const OTHERS = 'kt-preview-others';

let map: Promise<MapInstance | null> | undefined;

/** Shows a small map around the driver, once per page. Without the map library the box keeps its text until the next try. */
export function showPreviewMap(origin: LatLng): void {
  map ??= create(origin);
}

async function create(origin: LatLng): Promise<MapInstance | null> {
  const box = byId('kt-route-preview-map');
  if (!box) return null;
  const lasting = whilePageLasts();
  try {
    const library = await loadMapLibrary();
    // The drive may have begun in this window meanwhile.
    if (lasting.aborted) return null;
    box.textContent = '';
    const preview = createMap(library, {
      container: box,
      center: [origin.lng, origin.lat],
      zoom: 10,
      pitch: 45,
      // One finger scrolls the page.
      cooperativeGestures: true,
    });
    lasting.addEventListener('abort', () => preview.remove());
    // Routes don't wait for the tiles below them.
    await new Promise((resolve) => preview.once('style.load', resolve));
    // By night the map is another one, without what was drawn on it.
    preview.on('style.load', () => void drawRoutes(...drawn));
    // A phone that is turned shows another part of it.
    preview.on('resize', () => void drawRoutes(...drawn));
    return preview;
  } catch (error) {
    console.warn('[KT Route Picker] no preview map', error);
    map = undefined;
    return null;
  }
}

let drawn: Parameters<typeof drawRoutes> = [[], []];

/** On a small screen the map is low, and as much room below as elsewhere would leave a tiny route. */
const roomAround = (height: number) => ({ top: 42, right: 42, bottom: Math.min(42, height / 10), left: 42 });

/** The chosen line in full colour over the other ways, with all of it in view. */
export async function drawRoutes(chosen: LngLat[], others: LngLat[][]): Promise<void> {
  drawn = [chosen, others];
  const points = chosen.filter(isPosition);
  const preview = await map;
  if (!preview || points.length < 2) return;
  const line = feature([points]);
  const ways = others.map((way) => way.filter(isPosition)).filter((way) => way.length > 1);
  const rest = feature(ways);
  const source = preview.getSource<GeoJSONSource>(SOURCE);
  if (source) {
    source.setData(line);
    preview.getSource<GeoJSONSource>(OTHERS)?.setData(rest);
  } else {
    preview.addSource(OTHERS, { type: 'geojson', data: rest });
    preview.addSource(SOURCE, { type: 'geojson', data: line });
    const stroke = (id: string, from: string, paint: LineLayerSpecification['paint']) =>
      preview.addLayer({ id, type: 'line', source: from, layout: { 'line-cap': 'round', 'line-join': 'round' }, paint });
    stroke(`${OTHERS}-line`, OTHERS, { 'line-color': '#9d8bb8', 'line-width': 4, 'line-opacity': 0.7 });
    stroke(`${SOURCE}-glow`, SOURCE, { 'line-color': '#b14cff', 'line-width': 10, 'line-opacity': 0.45 });
    stroke(`${SOURCE}-line`, SOURCE, { 'line-color': isDarkMap(preview) ? '#22d3ee' : ON_LIGHT.line, 'line-width': 5, 'line-opacity': 0.95 });
  }
  preview.fitBounds(boundsOf([points, ...ways].flat()), { padding: roomAround(preview.getContainer().clientHeight), duration: 500 });
}

function feature(lines: LngLat[][]): GeoJSON.Feature {
  return { type: 'Feature', properties: {}, geometry: { type: 'MultiLineString', coordinates: lines } };
}

function boundsOf(points: LngLat[]): [LngLat, LngLat] {
  let [west, south] = points[0]!;
  let [east, north] = points[0]!;
  for (const [lng, lat] of points) {
    west = Math.min(west, lng);
    east = Math.max(east, lng);
    south = Math.min(south, lat);
    north = Math.max(north, lat);
  }
  return [
    [west, south],
    [east, north],
  ];
}
