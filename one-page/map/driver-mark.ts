import type { GeoJSONSource, Map as MapInstance } from 'maplibre-gl';
import { kt2 } from '../../browser/kt2.ts';
import type { LatLng } from '../../lib/geo.ts';

/** Whoever moves the driver writes this source. With a `bearing`, the arrow points there, whichever way the map is turned. */
export const DRIVER_SOURCE = 'user-position';
const ARROW = 'kt-driver-arrow';

let last: LatLng & { bearing?: number } | null = null;

const feature = ({ lat, lng, bearing }: LatLng & { bearing?: number }): GeoJSON.Feature => ({
  type: 'Feature',
  properties: bearing === undefined ? {} : { bearing },
  geometry: { type: 'Point', coordinates: [lng, lat] },
});

export function placeDriver(at: LatLng & { bearing?: number }): void {
  last = at;
  kt2().map?.getSource<GeoJSONSource>(DRIVER_SOURCE)?.setData(feature(at));
}

/** A change of base map takes the driver away with the old style. */
export function keepDriverDrawn(map: MapInstance): void {
  const draw = () => {
    const image = arrowImage();
    if (!image || map.getSource(DRIVER_SOURCE)) return;
    if (!map.hasImage(ARROW)) map.addImage(ARROW, image, { pixelRatio: 2 });
    map.addSource(DRIVER_SOURCE, { type: 'geojson', data: last ? feature(last) : { type: 'FeatureCollection', features: [] } });
    map.addLayer({
      id: DRIVER_SOURCE,
      type: 'symbol',
      source: DRIVER_SOURCE,
      layout: {
        'icon-image': ARROW,
        'icon-allow-overlap': true,
        'icon-ignore-placement': true,
        'icon-rotation-alignment': 'map',
        'icon-pitch-alignment': 'map',
        'icon-rotate': ['coalesce', ['get', 'bearing'], 0],
      },
    });
  };
  map.on('style.load', draw);
  if (map.getStyle()) draw();
}

const SIZE = 112;

/** An arrow on a white disc: it reads on every road and every route line. */
function arrowImage(): ImageData | undefined {
  const pen = Object.assign(document.createElement('canvas'), { width: SIZE, height: SIZE }).getContext('2d');
  if (!pen) return undefined;
  pen.translate(SIZE / 2, SIZE / 2);
  pen.beginPath();
  pen.arc(0, 0, 46, 0, 2 * Math.PI);
  pen.shadowColor = 'rgba(0,0,0,0.6)';
  pen.shadowBlur = 10;
  pen.fillStyle = '#fff';
  pen.fill();
  pen.shadowBlur = 0;
  pen.strokeStyle = '#12002b';
  pen.lineWidth = 6;
  pen.stroke();
  pen.beginPath();
  pen.moveTo(0, -34);
  pen.lineTo(26, 26);
  pen.lineTo(0, 13);
  pen.lineTo(-26, 26);
  pen.closePath();
  pen.fillStyle = '#7b18ff';
  pen.fill();
  return pen.getImageData(0, 0, SIZE, SIZE);
}
