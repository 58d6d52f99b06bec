import type { Map as MapInstance } from 'maplibre-gl';
import { drawRouteLine, eraseRoute, hasStyle } from '../../ui/route-drawing.ts';
import { onDriveChange } from '../navigation/drive-control.ts';
import { drive } from '../state/drive.ts';

/** Shows the way that is being driven. A new style takes it away with the old one. */
export function keepRouteLine(map: MapInstance): void {
  const show = () => {
    if (!hasStyle(map)) return;
    if (drive.route) drawRouteLine(map, drive.route.geometry);
    else eraseRoute(map);
  };
  map.on('style.load', show);
  onDriveChange(show);
}
