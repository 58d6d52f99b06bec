import type { LatLng, LngLat } from '../../lib/geo.ts';
import type { CameraPreferenceService, CameraPreferences } from './camera-preferences.ts';
import type { ChaseCamera } from './follow-camera.ts';
import type { RoadState } from './mission-view.ts';
import type { MotionFix } from './route-motion.ts';
import type { ShownPlace } from './shown-place.ts';

interface EarlierMap {
  /** A little ahead of the driver. */
  userPos?: LngLat;
  followUser?: boolean;
}

declare module '../../browser/kt2.ts' {
  interface KT2 {
    /** One camera under two names; older callers use `navCam`. */
    mapCameraAuthority?: ChaseCamera;
    navCam?: ChaseCamera;
    /** How the driver travels, where a host page says so. */
    activeTravelMode?: string;
    lanePosition?: ShownPlace;
    smoothGlideTo?: (lat: unknown, lng: unknown) => void;
    getSmoothPosition?: () => LatLng | undefined;
    /** A little ahead of the driver. */
    smoothGpsPosition?: LatLng & { ts: number };
    routeProgressMeters?: number;
    routeDistanceToLineM?: number;
    lastMapCamera?: { center: LngLat; zoom: number; pitch: number; bearing: number; ts: number };
    /** A host page's own switch of screens. */
    showScreen?: ((name: string, ...more: unknown[]) => unknown) & { isKept?: boolean };

    compassRecenter?: () => void;
    compassMode?: () => 'heading' | 'north';
    compassToggleMode?: () => 'heading' | 'north';

    /** The service, or the plain values of whoever tries out the camera. */
    cameraPrefs?: CameraPreferenceService | Record<string, number>;
    getCamPrefs?: () => Record<string, number>;
    setCamPref?: (name: string, value: number | string) => void;
    showCamDebug?: () => void;
    cameraTune?: object;

    hudDragEnable?: () => void;
    hudDragDisable?: () => void;
    /** Puts the instruments where they belong. */
    hudDragReset?: () => void;
    destination?: unknown;

    /** A host page may tell of the road. */
    currentRoadState?: RoadState;
    applyHudOwnership?: () => void;
    forceMapFirst?: () => void;
  }
}

declare global {
  interface Window {
    /** True only while the chase camera moves the map. */
    __KT_CAMERA_AUTHORITY_CALL__?: boolean;
    /** The earlier map engine, under its two names; a host page may have one. */
    KTMap?: EarlierMap;
    KT?: EarlierMap;
    KTRouteMotionController?: {
      onGps: (fix: MotionFix | null | undefined) => void;
      stop: () => void;
      start: () => void;
      getState: () => object;
    };
    KTMissionControlHUD?: {
      setTurnType: (turnType: string) => void;
      /** Until the next frame reckons it from the road. */
      setCurve: (curve: number) => void;
      destroy: () => void;
    };
  }
  interface WindowEventMap {
    'kt:maneuver:update': CustomEvent<{ type?: string; modifier?: string; distanceM?: number }>;
    'kt-camera-prefs-changed': CustomEvent<{ key?: string; value?: unknown; reset?: true; prefs: CameraPreferences }>;
  }
}

declare module 'maplibre-gl' {
  interface Map {
    __ktCameraGuarded?: boolean;
  }
}
