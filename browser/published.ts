import type { GpsFix, GpsSubscriber, LiveGpsRecord } from '../lib/gps-fix.ts';
import type { RouteAdapter } from '../lib/route/directions.ts';
import type { GuidanceEngine, GuidanceTick } from '../lib/guidance/guidance-packet.ts';
import type { RerouteController, RerouteState } from '../lib/route/reroute-controller.ts';
import type { Destination } from '../lib/route/route-record.ts';
import type { RouteStep } from '../lib/route/route-step.ts';
import type { PowerMode } from '../lib/power-mode.ts';
import type { RoadIntelligence } from '../lib/speed-limit.ts';
import type { TrafficControl } from '../lib/traffic-control.ts';
import type { Surface } from './drivers-choice.ts';

/*
 * What the main pages and the one-page app share. The AR drive page, whose types leave this file out, means other records
 * by some of these names; what the two apps give different types stands in their own `published.ts`.
 */

declare module './kt2.ts' {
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
    /** Where the phone points, by its compass alone. */
    phoneBearing?: number;
    hudUpdate?: () => void;
    /** Brings the camera back to the driver. */
    mapRecenter?: () => void;
    /** The map's next look; on the one-page app. */
    mapCycleLayer?: () => void;
    /** The map vendor's; nobody needs one. */
    mapboxToken?: string;
    /** Turns the map so that a way leads up, until the driver moves. */
    faceWay?: (bearing: number) => void;

    rerouteController?: RerouteController;
    rerouteState?: RerouteState;
    routeGetCurrentStep?: () => RouteStep | null;
    routeAdvanceStep?: () => boolean;
    navStopRoute?: () => Promise<void>;
    mapClearRoute?: () => void;
    /** By road, from the last fix to the current maneuver; written by the one-page app only. */
    _distanceToManeuverM?: number;
    /** A loop is being driven; on pages with such loops. */
    odIsRunning?: () => boolean;

    /** On the map page: whether a route is followed, and where it leads. */
    ktRouteActive?: boolean;
    currentDestination?: string | null;
    powerMode?: PowerMode;
    /** There, too: the map, or the Eye's view of the road. */
    currentSurface?: Surface;
    /** Shows what the driver asked for, which the page then leaves alone. */
    chooseSurface?: (surface: Surface, source: string) => void;

    /** Shows what a search finds. */
    searchQuery?: (query: string) => unknown;
    /**
     * Drives off along the best way to a place without another question; rejects when there is none. A page with
     * screens begins the first instruction with the greeting. Whoever no longer wants to go there keeps their way.
     */
    searchExecuteAutoNav?: (destination: Destination, greeting?: string, isWanted?: () => boolean) => Promise<unknown>;
    /** Begins a report, of a hazard that may have been named. */
    hazardOpen?: (named?: string) => unknown;
    /** Takes a picture of the road; on the map page. */
    cameraOpen?: () => void;

    voiceStop?: () => void;
    _lastSpokenText?: string;
    cleanSpokenDistanceV85A?: (line?: string) => string;
    formatFeetForSpeechV85A?: (feet: number) => string | null;

    /** Of the road under the driver; kept while answers name none. */
    currentRoadName?: string;
    currentRoadHighway?: string;
    currentRoadSpeedEstimate?: number | null;
    currentRoadSpeedLimit?: number | null;
    currentRoadSpeedLimitExact?: boolean;
    currentRoadSpeedLimitSource?: string;
    /** Whether turns are announced, until the page is left. */
    guidanceSpeaks?: (isOn: boolean) => void;
    /** Keeps a limit that the driver corrected; false when the phone refused it. */
    correctSpeedLimit?: (mph: number, lat?: number | object, lng?: number) => boolean;
    _speedLimitAt?: number;
    trafficControls?: TrafficControl[];

    /** A host page may offer these; none of the app's own does. */
    showMapView?: () => void;
    mapView?: () => void;
    setViewMode?: (mode: string) => void;
    apiBase?: string;
    currentHeading?: number;
    heading?: number;
    lastHeading?: number;
    currentSpeedMps?: number;
    speedMps?: number;
  }
}

declare global {
  interface Window {
    /** A host page's own, as `mapboxToken`. */
    MAPBOX_TOKEN?: string;
    ktClearBubble?: () => void;
    KTGuidanceEngine?: GuidanceEngine;
    KTAudioGuidance?: { speak(line: string): void; canSpeak(key: string, cooldownMs: number): boolean };
    __KT_SPOKEN_DISTANCE_ROUNDING_V85A__?: boolean;
    KTRoadIntelligence?: RoadIntelligence;
    KT_SINGLE_SPEED_OWNER_V1?: true;
    KT_SPEED_OWNER_TOMTOM_SOURCE_ALLOWED_V3?: true;
    /** Only some pages have one. */
    ktFetchRoute?: RouteAdapter;
  }
  interface WindowEventMap {
    /** Comes about twice per position: the owner's fix, and the live feed's own record. */
    'kt:gps': CustomEvent<GpsFix | LiveGpsRecord>;
    'kt:routeStarted': CustomEvent;
    'kt:guidance:tick': CustomEvent<GuidanceTick>;
    'kt:road-intelligence': CustomEvent<RoadIntelligence>;
  }
}
