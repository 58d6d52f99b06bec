import type { LatLng } from '../lib/geo.ts';
import type { AdaptedRoute, DirectionsResponse } from '../lib/route/directions.ts';
import type { NavRecord, RouteBridgeRecord } from '../lib/route/followed-route.ts';
import type { GuidanceEngine, GuidanceTick } from '../lib/route/guidance-packet.ts';
import type { RerouteController, RerouteState } from '../lib/route/reroute-controller.ts';
import type { RouteStep } from '../lib/route/route-step.ts';
import type { ManeuverHud } from './maneuver-banner.ts';
import type { NavigationAuthority, NavigationSnapshot } from './navigation-authority.ts';

declare module '../browser/kt2.ts' {
  interface KT2 {
    /** The route bus; the main map page has none. */
    on?: (event: string, listener: (payload: unknown) => void) => void;
    emit?: (event: string, payload: unknown) => void;
    rerouteController?: RerouteController;
    rerouteState?: RerouteState;
    routeGet?: () => RouteBridgeRecord;
    routeGetCurrentStep?: () => RouteStep | null;
    routeGetNextStep?: () => RouteStep | null;
    routeAdvanceStep?: () => boolean;
    routeStop?: () => void;
    /** Takes a new route to the same destination; true once it is being followed. */
    routeSwapRoute?: (response: DirectionsResponse, reason: string) => boolean;
    ktRouteActive?: boolean;
    /** From the last fix to the current maneuver; written by the shell's guidance only. */
    _distanceToManeuverM?: number;
    currentDestination?: string | null;
    routeSetDestination?: (destination: LatLng) => boolean;
    /** A loop is being driven, and these places of it are still ahead; on pages with such loops. */
    odIsRunning?: () => boolean;
    odPlacesLeft?: () => LatLng[] | undefined;
    mapClearRoute?: () => void;
    /** Draws a GeoJSON line as the route. */
    mapDrawRoute?: (line: AdaptedRoute['geometry']) => boolean;
    /** A host page may offer these; none of the app's own does. */
    showMapView?: () => void;
    mapView?: () => void;
    setViewMode?: (mode: string) => void;
    currentHeading?: number;
    heading?: number;
    lastHeading?: number;
    currentSpeedMps?: number;
    speedMps?: number;
    /** Cancels what is being said and speaks the line. */
    voiceSpeak?: (line: string) => void;
    voiceStop?: () => void;
    _lastSpokenText?: string;
    navStopRoute?: () => Promise<void>;
    cleanSpokenDistanceV85A?: (line?: string) => string;
    formatFeetForSpeechV85A?: (feet: number) => string | null;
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
    KTGuidanceEngine?: GuidanceEngine;
    KTManeuverHUD?: ManeuverHud;
    KTAudioGuidance?: { speak(line: string): void; canSpeak(key: string, cooldownMs: number): boolean };
    KTHoodRenderer?: { setState(state: string): void };
    __KT_SPOKEN_DISTANCE_ROUNDING_V85A__?: boolean;
  }
  interface WindowEventMap {
    'kt:routeStarted': CustomEvent;
    'kt:navigation-authority:update': CustomEvent<NavigationSnapshot>;
    'kt:guidance:tick': CustomEvent<GuidanceTick>;
  }
}
