import type { AdaptedRoute, DirectionsResponse, RouteAdapter } from '../lib/directions.ts';
import type { LatLng } from '../lib/geo.ts';
import type { GpsFix, LiveGpsRecord } from '../lib/gps-fix.ts';
import type { RerouteController, RerouteState, RouteGeometry } from '../lib/reroute-controller.ts';

declare module '../browser/kt2.ts' {
  interface KT2 {
    // What rerouting asks for and gives, as on the main map page.
    on?: (event: string, listener: (payload: unknown) => void) => void;
    emit?: (event: string, payload: unknown) => void;
    rerouteController?: RerouteController;
    rerouteState?: RerouteState;
    routeGet?: () => { active: boolean; destination: LatLng | null; routeGeometry: RouteGeometry };
    routeSwapRoute?: (response: DirectionsResponse, reason: string) => boolean;
    routeSetDestination?: (destination: LatLng) => boolean;
    mapDrawRoute?: (line: AdaptedRoute['geometry']) => boolean;
    showMapView?: () => void;
    mapView?: () => void;
    setViewMode?: (mode: string) => void;
    hudUpdate?: () => void;
    navCam?: { heading?: number; setRouteMode?: () => void };
    gpsPosition?: GpsFix;
    currentHeading?: number;
    heading?: number;
    lastHeading?: number;
    currentSpeedMps?: number;
    speedMps?: number;
    voiceSpeak?: (line: string) => void;
  }
}

declare global {
  interface Window {
    ktFetchRoute?: RouteAdapter;
  }
  interface WindowEventMap {
    'kt:gps': CustomEvent<GpsFix | LiveGpsRecord>;
    'kt:routeStarted': CustomEvent;
  }
}
