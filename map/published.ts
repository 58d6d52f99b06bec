import type { Map as MapInstance, Marker, StyleSpecification } from 'maplibre-gl';
import type { LngLat } from '../lib/geo.ts';
import type { GpsFix, GpsSubscriber, LiveGpsRecord } from '../lib/gps-fix.ts';
import type { BaseMapState } from './base-map-menu.ts';
import type { LiveGpsBridge } from './live-gps-feed.ts';
import type { RouteSnapshot } from './route-snapshot.ts';
import type { CONFIG, SwitchDebug, SwitchState } from './route-surface.ts';

/** An urgent line goes before those that wait, and is never dropped. */
export type Speak = (line?: string, manner?: { isUrgent?: boolean }) => void;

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

/** The page's two layers. */
export type Surface = 'map' | 'eye';

export interface PowerState {
  batteryKnown: boolean;
  /** 0 to 1. */
  level: number | null;
  charging: boolean | null;
  /** The driver chose the Eye by hand. */
  userEyeOptIn: boolean;
  /** Before this moment the camera waits for the battery to be read, ms. */
  conservativeUntil: number;
  lastMode: 'unknown' | 'low-battery-map-first' | 'normal-power' | 'manual-eye-opt-in' | 'manual-map-power-save';
}

export interface PowerRules {
  lowBattery: boolean;
  /** The page may switch to the Eye by itself. */
  autoEyeAllowed: boolean;
  cameraWarmAllowed: boolean;
}

export interface PowerMode extends PowerRules, Pick<PowerState, 'batteryKnown' | 'level' | 'charging' | 'userEyeOptIn'> {}

export interface PowerGate {
  state: PowerState;
  lowBattery(): boolean;
  autoEyeAllowed(): boolean;
  cameraWarmAllowed(): boolean;
  noteManualEyeIntent(): void;
  /** Publishes the record afresh and returns it. */
  getStatus(): PowerMode;
}

export interface CameraState {
  live: boolean;
  /** The camera has been asked for and hasn't answered yet. */
  starting: boolean;
  /** Who asked last. */
  owner: string;
  lastStartAt: number;
  lastStopAt: number;
  power: PowerMode | undefined;
}

export interface CameraBroker {
  /** The rear camera's stream, or null when it is refused, missing or saved for the battery's sake; `force` skips the last. */
  ensure(options?: { reason?: string; force?: boolean }): Promise<MediaStream | null>;
  stop(reason?: string): void;
  attach(stream: MediaStream | null, reason?: string): MediaStream | null;
  live(): boolean;
  getStream(): MediaStream | null;
  getState(): CameraState;
}

/** Shows a surface; the source is for the log. */
export type ShowSurface = (mode: string, source: string) => void;

export interface RouteSurfaceSwitch {
  version: string;
  config: typeof CONFIG;
  state: SwitchState;
  tick(source?: string): void;
  routeState(): RouteSnapshot;
  speedAwareEnterDistance(route: RouteSnapshot): number;
  speedAwareExitDistance(route: RouteSnapshot): number;
  getDebug(): SwitchDebug | null;
  forceEye(): void;
  forceMap(): void;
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
    /** Where the phone points, by its compass alone. */
    phoneBearing?: number;
    /** The live feed's last record, one under three names. */
    latestGps?: LiveGpsRecord;
    currentGps?: LiveGpsRecord;
    lastGps?: LiveGpsRecord;
    /** The chase camera and the HUD of the pages that have them. */
    navCam?: { heading?: number; setRouteMode?: () => void };
    hudUpdate?: () => void;
    powerMode?: PowerMode;
    currentSurface?: Surface;
  }
}

declare global {
  interface Window {
    /** Opens the search page. */
    goSearch?: () => void;
    KTState?: MapPageState;
    S?: MapPageState;
    KTCameraBrokerV20?: CameraBroker;
    startCamera?: () => Promise<MediaStream | null>;
    KTPowerModeV18?: PowerGate;
    KTCurrentSurface?: Surface;
    KTApplySurfaceBlendV15?: ShowSurface;
    KTApplySurfaceBlendV14?: ShowSurface;
    KTApplySurfaceBlendV13?: ShowSurface;
    KTApplySurfaceBlendV12?: ShowSurface;
    KTApplySurfaceBlendV10?: ShowSurface;
    KTApplySurfaceBlendV9?: ShowSurface;
    KTApplySurfaceBlendV8?: ShowSurface;
    setView?: (view: string, source?: string) => void;
    KTRouteEyeSwitchV17?: RouteSurfaceSwitch;
    /** Speaks a line in its turn; both names reach the same queue. */
    ktSpeak?: Speak;
    ktSpeakOnce?: Speak;
    ktBubble?: (text: string, ms?: number) => void;
    ktShowBubble?: (text: string, ms?: number) => void;
    ktBubbleClear?: () => void;
    ktClearBubble?: () => void;
    KTLiveGpsBridgeV109?: LiveGpsBridge;
    KT_LATEST_GPS?: LiveGpsRecord;
    KT_CURRENT_GPS?: LiveGpsRecord;
    KTMapLayerV104B?: BaseMapState;
    /** The free style's address, or a style document for a vendor's map. */
    ktMapStyleUrlV104B?: (kind: string) => string | StyleSpecification;
    ktLayerLabelV104B?: (kind: string) => string;
    ktApplyMapLayerV104B?: (kind: string) => void;
    ktInstallMapLayerUIV104B?: () => void;
    ktRefreshMapLayerButtonsV104B?: () => void;
    ktLoadMapboxTokenV104B?: () => Promise<void>;
    KTLayerController?: {
      toEyeView: () => void;
      toMapView: () => void;
      blend: () => void;
      currentView: () => string;
      neutralized: true;
    };
  }
  interface WindowEventMap {
    'kt:gps:update': CustomEvent<LiveGpsRecord>;
    /** Comes about twice per position: the owner's fix, and the live feed's own record. */
    'kt:gps': CustomEvent<GpsFix | LiveGpsRecord>;
    'kt:camera-broker-ready': CustomEvent<CameraState>;
    'kt:power-mode-change': CustomEvent<PowerMode>;
  }
}
