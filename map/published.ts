import type { Map as MapInstance, Marker } from 'maplibre-gl';
import type { LngLat } from '../lib/geo.ts';
import type { GpsFix, GpsSubscriber, LiveGpsRecord } from '../lib/gps-fix.ts';

/** The state record of the main map page. */
export interface MapPageState {
  map: MapInstance | null;
  view: string;
  /** The last known position. */
  userPos: LngLat | null;
  /** The last compass heading, degrees clockwise from north. */
  heading: number;
  /** Speed of the last accepted fix, whole mph. */
  speedMph: number;
  /** A limit that the driver set by hand, mph. */
  speedLimit: number | null;
  /** The camera follows the driver. */
  followUser: boolean;
  userLockedMap: boolean;
  dynamicSwitchEnabled: boolean;
  cameraStream: MediaStream | null;
  cameraReady: boolean;
  markerEl: HTMLCanvasElement | null;
  marker: Marker | null;
  /** Where the last camera move went. */
  _lastEasePos?: LngLat;
  _lastEaseBearing?: number;
  _lastMarkerBearing?: number;
}

declare module '../browser/kt2.ts' {
  interface KT2 {
    /** Called with every accepted fix, in the order in which they were added. */
    _gpsSubscribers?: GpsSubscriber[];
    /** The last accepted fix, one record under three names. */
    gpsPosition?: GpsFix;
    rawGpsPosition?: GpsFix;
    displayPosition?: GpsFix;
    currentSpeedMph?: number;
    /** Heading for display: the course of the last fix, or the compass at walking pace. */
    activeHeading?: number;
    compassHeading?: number;
  }
}

declare global {
  interface Window {
    KT_BUILD_ID?: string;
    KTState?: MapPageState;
    S?: MapPageState;
  }
  interface WindowEventMap {
    /** Comes about twice per position: the owner's fix, and the live feed's own record. */
    'kt:gps': CustomEvent<GpsFix | LiveGpsRecord>;
  }
}
