import type { Map as MapInstance, Marker } from 'maplibre-gl';
import type { LngLat } from '../../lib/geo.ts';
import type { Glide } from './position-glide.ts';

/** The page's map, as `KTMap`. */
export interface MapEngine extends Glide {
  /** A route is being driven: the map turns with it. */
  ktRouteActive: boolean;
  map: MapInstance | null;
  token: string;
  destMarker: Marker | null;
  watchId: number | null;
  /** Where the driver is shown. */
  userPos: LngLat | null;
  followUser: boolean;
  initDone: boolean;
  positionLayerReady: boolean;
  _lastStableBearing: number | null;
}
