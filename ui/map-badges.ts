import type { Map as MapInstance, Marker } from 'maplibre-gl';

/** A badge needs so much room on the screen to be told from the next. */
const ROOM_PX = 32;
const WORLD_PX = 512;

/**
 * Returns what puts badges on the map, in place of those before. Only those are on it that the driver can see and tell
 * apart, the first ones where it gets crowded: each costs time whenever the map moves.
 */
export function badgeLayer(map: MapInstance, leastZoom = 0): (badges: Marker[]) => void {
  let badges: Marker[] = [];

  const show = () => {
    const zoom = map.getZoom();
    const view = map.getBounds();
    const room = (360 * ROOM_PX) / (WORLD_PX * 2 ** Math.floor(zoom));
    const taken = new Set<string>();
    for (const badge of badges) {
      const at = badge.getLngLat();
      const place = `${Math.floor(at.lng / room)},${Math.floor(at.lat / room)}`;
      const isShown = zoom >= leastZoom && view.contains(at) && !taken.has(place);
      if (isShown) taken.add(place);
      if (isShown === badge.getElement().isConnected) continue;
      if (isShown) badge.addTo(map);
      else badge.remove();
    }
  };
  map.on('move', show);

  return (next) => {
    for (const badge of badges) if (!next.includes(badge)) badge.remove();
    badges = next;
    show();
  };
}
