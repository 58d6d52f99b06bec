/*
 * Switches the way of travel between car, bike and walk. `setTransportMode` stores the mode on the
 * shared object, starts a new route for a drive under way without waiting for it, then marks the
 * buttons, adjusts the map layers and tells the driver. Since the route arrives later,
 * `recalculate` checks again after each wait that the drive still has the same destination.
 */
import type { Map as MapInstance } from 'maplibre-gl';
import { byId } from '../../browser/dom.ts';
import { kt2 } from '../../browser/kt2.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { shellMap } from '../../browser/map/shell-map.ts';
import { driverPlace } from '../../browser/weak-signal.ts';
import { own } from '../../lib/own.ts';
import { notify, type TransportMode } from './app.ts';
import { isPathHidden } from './path-layers.ts';

interface Words {
  icon: string;
  name: string;
  activity: string;
  /** The route service plans for cars alone, so nobody else is promised a route of their own. */
  route?: string;
}

const WORDS: Record<TransportMode, Words> = {
  car: { icon: '🚗', name: 'Car', activity: 'Driving', route: '🚗 Car route' },
  bike: { icon: '🚲', name: 'Bike', activity: 'Cycling' },
  walk: { icon: '🚶', name: 'Walk', activity: 'Walking' },
};
const REDRAW_MS = 100;

/**
 * Undefined for a mode outside the table; the callers then do without icon and name.
 */
const wordsFor = (mode: string): Words | undefined => own(WORDS, mode);

/** The route service knows no travel mode, but where the driver stands may have changed. */
async function recalculate(words: Words | undefined): Promise<void> {
  const { routeGet, routeFetchDirections } = kt2();
  const fix = driverPlace();
  // The way to the end of a loop is no loop.
  if (kt2().odIsRunning?.()) return;
  const route = routeGet?.();
  if (!route?.active || !route.destination || !fix?.lat || !fix.lng || !routeFetchDirections) return;
  // Copies the numbers before the wait, so that the later comparison holds even if the route
  // object is changed meanwhile.
  const to = { lat: route.destination.lat, lng: route.destination.lng };
  notify(`${words ? `${words.icon} ` : ''}Recalculating...`);
  try {
    const fetched = await routeFetchDirections(fix.lat, fix.lng, to.lat, to.lng);
    // The driver may have ended the drive meanwhile, or set out for another place.
    const isStillBound = () => {
      const now = kt2().routeGet?.();
      return now?.active && now.destination?.lat === to.lat && now.destination.lng === to.lng;
    };
    // Comes before the check for an empty answer, so a drive that has ended gets no notice of
    // failure for it.
    if (!isStillBound()) return;
    const first = fetched?.routes?.[0];
    if (!first) throw new Error('no route');
    kt2().mapClearRoute?.();
    kt2().routeSwapRoute?.(fetched, 'transport_switch');
    notify(words?.route ?? 'Route updated');
    setTimeout(() => {
      // The drive can also end during the short delay before drawing, and its line must not
      // reappear then.
      if (!isStillBound()) return;
      kt2().mapDrawRoute?.(first.geometry);
      kt2().hudUpdate?.();
    }, REDRAW_MS);
  } catch (error) {
    console.warn('[Transport] no route', error);
    notify('Could not recalculate route');
  }
}

function markButtons(mode: string): void {
  for (const name of Object.keys(WORDS)) {
    const button = byId(`tb-${name}`);
    if (!button) continue;
    button.style.background = name === mode ? 'rgba(168,85,247,0.18)' : 'transparent';
    button.style.borderColor = name === mode ? '#a855f7' : 'transparent';
  }
}

function showPathsFor(mode: string, map: MapInstance): void {
  for (const layer of map.getStyle().layers) {
    const isHidden = isPathHidden(mode, layer.id, 'source-layer' in layer ? layer['source-layer'] : '');
    // Null ends the whole pass, so the layers after this one are left as they are.
    if (isHidden === null) return;
    try {
      map.setLayoutProperty(layer.id, 'visibility', isHidden ? 'none' : 'visible');
    } catch {
      // Some layers have none.
    }
  }
}

function setTransportMode(mode: string): void {
  const words = wordsFor(mode);
  kt2().transportMode = mode;
  // Runs up to its first wait at once, so 'Recalculating...' is announced before the mode's own
  // notice below.
  void recalculate(words);
  markButtons(mode);
  const map = shellMap(['KT_V2_MAP', 'KT2.map']);
  if (!map) {
    if (words) notify(`${words.icon} ${words.name}`);
    return;
  }
  // Layers can be changed only once the style is there; until then the work waits for the map's
  // next `idle`.
  if (map.isStyleLoaded()) showPathsFor(mode, map);
  else map.once('idle', () => showPathsFor(mode, map));
  notify(words ? `${words.icon} ${words.activity}` : mode);
  console.log('[Transport] Mode:', mode);
}

export function installTransportMode(): void {
  kt2().setTransportMode = setTransportMode;
  // Keeps a mode that was set before installation and falls back to the car otherwise.
  const mode = (kt2().transportMode ??= 'car');
  whenReady(() => markButtons(mode));
}
