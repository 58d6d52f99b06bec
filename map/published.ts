/*
 * Tells TypeScript which properties and events the map modules share through `KT2` and the window.
 * It holds types alone, so importing it sets nothing up: a property exists once the module that
 * owns it has assigned it. That is why they are optional and why callers reach them with `?.` or a
 * default.
 */
import type { StyleSpecification } from 'maplibre-gl';
import type { LiveGpsRecord } from '../lib/gps-fix.ts';
import type { PowerMode } from '../lib/power-mode.ts';
import type { BaseMapState } from './base-map-menu.ts';
import type { CameraBroker, CameraState } from './camera-broker.ts';
import type { LiveGpsBridge } from './live-gps-feed.ts';
import type { PowerGate } from './power-gate.ts';
import type { MapPageState } from './state.ts';
import type { ShowSurface, Surface } from './surface.ts';

/**
 * This merges with the `KT2` interface of that module, so the path must lead to the module that
 * declares it.
 */
declare module '../browser/kt2.ts' {
  interface KT2 {
    /** The live feed's last record, one under three names. */
    latestGps?: LiveGpsRecord;
    currentGps?: LiveGpsRecord;
    lastGps?: LiveGpsRecord;
  }
}

/**
 * `declare global` is allowed only in a module; the imports above make this file one.
 */
declare global {
  interface Window {
    /** Opens the search page. */
    goSearch?: () => void;
    KTState?: MapPageState;
    S?: MapPageState;
    KTPowerModeV18?: PowerGate;
    KTCameraBrokerV20?: CameraBroker;
    startCamera?: () => Promise<MediaStream | null>;
    /** Somebody asked for the camera before it had an owner. */
    __KT_CAMERA_START_PENDING_V22?: boolean;
    KTCurrentSurface?: Surface;
    /**
     * The power gate and the route surface switch call this name; the older ones below share its
     * type.
     */
    KTApplySurfaceBlendV15?: ShowSurface;
    KTApplySurfaceBlendV14?: ShowSurface;
    KTApplySurfaceBlendV13?: ShowSurface;
    KTApplySurfaceBlendV12?: ShowSurface;
    KTApplySurfaceBlendV10?: ShowSurface;
    KTApplySurfaceBlendV9?: ShowSurface;
    KTApplySurfaceBlendV8?: ShowSurface;
    setView?: (view: string, source?: string) => void;
    /**
     * The type is `true`, not `boolean`: a mark is either set or absent. The route surface switch
     * hands these names to `markPage`.
     */
    KT_ROUTE_EYE_SWITCH_AUTHORITY_V17?: true;
    KT_ROUTE_EYE_SPEED_AUTHORITY_V23?: true;
    KT_ROUTE_EYE_GUIDANCE_DISTANCE_V24?: true;
    KT_ROUTE_STATE_BRIDGE_AWARE_V25?: true;
    KT_ROUTE_SWITCH_DEBUG_FIX_V25_1?: true;
    KT_ROUTE_SWITCH_TIMING_V28?: true;
    KT_ROUTE_DEBUG_UI_REMOVED_V25_2?: true;
    KTLiveGpsBridgeV109?: LiveGpsBridge;
    /**
     * The live feed assigns one and the same record object to both names, so a change made through
     * one shows in the other.
     */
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
    'kt:camera-broker-ready': CustomEvent<CameraState>;
    'kt:power-mode-change': CustomEvent<PowerMode>;
  }
}
