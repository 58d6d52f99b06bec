import type { Map as MapInstance } from 'maplibre-gl';
import { fetchHeard } from './map-fetch.ts';
import { outside } from '../page/addresses.ts';
import { isNightNow } from '../records/shell-settings.ts';

const CHECK_EVERY_MS = 60_000;

/** The free base map as it reads best now: light by day, dark by night. */
export const freeMapStyle = () => (isNightNow() ? outside.nightMapStyle : outside.mapStyle);

/** Each map with the free style that it showed last. */
const maps = new Map<MapInstance, string>();

/** A vendor's map comes as pictures. */
const isFree = (map: MapInstance) => Object.values(map.getStyle()?.sources ?? {}).some(({ type }) => type === 'vector');

/** Changes the free base map when day and night change, by the clock or by the driver's choice. */
export async function followLight(): Promise<void> {
  const wanted = freeMapStyle();
  const changing = [...maps].flatMap(([map, shown]) => (shown !== wanted && isFree(map) ? [map] : []));
  // In a dead spot a map would lose the streets and the route that it shows, and get nothing for them.
  if (!changing.length || !(await hasAnswer(wanted)) || wanted !== freeMapStyle()) return;
  for (const map of changing) {
    if (maps.get(map) === wanted) continue;
    maps.set(map, wanted);
    // Never a patch of the old style, so that everyone hears that a new one has loaded.
    map.setStyle(wanted, { diff: false });
  }
}

const hasAnswer = (address: string) =>
  fetchHeard(address).then(
    ({ ok }) => ok,
    () => false,
  );

let following: ReturnType<typeof setInterval> | undefined;

export function keepInLight(map: MapInstance): void {
  following ??= setInterval(() => void followLight(), CHECK_EVERY_MS);
  maps.set(map, freeMapStyle());
  map.once('remove', () => maps.delete(map));
}
