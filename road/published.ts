import type { AnyFix } from '../lib/gps-fix.ts';
import type { LatLng } from '../lib/geo.ts';
import type { PRIORITY } from '../lib/guidance-priority.ts';

/** The road under the driver and its posted limit, replaced with every answer of the speed-limit service. */
export interface RoadIntelligence {
  rawGps: AnyFix | null;
  snappedPoint: unknown;
  roadName: string;
  roadRef: string;
  highwayType: string;
  /** Only from an exact source. */
  speedLimitMph: number | null;
  speedLimitSource: string;
  speedEstimateMph: number | null;
  speedEstimateSource: string;
  exactSpeedAvailable: boolean;
  confidence: number;
  source: string;
  update(fix: AnyFix | null): void;
}

export interface SpeedLimitChange {
  currentLimitMph: number;
  upcomingLimitMph: number;
  deltaMph: number;
  distanceM: number;
  speedMph: number;
  highSpeedContext: boolean;
  source: 'gps-subscriber' | 'kt:gps' | 'fallback';
}

/** A traffic light, sign or crossing at a point. */
export interface TrafficControl extends LatLng {
  id?: string;
  osmId?: number;
  _id?: unknown;
  type: string;
  source?: string;
  tags?: Record<string, unknown>;
}

/** A hazard as the backend lists it; readers take what is there. */
export interface ListedHazard {
  hazardId?: string;
  id?: string;
  type?: string;
  hazardType?: string;
  lat?: number;
  lng?: number;
  label?: string;
  title?: string;
  note?: string;
  description?: string;
  /** The reporter's direction of travel. */
  headingDeg?: number | null;
  _distM?: number;
  distanceMeters?: number;
  confidence?: number;
  lastConfirmedAt?: string | number | null;
  firstReportedAt?: string | number | null;
  createdAt?: string | number | null;
}

export type PlacedHazard = Pick<ListedHazard, 'type' | 'lat' | 'lng'>;

export interface HazardList {
  ok?: boolean;
  results?: ListedHazard[];
}

export interface HazardToAnnounce {
  hazardId?: string;
  type?: string;
  label?: string;
  note?: string;
  side?: string;
  lane?: string;
  distanceMeters?: number;
  /** 0 to 100. */
  confidence?: number;
  lastConfirmedAt?: string | number | Date | null;
  firstReportedAt?: string | number | Date | null;
  createdAt?: string | number | Date | null;
}

export interface HazardAnnouncement {
  spokenText: string;
  hudText: string;
  confidenceLabel: string;
}

export interface StillResult {
  ok: boolean;
  skipped?: boolean;
  error?: string;
  version: 'V81A';
  reason: string;
  source?: string;
  mime?: string;
  bytes?: number;
  trackSettings?: MediaTrackSettings;
  label?: string;
  dataUrl?: string;
  updatedAt: number;
}

export interface VehicleStats {
  version: 'V83AB';
  sessionMeters: number;
  sessionMiles: number;
  lifetimeMeters: number;
  lifetimeMiles: number;
  movingMs: number;
  movingMinutes: number;
  speedMph: number;
  lastGps: object | null;
  updatedAt: number;
}

declare module '../browser/kt2.ts' {
  interface KT2 {
    /** Kept while answers name no road. */
    currentRoadName?: string;
    currentRoadHighway?: string;
    currentRoadSpeedEstimate?: number | null;
    currentRoadSpeedLimit?: number | null;
    currentRoadSpeedLimitExact?: boolean;
    currentRoadSpeedLimitSource?: string;
    _speedLimitAt?: number;
    trafficControls?: TrafficControl[];
    reloadAlwaysRoadControlsV83AB?: () => Promise<void>;
    getVehicleStatsV83AB?: () => VehicleStats | null;
    setMassdotWarningsEnabled?: (on: unknown) => void;
    buildHazardAnnouncement?: (hazard?: HazardToAnnounce, options?: { userName?: string }) => HazardAnnouncement;
    /** Keeps a limit that the driver corrected; false when the phone refused it. */
    correctSpeedLimit?: (mph: number, lat?: number | object, lng?: number) => boolean;
    /** The driver's toast where a page has one. */
    hudShowToast?: (message: string) => void;
    eyeSpeak?: (line: string) => void;
    hazardOpen?: () => void;
    cameraOpen?: () => void;
  }
}

declare global {
  interface Window {
    KTRoadIntelligence?: RoadIntelligence;
    KTVehicleStats?: VehicleStats;
    ktLoadHazards?: () => void;
    ktCaptureFrame?: () => string | null;
    /** The driver's latest position, for whoever reports something. */
    currentGps?: () => object | null;
    KTHazardIntelligence?: {
      PRIORITY: typeof PRIORITY;
      evaluate(hazard: PlacedHazard | null, lat: number, lng: number, mph: number): void;
    };
    KT_CAPTURE_BUNDLE_FLOW_V4?: boolean;
    __KT_BEST_EVIDENCE_STILL_V81A__?: boolean;
    KTBestEvidenceStillV81A?: { capture(reason?: string): Promise<StillResult>; last: StillResult | null };
    /** Takes one photo at the camera's full resolution; not every web view can. */
    ImageCapture?: new (track: MediaStreamTrack) => { takePhoto(): Promise<Blob> };
  }
  interface WindowEventMap {
    'kt:road-intelligence': CustomEvent<RoadIntelligence>;
    'kt:speed-limit-change-ahead': CustomEvent<SpeedLimitChange>;
    /** One pass of the camera's object detector. */
    'kt:vision:detections': CustomEvent<{ detections?: Array<{ class: string; score: number }> }>;
  }
}
