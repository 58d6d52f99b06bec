import type { Map as MapInstance } from 'maplibre-gl';
import type { LatLng } from '../lib/geo.ts';
import type { GpsFix } from '../lib/gps-fix.ts';
import type { AdaptedRoute, DirectionsResponse } from '../lib/route/directions.ts';
import type { RouteRecord } from '../lib/route/route-record.ts';
import type { RouteStep } from '../lib/route/route-step.ts';
import type { Destination, ManeuverSummary, RouteState } from './navigation/route-state.ts';
import type { LoopRoute } from './search/loops.ts';
import type { GivenPlace } from './search/place.ts';
import type { ApiClient } from './shell/api-client.ts';
import type { PersistenceBridge } from './shell/persistence.ts';
import type { RuntimeBridge } from './shell/runtime-bridge.ts';
import type { DriverStore } from './shell/store.ts';

/** A place as map services give it. */
interface Feature {
  text?: string;
  place_name?: string;
  center: [lng: number, lat: number];
  _korvel?: { address?: string };
}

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
    routeGetNextManeuver?: () => ManeuverSummary | null;
    /** Each answers whether it took what it was given. */
    routeSetDestination?: (destination: Partial<Destination>) => boolean;
    routeSetRoute?: (response: DirectionsResponse) => boolean;
    routeStart?: (sessionId?: string, isResumed?: boolean) => boolean;
    routeSwapRoute?: (response: DirectionsResponse, reason?: string) => boolean;
    routeStop?: () => boolean;
    routeClear?: () => void;
    routeUpdateProgress?: (metres: number, secondsLeft?: number) => void;
    routeFetchDirections?: (fromLat: number, fromLng: number, toLat: number, toLng: number) => Promise<DirectionsResponse>;

    navOnGpsUpdate?: (fix: GpsFix) => void;
    /** A whole fix, or its latitude and longitude. */
    navCheckStepProgress?: (fix: GpsFix | number, lng?: number) => void;
    navStartGps?: () => void;
    navStopGps?: () => void;
    routeResetAdvanceLock?: () => void;
    /** Says what to do first, once for each drive, after a greeting. */
    voiceStart?: (greeting?: string) => void;
    eyeWaveform?: { setStatus: (mode: string) => void; setEyeGlowState?: (mode: string) => void; install?: () => void };

    searchInit?: () => void;
    searchQuery?: (query: string) => unknown;
    searchSelectPlace?: (place: GivenPlace) => void;
    /** Where a place is of which only the words are known. */
    locatePlace?: (name: string, address: string) => Promise<LatLng | null>;
    searchClearRecent?: () => void;
    /** Looks for ways to a place and lets the driver choose. */
    searchFetchRoutes?: (destination: Destination) => Promise<void>;
    searchStartDrive?: () => Promise<boolean>;
    /** Drives off along the first way; rejects when there is none. */
    searchExecuteAutoNav?: (destination: Destination, greeting?: string, isWanted?: () => boolean) => Promise<unknown>;
    /** Why the last start was refused. */
    _lastSearchStartFail?: string;
    _searchFetchedRoutes?: AdaptedRoute[] | null;
    _searchRoutesReadyAt?: number;
    _searchRoutesDest?: Destination;
    /** The next place that is chosen becomes this one. */
    _pendingSaveType?: 'home' | 'work' | null;
    /** The Eye drives off by itself and needs no questions. */
    _eyeAutoNav?: boolean;
    renderMiniRoutePreviews?: (within: ParentNode, routes: Array<AdaptedRoute | LoopRoute>) => void;

    odLoadList?: () => void;
    odSurprise?: () => void;
    odSelect?: (loop: LoopRoute) => Promise<void>;
    odReturnToStart?: () => Promise<void>;
    _odArrivalGuardInstalled?: boolean;
    /** Takes a loop up again that the driver was on when the phone ended the page. */
    odGoOn?: (start: LatLng) => void;
    /** What has been chosen, while a loop begins: "Scenic Drive · 12.4 mi · 38 min". */
    odSummary?: () => string | undefined;
    odIsArrivalAllowed?: (lat: number, lng: number, share: number) => boolean;

    apiBase?: string;

    map?: MapInstance;
    mapboxToken?: string;
    hudStartNavigation?: () => void;

    __finalStartDrivePatched?: boolean;

    mapDrawRoute?: (line: AdaptedRoute['geometry'] | null | undefined) => boolean;
    mapCycleLayer?: () => void;

    api?: ApiClient;
    bridge?: RuntimeBridge;
    store?: DriverStore;
    v2persist?: PersistenceBridge;
    profile?: { loaded?: boolean; init?: () => void; load?: () => unknown };
    settings?: { data?: Record<string, unknown>; syncToDOM?: () => void; getDrivePrefs?: () => Record<string, unknown> };

    screenShow?: (name: string, isBack?: boolean) => void;
    goBack?: () => void;
    /** Closes what lies over the screens. */
    closePanels?: () => void;

    /** How the driver travels, under the two names in use. */
    transportMode?: string;
    setTransportMode?: (mode: string) => void;
    travelMode?: string;
  }
}

declare global {
  interface Window {
    KT_V2_MAP?: MapInstance;
    /** A host page may show how far a drive has come; it is told once a second. */
    ktUpdateRouteProgress?: (record: RouteRecord) => void;
    __ktRouteProgressTimer?: ReturnType<typeof setInterval>;
    ktSearchGeocode?: (query: string, lat?: number, lng?: number) => Promise<{ features: Feature[] }>;
  }
  interface WindowEventMap {
    /** The step whose maneuver comes next. */
    'kt:nav:step': CustomEvent<RouteStep>;
    'kt:screen:opendrive': CustomEvent;
    'kt-screen-change': CustomEvent<{ screen: string }>;
  }
}
