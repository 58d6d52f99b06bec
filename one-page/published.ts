import type { Map as MapInstance } from 'maplibre-gl';
import type { GpsFix } from '../lib/gps-fix.ts';
import type { AdaptedRoute, DirectionsResponse } from '../lib/route/directions.ts';
import type { Destination, RouteRecord } from '../lib/route/route-record.ts';
import type { RouteStep } from '../lib/route/route-step.ts';
import type { ManeuverSummary, RouteState } from './navigation/route-state.ts';

type Listener = (payload: unknown) => void;

declare module '../browser/kt2.ts' {
  interface KT2 {
    /** The route bus. */
    on?: (event: string, listener: Listener) => void;
    emit?: (event: string, payload?: unknown) => void;
    _events?: Record<string, Listener[]>;

    routeState?: RouteState;
    routeGet?: () => RouteState;
    routeIsActive?: () => boolean;
    routeGetNextManeuver?: () => ManeuverSummary | null;
    /** Each answers whether it took what it was given. */
    routeSetDestination?: (destination: Partial<Destination>) => boolean;
    routeSetRoute?: (response: DirectionsResponse) => boolean;
    routeStart?: (sessionId?: string, isResumed?: boolean) => boolean;
    routeSwapRoute?: (response: DirectionsResponse, reason?: string) => boolean;
    routeStop?: () => boolean;
    routeClear?: () => void;
    routeUpdateProgress?: (metres: number, secondsLeft?: number) => void;

    navOnGpsUpdate?: (fix: GpsFix) => void;
    /** A whole fix, or its latitude and longitude. */
    navCheckStepProgress?: (fix: GpsFix | number, lng?: number) => void;
    navStartGps?: () => void;
    navStopGps?: () => void;
    routeResetAdvanceLock?: () => void;
    /** Says what to do first, once for each drive, after a greeting. */
    voiceStart?: (greeting?: string) => void;

    hudStartNavigation?: () => void;
    __finalStartDrivePatched?: boolean;
    mapDrawRoute?: (line: AdaptedRoute['geometry'] | null | undefined) => boolean;
  }
}

declare global {
  interface Window {
    KT_V2_MAP?: MapInstance;
    /** A host page may show how far a drive has come; it is told once a second. */
    ktUpdateRouteProgress?: (record: RouteRecord) => void;
    __ktRouteProgressTimer?: ReturnType<typeof setInterval>;
  }
  interface WindowEventMap {
    /** The step whose maneuver comes next. */
    'kt:nav:step': CustomEvent<RouteStep>;
    'kt:screen:opendrive': CustomEvent;
    'kt-screen-change': CustomEvent<{ screen: string }>;
  }
}
