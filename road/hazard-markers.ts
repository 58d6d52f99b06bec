/*
 * Puts a badge on the map for each listed hazard that has a position. Once window.ktLoadHazards is
 * called, it tries again every second until the map's style is loaded, then fetches the map
 * library and the hazards side by side and hands the finished markers to badgeLayer.
 */
import { loadMapLibrary } from '../browser/map/map-library.ts';
import { askJson } from '../browser/requests.ts';
import type { LngLat } from '../lib/geo.ts';
import { byName } from '../lib/hazards/kinds.ts';
import { SHOWN } from '../lib/hazards/table.ts';
import type { HazardList, ListedHazard } from './listed-hazard.ts';
import { badgeLayer } from '../ui/map-badges.ts';
import './hazard-markers.css';

const MAP_RETRY_MS = 1000;
const RADIUS_M = 100_000;
const BADGES = byName((key) => SHOWN[key].badges);
const ANY_HAZARD = '⚠️';

/** Draws what other drivers have reported; called once, when the map is there. */
async function loadHazards(): Promise<void> {
  // Read anew on each try, since the map may appear only later.
  const map = window.KTState?.map;
  if (!map?.isStyleLoaded()) {
    setTimeout(() => void loadHazards(), MAP_RETRY_MS);
    return;
  }
  try {
    // If either fails, nothing is drawn and only a warning is logged; there is no further try.
    const [{ Marker }, reply] = await Promise.all([
      loadMapLibrary(),
      askJson<HazardList>(`/api/korvel-tambo/community-hazards${near(window.KTState?.userPos)}`),
    ]);
    if (reply?.ok !== true) return;
    // Entries lacking a coordinate are dropped, which the assertions below rely on. A coordinate
    // of exactly 0 counts as lacking.
    const badges = (reply.results ?? [])
      .filter(({ lat, lng }) => lat && lng)
      .map((hazard) => new Marker({ element: badge(hazard) }).setLngLat([hazard.lng!, hazard.lat!]));
    badgeLayer(map)(badges);
  } catch (error) {
    console.warn('[Hazards]', error);
  }
}

/** However many are reported elsewhere, those that the driver can reach today are drawn. */
const near = (at: LngLat | null | undefined) => (at ? `?lat=${at[1]}&lng=${at[0]}&radius=${RADIUS_M}` : '');

function badge({ type, note }: ListedHazard): HTMLElement {
  const element = document.createElement('div');
  element.className = 'kt-hazard-marker';
  element.textContent = BADGES.get(type ?? '') ?? ANY_HAZARD;
  // Type and note are set as plain text, so markup in a note is shown and not interpreted.
  element.title = `${type || 'Hazard'}${note ? `: ${note}` : ''}`;
  return element;
}

export function installHazardMarkers(): void {
  window.ktLoadHazards = () => void loadHazards();
}
