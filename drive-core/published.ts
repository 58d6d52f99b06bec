import type { LatLng } from '../lib/geo.ts';
import type { GpsFix, GpsSubscriber } from '../lib/gps-fix.ts';
import type { arrowRenderer } from './arrow/renderer.ts';
import type { routeAim } from './arrow/route-aim.ts';
import type { cameraGovernor } from './camera/governor.ts';
import type { cameraManager } from './camera/manager.ts';
import type { roadView } from './camera/road-view.ts';
import type { eyeDock } from './eye/eye-dock.ts';
import type { eyeState } from './eye/eye-state.ts';
import type { hudDebug } from './eye/hud-debug.ts';
import type { korvelEye } from './eye/korvel-eye.ts';
import type { MapEngine } from './map/engine-state.ts';
import type { GpsOwner } from './map/gps-owner.ts';
import type { SnappedPosition } from './map/road-snap.ts';
import type { arrivalBrain } from './navigation/arrival-brain.ts';
import type { guidanceBrain } from './navigation/guidance-brain.ts';
import type { hazardBrain } from './navigation/hazard-brain.ts';
import type { HighwayIntel } from './navigation/highway.ts';
import type { laneModel } from './navigation/lane-model.ts';
import type { laneRenderer } from './navigation/lane-strip.ts';
import type { navTick } from './navigation/nav-tick.ts';
import type { rerouteBrain } from './navigation/reroute-brain.ts';
import type { RouteController } from './navigation/route.ts';
import type { speech } from './navigation/speech.ts';
import type { stability } from './navigation/stability.ts';
import type { topHud } from './navigation/top-hud.ts';
import type { Waypoints } from './navigation/waypoints.ts';
import type { DiagnosticsEntry } from './state/drive.ts';
import type { NavSnapshot, NavStateMirror } from './state/nav-state.ts';
import type { appDoctor, openDoctor } from './voice/app-doctor.ts';
import type { copilot } from './voice/copilot.ts';
import type { handsFree } from './voice/hands-free.ts';
import type { localBrain } from './voice/local-brain.ts';
import type { passiveMemory } from './voice/passive-memory.ts';
import type { voice } from './voice/realtime.ts';
import type { safety } from './voice/safety.ts';

/** A position as the map engine keeps it; where the driver was last has no more than the place. */
type KnownPosition = LatLng & Partial<GpsFix> & { smooth?: boolean };

declare module '../browser/kt2.ts' {
  interface KT2 {
    /** Kept for others; this page hands its fixes on as events only. */
    _gpsSubscribers?: GpsSubscriber[];
    gpsPosition?: KnownPosition;
    rawGpsPosition?: KnownPosition;
    /** Where the map shows the driver. */
    smoothGpsPosition?: KnownPosition;
    displayPosition?: KnownPosition;
    currentSpeedMph?: number;
    compassHeading?: number;
    activeHeading?: number;
    /** Where the phone points, by its compass alone. */
    phoneBearing?: number | null;
    userMarker?: { _isGLLayer: true };
    snappedPosition?: SnappedPosition | null;
    _gpsTrySnap?: (lat: number, lng: number, heading: number, speed: number) => void;
    _gpsDetectParkingContext?: (map: MapEngine['map'], lng: number, lat: number) => boolean;
  }
}

declare global {
  interface Window {
    /** Notes what a module did, for whoever looks into a drive afterwards. */
    KTDiag?: { log(module: string, message: string, data?: object): void };
    KTBootMark?: {
      t0: number;
      marks: Array<{ name: string; ms: number; data: object }>;
      mark: (name: string, data?: object) => number;
      summary: () => string;
    };
    KT_NAV_STATE?: NavStateMirror;
    ktDiag?: () => DiagnosticsEntry[];
    ktNavState?: () => NavSnapshot;
    ktNavStateServerCheck?: () => string;
    ktNavStateCheck?: () => object;

    KTMap?: MapEngine;
    KT?: MapEngine;
    KTGPSManager?: GpsOwner;
    _ktCompassHeading?: number | null;
    _ktCompassReady?: boolean;
    /** Only where the phone wants to be asked. */
    _ktRequestCompass?: () => Promise<void>;

    KTWaypoints?: Waypoints;
    KTHighwayIntel?: HighwayIntel;
    KTLaneModel?: typeof laneModel;
    KTLaneRenderer?: typeof laneRenderer;
    KTNavStability?: typeof stability;
    KTSpeech?: typeof speech;
    KTNavTick?: typeof navTick;
    KTTopHUD?: typeof topHud;
    KTRoute?: RouteController;
    KTGuidanceBrain?: typeof guidanceBrain;
    KTHazardBrain?: typeof hazardBrain;
    KTArrivalBrain?: typeof arrivalBrain;
    KTRerouteBrain?: typeof rerouteBrain;
    /** Lets the driver report what lies on the road. */
    KT_openHazardModal?: () => void;
    /** The next route that is found is started at once, without a choice. */
    __KT_VOICE_AUTO_START_ROUTE__?: boolean;

    KTEyeState?: typeof eyeState;
    KorvelEye?: typeof korvelEye;
    KTEyeDock?: typeof eyeDock;
    KTHudDebugProbe?: typeof hudDebug;
    KTEnterEyeView?: () => Promise<void>;
    KTEnterMapView?: () => void;
    /** The same, by the names of the page's earlier copy. */
    KTStartEyeLayer?: () => Promise<void>;
    KTStopEyeLayer?: () => void;
    KTStartEyeView?: () => Promise<void>;
    KTStopEyeView?: () => void;
    KTSetMapEyeView?: (view: string) => void;
    KT_pickProfileAvatar?: (input: HTMLInputElement) => Promise<void>;

    KTAR?: typeof roadView;
    KTCameraManager?: typeof cameraManager;
    KTCameraGovernor?: typeof cameraGovernor;
    KT3DRenderer?: typeof arrowRenderer;
    KTRouteArrowBrain?: typeof routeAim;

    KTVoice?: typeof voice;
    KTSafety?: typeof safety;
    KTCopilot?: typeof copilot;
    KTLocalBrain?: typeof localBrain;
    KTHandsFree?: typeof handsFree;
    KTPassiveMemory?: typeof passiveMemory;
    KTAppDoctor?: typeof appDoctor;
    ktOpenDoctor?: typeof openDoctor;
    ktDoctor?: () => typeof appDoctor.last;
    ktDoctorCopy?: () => string;
    /** No page has one yet; a duration asked for by voice goes to it. */
    KTOpenDrive?: { start?: (minutes: number) => void };
    /** The next words are the driver's name. */
    __KT_WAITING_FOR_NAME__?: boolean;
    __KT_LAST_TOOL__?: { name: string; args: string; at: number };
    __KT_LAST_TOOL_RESULT__?: { name: string; result: object; at: number };
  }
  interface WindowEventMap {
    'kt:gps': CustomEvent<GpsFix>;
    /** The driver's mark has moved. */
    'kt:gps:move': CustomEvent<LatLng & { speed: number }>;
  }
}
