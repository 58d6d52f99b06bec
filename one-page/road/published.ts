/*
 * Tells the compiler what the road code hangs on the shared KT2 object, on the window and among
 * the window's events, and emits nothing at run time. The members of KT2 and Window are all
 * optional, so a caller has to reckon with a missing one, as in `window.ktSpeakOnce?.(line)`.
 */
import type { Speak } from '../../browser/voice/speech.ts';
import type { HazardEntry } from '../../lib/hazards/kinds.ts';
import type { SignDetection } from './sign-confirm.ts';
import type { SafetySession } from './traffic-stop.ts';

/**
 * Merges into the KT2 that this module exports. The path must keep leading to that module, or the
 * members are no longer added to it.
 */
declare module '../../browser/kt2.ts' {
  interface KT2 {
    /**
     * Without a type it reports a traffic light, and a coordinate that is missing or not finite is
     * taken from the current GPS fix.
     */
    eyeReportMissingControl?: (type?: string, lat?: number, lng?: number, source?: string) => void;
    /**
     * Forcing skips both the pause between loads and the check that the last load was near and
     * recent.
     */
    loadTrafficControlsForViewport?: (isForced?: boolean) => Promise<void>;
    reloadTrafficControls?: () => Promise<void>;
    intersectionState?: string;
    intersectionFlagIncident?: () => void;
    eyeDetectedTrafficControl?: (type: string, lat?: number, lng?: number, details?: object) => void;
    eyeQueueTrafficDetection?: (detection: SignDetection) => void;

    _hazardControllerLoaded?: boolean;
    /** Ends the report that lies open; false when none does. */
    hazardPutAway?: () => boolean;
    hazardSubmit?: (type: string) => unknown;
    hazardSubmitFromVoice?: (type: string, transcript?: string) => unknown;
    HAZARD_REGISTRY?: readonly HazardEntry[];
    hazardGetEntry?: (key: string) => HazardEntry;
    hazardMatchAlias?: (text: unknown) => HazardEntry | null;
    /** The type of hazard that a driver describes in their own words. */
    classifyHazardText?: (text?: string) => string;
    /** Of the last report that the backend took. */
    lastHazardScreenshot?: string | null;
    lastHazardScreenshotAt?: number;
    lastHazardType?: string;
    /**
     * Returns without asking when no route is active. A failed request is caught and logged, so
     * the promise still resolves.
     */
    hazardNearbyPoll?: () => Promise<void>;
    captureEvidence?: () => string | null;

    trafficStopStart?: (trigger?: string) => Promise<SafetySession | undefined>;
    trafficStopCheckCoercion?: (transcript?: string) => boolean;
    trafficStopEnd?: (reason?: string) => Promise<void>;
    /** Camera, microphone and recogniser are taken meanwhile. */
    trafficStopIsActive?: () => boolean;
    _trafficStopTriggerPatterns?: Array<Pick<RegExp, 'test'>>;
  }
}

declare global {
  interface Window {
    /**
     * Set by the first install; a second one sees it and returns, or the polling interval and
     * listeners would run twice.
     */
    KT_HAZARD_NEARBY_LOADED?: boolean;
    ktSpeakOnce?: Speak;
  }
  interface WindowEventMap {
    'korvel-eye:traffic-control-detected': CustomEvent<SignDetection>;
    'kt-traffic-stop': CustomEvent<{ isActive: boolean }>;
  }
}
