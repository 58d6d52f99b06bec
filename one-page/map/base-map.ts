import type { Map as MapInstance, StyleSpecification } from 'maplibre-gl';
import { outside } from '../../browser/page/addresses.ts';
import { kt2 } from '../../browser/kt2.ts';
import { freeMapStyle } from '../../browser/map/map-light.ts';
import { askJson } from '../../browser/requests.ts';
import { isDarkMap } from '../../ui/route-drawing.ts';

/*
 * Differs from the main map page: the driver steps through the maps, settings and night mode choose among them too, and
 * this module alone changes the map's style, whoever asks.
 */

/** In the order in which the driver steps through them. The first is free; the vendor's need its token. */
const BASE_MAPS = [
  { name: '3D Default', vendorStyle: null, askedAs: ['standard', 'streets-v12'] },
  { name: 'Satellite 3D', vendorStyle: 'satellite-streets-v12', askedAs: ['standard-satellite', 'satellite-streets-v12', 'satellite-v9'] },
  { name: 'Dark', vendorStyle: 'dark-v11', askedAs: ['dark-v11'] },
  { name: 'Navigation Day', vendorStyle: 'navigation-day-v1', askedAs: ['navigation-day-v1'] },
  { name: 'Navigation Night', vendorStyle: 'navigation-night-v1', askedAs: ['navigation-night-v1'] },
] as const;

const VENDOR = 'mapbox://styles/mapbox/';

let token = '';
/** What the driver, or the settings, chose last; without the vendor's token it is the free map all the same. */
let wanted = 0;
let shown = 0;

function styleOf(index: number): string | StyleSpecification {
  const vendorStyle = BASE_MAPS[index]?.vendorStyle;
  if (!vendorStyle) return freeMapStyle();
  const tiles = `${outside.mapboxApi}/styles/v1/mapbox/${vendorStyle}/tiles/512/{z}/{x}/{y}@2x?access_token=${encodeURIComponent(token)}`;
  return {
    version: 8,
    sources: { vendor: { type: 'raster', tiles: [tiles], tileSize: 512, attribution: '© Mapbox © OpenStreetMap' } },
    layers: [{ id: 'vendor', type: 'raster', source: 'vendor', minzoom: 0, maxzoom: 22 }],
  };
}

let setStyle: MapInstance['setStyle'] | undefined;

function show(index: number): void {
  wanted = index;
  const possible = token ? index : 0;
  if (possible === shown) return;
  shown = possible;
  // Never a patch of the old style, so that everyone hears that a new one has loaded.
  setStyle?.(styleOf(shown), { diff: false });
}

/** Dark maps are right at any time; by night the others are dimmed. */
function markLight(map: MapInstance): void {
  const isDark = isDarkMap(map) || /dark|night/i.test(BASE_MAPS[shown]!.name);
  document.body.classList.toggle('kt-light-map', !isDark);
}

/** Modules ask for a vendor's style by its address, which the map library can't open, and some ask again and again. */
export function ownBaseMap(map: MapInstance): void {
  const own = map.setStyle.bind(map);
  setStyle = own;
  let lastAsked = `${VENDOR}standard`;
  map.setStyle = (style, options) => {
    if (typeof style !== 'string' || !style.startsWith(VENDOR)) return own(style, options);
    if (style === lastAsked) return map;
    lastAsked = style;
    const name = style.slice(VENDOR.length);
    show(Math.max(0, BASE_MAPS.findIndex(({ askedAs }) => (askedAs as readonly string[]).includes(name))));
    return map;
  };
  // By night the page dims the map itself, so there is nothing to set.
  Object.assign(map, { setConfigProperty: () => {} });
  map.on('style.load', () => {
    markLight(map);
    // The new style shows everything again.
    kt2().applySettings?.();
  });
  kt2().mapCycleLayer = () => {
    show((shown + 1) % BASE_MAPS.length);
    kt2().hudShowToast?.(`Map layer: ${BASE_MAPS[shown]!.name}`);
  };
}

export async function installBaseMap(): Promise<void> {
  kt2().mapCycleLayer = () => kt2().hudShowToast?.('Map not ready');
  const reply = await askJson<{ hasToken?: boolean; token?: string }>('/api/korvel-tambo/mapbox-token', { cache: 'no-store' }).catch(() => null);
  token = (reply?.hasToken && reply.token) || '';
  if (!token) return;
  kt2().mapboxToken = token;
  document.body.classList.add('kt-has-vendor-maps');
  show(wanted);
}
