import type { GeoJSONSource, Map as MapInstance, Marker } from 'maplibre-gl';
import { kt2 } from '../../browser/kt2.ts';
import type { LatLng } from '../../lib/geo.ts';
import { drawDriver } from '../../ui/driver-mark.ts';

/** Where the driver is shown. With a `bearing`, the arrow points there, whichever way the map is turned. */
type ShownDriver = LatLng & { bearing?: number };

/** For whoever looks the driver up on the map. Each change of it keeps the map's worker busy, so it isn't made with every frame. */
const SOURCE = 'user-position';
const SOURCE_EVERY_MS = 250;

let last: ShownDriver | null = null;
let marker: Marker | null = null;
let isOnMap = false;
let sourceAt = 0;

const feature = ({ lat, lng, bearing }: ShownDriver): GeoJSON.Feature => ({
  type: 'Feature',
  properties: bearing === undefined ? {} : { bearing },
  geometry: { type: 'Point', coordinates: [lng, lat] },
});

export function placeDriver(at: ShownDriver): void {
  last = at;
  const { map } = kt2();
  if (!map || !marker) return;
  marker.setLngLat([at.lng, at.lat]);
  if (at.bearing !== undefined) marker.setRotation(at.bearing);
  // Nobody is shown off the coast of Africa while their place is unknown.
  if (!isOnMap) marker.addTo(map);
  isOnMap = true;
  if (Math.abs(Date.now() - sourceAt) < SOURCE_EVERY_MS) return;
  sourceAt = Date.now();
  map.getSource<GeoJSONSource>(SOURCE)?.setData(feature(at));
}

/** A change of base map takes the source away with the old style; the arrow stays. */
export function keepDriverDrawn(map: MapInstance, createMarker: (element: HTMLElement) => Marker): void {
  marker = createMarker(drawDriver());
  const addSource = () => {
    if (map.getSource(SOURCE)) return;
    map.addSource(SOURCE, { type: 'geojson', data: last ? feature(last) : { type: 'FeatureCollection', features: [] } });
  };
  map.on('style.load', addSource);
  if (map.getStyle()) addSource();
  if (last) placeDriver(last);
}
