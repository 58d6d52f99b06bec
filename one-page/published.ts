import type { Map as MapInstance } from 'maplibre-gl';
import type { AdaptedRoute, DirectionsResponse, RouteAdapter } from '../lib/directions.ts';
import type { GpsFix, GpsSubscriber, LiveGpsRecord } from '../lib/gps-fix.ts';
import type { RerouteController, RerouteState } from '../lib/reroute-controller.ts';
import type { RouteStep } from '../lib/route-step.ts';
import type { ApiClient } from './shell/api-client.ts';
import type { PersistenceBridge } from './shell/persistence.ts';
import type { DriverStore } from './shell/store.ts';
import type { Destination, ManeuverSummary, RouteState } from './navigation/route-state.ts';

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
    routeGetDestination?: () => Destination | null;
    routeGetCurrentStep?: () => RouteStep | null;
    routeGetNextManeuver?: () => ManeuverSummary | null;
    /** Each answers whether it took what it was given. */
    routeSetDestination?: (destination: Partial<Destination>) => boolean;
    routeSetRoute?: (response: DirectionsResponse) => boolean;
    routeStart?: (sessionId?: string) => boolean;
    routeSwapRoute?: (response: DirectionsResponse, reason?: string) => boolean;
    routeAdvanceStep?: () => boolean;
    routeStop?: () => boolean;
    routeClear?: () => void;
    routeUpdateProgress?: (metres: number, secondsLeft?: number) => void;
    routeFetchDirections?: (fromLat: number, fromLng: number, toLat: number, toLng: number) => Promise<DirectionsResponse>;

    rerouteController?: RerouteController;
    rerouteState?: RerouteState;

    map?: MapInstance;
    mapboxToken?: string;
    /** The HUD. */
    hudUpdate?: () => void;
    hudStartNavigation?: () => void;
    hudShowToast?: (text: string) => void;
    mapRecenter?: () => void;

    searchStartDrive?: () => Promise<boolean>;
    __finalStartDrivePatched?: boolean;

    mapDrawRoute?: (line: AdaptedRoute['geometry'] | null | undefined) => boolean;
    mapClearRoute?: () => void;
    mapCycleLayer?: () => void;

    api?: ApiClient;
    store?: DriverStore;
    v2persist?: PersistenceBridge;
    profile?: { loaded?: boolean; load?: () => unknown };
    settings?: { data?: Record<string, unknown>; syncToDOM?: () => void; getDrivePrefs?: () => Record<string, unknown> };

    screenShow?: (name: string, isBack?: boolean) => void;
    goBack?: () => void;

    /** How the driver travels, under the two names in use. */
    transportMode?: string;
    setTransportMode?: (mode: string) => void;
    travelMode?: string;

    /** Called with every accepted fix, in the order in which they were added. */
    _gpsSubscribers?: GpsSubscriber[];
    /** The last accepted fix, one record under three names. */
    gpsPosition?: GpsFix;
    rawGpsPosition?: GpsFix;
    displayPosition?: GpsFix;
    currentSpeedMph?: number;
    activeHeading?: number;
    compassHeading?: number;
    currentHeading?: number;
    heading?: number;
    lastHeading?: number;
    currentSpeedMps?: number;
    speedMps?: number;
    showMapView?: () => void;
    mapView?: () => void;
    setViewMode?: (mode: string) => void;
    voiceSpeak?: (line: string) => void;
  }
}

declare global {
  interface Window {
    KT_V2_MAP?: MapInstance;
    ktFetchRoute?: RouteAdapter;
  }
  interface WindowEventMap {
    'kt:gps': CustomEvent<GpsFix | LiveGpsRecord>;
    'kt:routeStarted': CustomEvent;
    /** The step whose maneuver comes next. */
    'kt:nav:step': CustomEvent<RouteStep>;
    'kt-screen-change': CustomEvent<{ screen: string }>;
  }
}
