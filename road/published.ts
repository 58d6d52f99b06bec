/*
 * Adds types to the shared KT2 and Window interfaces, so that modules can reach each other's
 * functions and flags there without importing them. It has no effect at run time. The type imports
 * also make it a module, which both kinds of declaration below depend on.
 */
import type { PRIORITY } from '../lib/guidance/guidance-priority.ts';
import type { VehicleStats } from './distance-counter.ts';
import type { HazardAnnouncement, HazardToAnnounce } from './hazard-announcement.ts';
import type { PlacedHazard } from './listed-hazard.ts';
import type { StillResult } from './report/best-still.ts';
import type { SpeedLimitChange } from './speed-change-warning.ts';

declare module '../browser/kt2.ts' {
  // Members are optional because each exists only once its installer has run, so callers have to
  // allow for their absence.
  interface KT2 {
    reloadAlwaysRoadControlsV83AB?: () => Promise<void>;
    getVehicleStatsV83AB?: () => VehicleStats | null;
    setMassdotWarningsEnabled?: (on: unknown) => void;
    /**
     * The builder's third parameter, the time, is left out here, so callers through kt2 get the
     * current time.
     */
    buildHazardAnnouncement?: (hazard?: HazardToAnnounce, options?: { userName?: string }) => HazardAnnouncement;
  }
}

declare global {
  interface Window {
    KTVehicleStats?: VehicleStats;
    ktLoadHazards?: () => void;
    ktCaptureFrame?: () => string | null;
    /** The driver's latest position, for whoever reports something. */
    currentGps?: () => object | null;
    KTHazardIntelligence?: {
      PRIORITY: typeof PRIORITY;
      /**
       * Passing null as the hazard changes nothing, and an override already shown stays.
       */
      evaluate(hazard: PlacedHazard | null, lat: number, lng: number, mph: number): void;
    };
    /**
     * Flags of type true are either absent or set; they can't be assigned false.
     */
    KT_CAPTURE_BUNDLE_FLOW_V4?: true;
    KT_SPEED_CHANGE_WARNING_V27?: true;
    KT_SPEED_CHANGE_WARNING_COOLDOWN_V27_1?: true;
    KT_SPEED_CHANGE_WARNING_ACTIVE_V28?: true;
    KT_SPEED_TRANSITION_ROUTE_AUTHORITY_V29?: true;
    KT_MASSDOT_WARNINGS_LIVE_LOADED?: true;
    KT_UI_HANDLERS_SPEED_DISABLED_SINGLE_OWNER_20260708?: true;
    KT_UI_HANDLERS_LEGACY_CAPTURE_HAZARD_DISABLED_SINGLE_SURFACE_V5?: true;
    KT_HAZARD_LIVE_WARNINGS_LOADED?: true;
    KT_RAILROAD_LIVE_LOADED?: true;
    KT_RAILROAD_ROUTE_LOCK_V2?: true;
    __KT_ALWAYS_ROAD_CONTROLS_DISTANCE_V83AB__?: true;
    __KT_BEST_EVIDENCE_STILL_V81A__?: boolean;
    KTBestEvidenceStillV81A?: { capture(reason?: string): Promise<StillResult>; last: StillResult | null };
    /** Takes one photo at the camera's full resolution; not every web view can. */
    ImageCapture?: new (track: MediaStreamTrack) => { takePhoto(): Promise<Blob> };
  }
  // Gives listeners for this event a typed detail without a cast.
  interface WindowEventMap {
    'kt:speed-limit-change-ahead': CustomEvent<SpeedLimitChange>;
  }
}
