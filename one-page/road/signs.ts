/*
 * Keeps the road signs that loads have brought and shows those that suit the zoom and the driving
 * state. A load goes through the feed, which updates the shared store, drops old entries and then
 * forces a redraw. Zoom changes and GPS fixes only recheck visibility, and do nothing until a
 * first feed has created the badge layer.
 */
import './signs.css';
import { render } from 'lit-html';
import type { Marker } from 'maplibre-gl';
import { kt2 } from '../../browser/kt2.ts';
import { loadMapLibrary } from '../../browser/map/map-library.ts';
import { shellMap } from '../../browser/map/shell-map.ts';
import { controlKey, type TrafficControl } from '../../lib/traffic-control.ts';
import { badgeLayer } from '../../ui/map-badges.ts';
import { signFor } from './sign-art.ts';
import { shouldShow } from './sign-rules.ts';

/** Gone when no load has brought it for so long. */
const KEPT_MS = 600_000;
const DRIVING_MPH = 2;

/**
 * The time is renewed whenever a load brings the sign again, so it tells when the sign was last
 * seen.
 */
export interface DrawnSign {
  ctrl: TrafficControl;
  el: HTMLElement;
  marker: Marker;
  addedAt: number;
}

declare module '../../browser/kt2.ts' {
  interface KT2 {
    trafficRenderV2Store?: Map<string, DrawnSign>;
    trafficRenderV2Feed?: (controls: TrafficControl[]) => void;
    trafficRenderV2Reload?: () => Promise<void>;
  }
}

const STORE = new Map<string, DrawnSign>();
let show: ReturnType<typeof badgeLayer> | undefined;
let shownFor = '';

const theMap = () => shellMap(['KT_V2_MAP', 'KT2.map', 'map']);
/**
 * An active route counts as driving even at a standstill, so waiting at a red light doesn't switch
 * the rules.
 */
const isDriving = () => (kt2().gpsPosition?.speed ?? 0) > DRIVING_MPH || kt2().routeState?.active === true;

/** Which signs show changes with the zoom and with setting off, not with every fix. */
function applyVisibility(isForced = false): void {
  const map = theMap();
  if (!map || !show) return;
  const zoom = map.getZoom();
  const driving = isDriving();
  // Tenths of a zoom level are fine enough, since the sign rules use no finer limits: 15.27 while
  // standing gives "152/false", and 15.31 gives "153/false".
  const situation = `${Math.floor(zoom * 10)}/${driving}`;
  if (situation === shownFor && !isForced) return;
  shownFor = situation;
  const signs = [...STORE.values()].filter(({ ctrl }) => shouldShow(ctrl.type, zoom, driving));
  show(signs.map(({ marker }) => marker));
}

/** Draws what it is given, each sign once. */
async function feed(controls: TrafficControl[]): Promise<void> {
  const map = theMap();
  if (!map) return;
  const { Marker } = await loadMapLibrary();
  // Checked after the wait for the library, so feeds that overlap still create one layer and one
  // zoom listener.
  if (!show) {
    show = badgeLayer(map);
    map.on('zoomend', () => applyVisibility());
  }
  const now = Date.now();
  for (const ctrl of controls) {
    const key = controlKey(ctrl);
    const known = STORE.get(key);
    if (known) Object.assign(known, { ctrl, addedAt: now });
    else {
      const sign = signFor(ctrl.type);
      const el = Object.assign(document.createElement('div'), { className: 'kt-traffic-control-v2-marker', title: sign.label });
      render(sign.art, el);
      STORE.set(key, { ctrl, el, marker: new Marker({ element: el }).setLngLat([ctrl.lng, ctrl.lat]), addedAt: now });
    }
  }
  for (const [key, { addedAt }] of STORE) if (now - addedAt > KEPT_MS) STORE.delete(key);
  // Forced, because new signs must appear although zoom and driving state are the same as before.
  applyVisibility(true);
}

/** The one drawer of road signs on this page. */
export function installSigns(): void {
  const shared = kt2();
  shared.trafficRenderV2Store = STORE;
  shared.trafficRenderV2Feed = (controls) => void feed(controls);
  shared.trafficRenderV2Reload = async () => shared.loadTrafficControlsForViewport?.(true);
  // The wrapper drops whatever a subscriber is passed, which would otherwise count as the force
  // flag and redraw on each fix.
  (shared._gpsSubscribers ??= []).push(() => applyVisibility());
  console.log('[TrafficRenderV2] real renderer loaded');
}
