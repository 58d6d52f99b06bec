import type { LatLng } from '../lib/geo.ts';
import type { AdaptedRoute, DirectionsResponse } from '../lib/route/directions.ts';
import type { NavRecord, RouteBridgeRecord } from '../lib/route/followed-route.ts';
import type { RouteStep } from '../lib/route/route-step.ts';
import type { ManeuverHud } from './maneuver-banner.ts';
import type { NavigationAuthority, NavigationSnapshot } from './navigation-authority.ts';

declare module '../browser/kt2.ts' {
  interface KT2 {
    /** The one-page app's camera; the main pages have none. */
    navCam?: { heading?: number; recenter?: () => void; startChase?: () => void; setRouteMode?: () => void };
    /** The route bus; the main map page has none. */
    on?: (event: string, listener: (payload: unknown) => void) => void;
    emit?: (event: string, payload: unknown) => void;
    routeGet?: () => RouteBridgeRecord;
    routeGetNextStep?: () => RouteStep | null;
    routeStop?: () => void;
    /** Takes a new route to the same destination; true once it is being followed. */
    routeSwapRoute?: (response: DirectionsResponse, reason: string) => boolean;
    /** The banner shows where the driver has come to. */
    hasArrived?: boolean;
    routeSetDestination?: (destination: LatLng) => boolean;
    /** Draws a GeoJSON line as the route. */
    mapDrawRoute?: (line: AdaptedRoute['geometry']) => boolean;
  }
}

declare global {
  interface Window {
    KTNav?: NavRecord;
    /** Loads the stored route and starts it from its first step. */
    KTNavLoadRoute?: () => void;
    ktLoadRoute?: () => void;
    /** Ends the route without a word. */
    KTNavEndRoute?: () => void;
    ktEndNav?: () => void;
    /** Ends the route as the driver asks for it, and says so. */
    ktEndRoute?: () => void;
    KTNavigationAuthority?: NavigationAuthority;
    KTNavigationSnapshot?: NavigationSnapshot;
    KT_NAV_STATES?: Record<string, string>;
    KTManeuverHUD?: ManeuverHud;
    KTHoodRenderer?: { setState(state: string): void };
  }
  interface WindowEventMap {
    'kt:navigation-authority:update': CustomEvent<NavigationSnapshot>;
  }
}
