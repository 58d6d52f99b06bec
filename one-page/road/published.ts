import type { Speak } from '../../browser/voice/speech.ts';
import type { TrafficControl } from '../../lib/traffic-control.ts';
import type { HazardEntry } from '../../lib/hazards/kinds.ts';
import type { SignDetection } from './sign-confirm.ts';
import type { DrawnSign } from './signs.ts';
import type { SafetySession } from './traffic-stop.ts';

declare module '../../browser/kt2.ts' {
  interface KT2 {
    eyeReportMissingControl?: (type?: string, lat?: number, lng?: number, source?: string) => void;
    loadTrafficControlsForViewport?: (isForced?: boolean) => Promise<void>;
    reloadTrafficControls?: () => Promise<void>;
    intersectionFlagIncident?: () => void;
    trafficRenderV2Store?: Map<string, DrawnSign>;
    trafficRenderV2Feed?: (controls: TrafficControl[]) => void;
    trafficRenderV2Reload?: () => Promise<void>;
    eyeDetectedTrafficControl?: (type: string, lat?: number, lng?: number, details?: object) => void;
    eyeQueueTrafficDetection?: (detection: SignDetection) => void;

    _hazardControllerLoaded?: boolean;
    hazardOpen?: (named?: string) => unknown;
    /** Ends the report that lies open; false when none does. */
    hazardPutAway?: () => boolean;
    hazardSubmit?: (type: string) => unknown;
    hazardSubmitFromVoice?: (type: string, transcript?: string) => unknown;
    hazardGetEntry?: (key: string) => HazardEntry;
    hazardNearbyPoll?: () => Promise<void>;
    captureEvidence?: () => string | null;

    trafficStopStart?: (trigger?: string) => Promise<SafetySession | undefined>;
    trafficStopCheckCoercion?: (transcript?: string) => boolean;
    trafficStopEnd?: (reason?: string) => Promise<void>;
    /** Camera, microphone and recogniser are taken meanwhile. */
    trafficStopIsActive?: () => boolean;
    _trafficStopTriggerPatterns?: RegExp[];

    eyeCommand?: (text?: string) => unknown;
  }
}

declare global {
  interface Window {
    KT_HAZARD_NEARBY_LOADED?: boolean;
    ktSpeakOnce?: Speak;
  }
  interface WindowEventMap {
    'korvel-eye:traffic-control-detected': CustomEvent<SignDetection>;
    'kt-traffic-stop': CustomEvent<{ isActive: boolean }>;
  }
}
