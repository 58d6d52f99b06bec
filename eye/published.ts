import type { Capability } from './talk/capabilities.ts';
import type { eyeContextSnapshot } from './talk/context-snapshot.ts';
import type { eyeDiag } from './talk/diagnostics.ts';
import type { EyeSettings } from './talk/eye-settings.ts';
import type { LocalIntent } from './talk/local-intent.ts';

declare module '../browser/kt2.ts' {
  interface KT2 {
    /** Does and answers what was said; true when that is all. Later modules wrap it. */
    eyeCommand?: (text?: string) => unknown;
    /** The same for words that were meant for the driver's messages. */
    msgCenterHandleVoice?: (text?: string) => unknown;
    /** Whether words that nobody asked for are plainly meant for the Eye. */
    isEyeCommand?: (text: string) => boolean;
    /** Asks whether somebody needs help, before anything else. */
    offerHelp?: () => void;
    eyeDo?: (text: string, options?: { source: string }) => Promise<unknown>;
    eyeNavigateTo?: (destination?: string) => Promise<unknown>;
    eyePassiveHazardCheck?: (transcript: unknown) => void;
    /** Told of the first objects of each pass of the camera's detector. */
    eyeVisionHook?: (label: string, confidence: number, meta?: { frameId?: unknown; [more: string]: unknown }) => void;
    /** Hears one utterance; the words are empty when there was none. */
    eyeListenOnce?: (answer: (words: string) => void) => void;

    eyeClassifyIntent?: (text?: string) => LocalIntent;
    eyeContextSnapshot?: typeof eyeContextSnapshot;
    eyeAskBackend?: (text: string, extra?: object) => Promise<string>;
    eyeCapabilityCoreV1?: { version: string; capabilitiesText(): string };
    eyeCommandCapabilityBridgeV52?: { version: string; previousInstalled: boolean; coreAvailable: boolean };

    eyeCapabilities?: Record<string, Capability>;
    eyeStatus?: () => Record<string, boolean>;
    eyeWhatCanIDo?: () => string[];
    eyeMemorySnapshot?: () => object;
    eyeDiag?: typeof eyeDiag;
    getEyeSettings?: () => EyeSettings;
    getPilotName?: () => string | null;
    pilotGreeting?: () => string;

    /** The Eye only shows its answers. */
    _eyeMuted?: boolean;
    _eyeSpeechHoldTimer?: ReturnType<typeof setTimeout>;
    _greetedThisSession?: boolean;
    /** The driver's name, where the phone has stored one. */
    _pilotNameOverride?: string;
    /** The family of the last offer. */
    _lastPassiveIntent?: string | null;
    _lastPassiveHazardPrompt?: number;
    _lastVisionLabel?: { label: string; confidence: number; ts: number; meta?: object };
    lastMicTranscriptV53?: string;
    /** A host page may set it to false. */
    _guideEnabled?: boolean;
  }
}

declare global {
  interface Window {
    /** The driver lets the Eye act by itself. */
    ktEyeAwarenessEnabled?: () => boolean;
    currentDeviceId?: () => string;
    ktExtractDestinationCommand?: (text?: string | null) => string | null;
    ktAskKorvelEye?: (text: string) => unknown;
    /** A host page may tell who drives. */
    KT2_PROFILE_BOOTSTRAP?: { name?: string; preferredName?: string };
    /** Takes one spoken command; a second call while it listens ends that. */
    ktListen?: () => void;
  }
}
