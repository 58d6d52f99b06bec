import { kt2 } from '../browser/kt2.ts';
import type { LatLng } from '../lib/geo.ts';
import type { GpsFix } from '../lib/gps-fix.ts';
import type { RerouteFix, RerouteOutcome } from '../lib/route/reroute-controller.ts';
import type { RouteStep } from '../lib/route/route-step.ts';
import type { SceneFrame } from './scene.ts';

/** A route as any of the pages tells of it; each knows other facts. */
export interface RouteRecord {
  active?: boolean;
  destination?: ({ name?: string; label?: string; address?: string } & Partial<LatLng>) | null;
  currentStepIndex?: number;
  routeSteps?: unknown[];
  currentInstruction?: string;
  /** Metres. */
  distanceToManeuverM?: number;
  remainingDistance?: number;
  remainingSeconds?: number;
  remainingMinutes?: number;
  eta?: number | string | Date;
}

export interface SavedPlace extends Partial<LatLng> {
  type?: string;
  name?: string;
  address?: string;
}

export interface Feature {
  text?: string;
  place_name?: string;
  center: [lng: number, lat: number];
  _korvel?: { address?: string; kind?: string };
}

export interface Destination extends LatLng {
  name: string;
  address: string;
}

/** What the Eye asks of the rest of the app through `KT2`. Every page has some of it. */
interface AppMembers {
  gpsPosition?: GpsFix;
  displayPosition?: GpsFix;
  rawGpsPosition?: GpsFix;
  currentSpeedMph?: number;
  activeHeading?: number;
  compassHeading?: number;
  phoneBearing?: number;
  currentRoadName?: string;
  currentRoadSpeedLimit?: number | null;
  currentSurface?: string;
  chooseSurface?: (surface: 'map' | 'eye', source: string) => void;
  currentDestination?: string | null;
  powerMode?: unknown;
  ktRouteActive?: boolean;
  routeGet?: () => RouteRecord | null;
  routeGetCurrentStep?: () => (RouteStep & { instruction?: string; distanceMeters?: number }) | null;
  /** The same as the record's own, on pages that keep it apart. */
  _distanceToManeuverM?: number;
  navStopRoute?: () => unknown;
  mapRecenter?: () => void;
  rerouteController?: { silentRerouteFromGps(fix: RerouteFix, trigger: string, metres: number): Promise<RerouteOutcome> };

  voiceSpeak?: (line: string) => void;
  _lastSpokenText?: string;
  hudShowToast?: (text: string) => void;
  eyeWaveform?: { setStatus(mode: string): void; setEyeGlowState?(mode: string): void };
  eyeListenPause?: (reason: string) => void;
  eyeListenResume?: () => void;
  eyeListeningStatus?: () => { enabled?: boolean };
  eyeListenStart?: () => void;

  screenShow?: (name: string) => void;
  closePanels?: () => void;
  setTransportMode?: (mode: string) => void;
  transportMode?: string;
  /** Its seconds count from when the driver has been told. */
  sosTrigger?: (isTold?: Promise<unknown>) => unknown;
  store?: {
    getPlaces?(): SavedPlace[];
    getHome?(): SavedPlace | null;
    getWork?(): SavedPlace | null;
    getRecent?(): unknown[];
  };
  searchQuery?: (query: string) => unknown;
  searchSelectPlace?: (place: unknown) => void;
  /** Sets out on the way that the driver is looking at. */
  searchStartDrive?: () => Promise<boolean>;
  _searchRoutesReadyAt?: number;
  /** A page with screens begins the first instruction with the greeting. Whoever no longer wants to go there keeps their way. */
  searchExecuteAutoNav?: (place: Destination, greeting?: string, isWanted?: () => boolean) => Promise<unknown>;
  _eyeAutoNav?: boolean;

  hazardOpen?: () => void;
  /** Ends the report that lies open; false when none does. */
  hazardPutAway?: () => boolean;
  cameraOpen?: () => void;
  hazardSubmit?: (type: string) => void;
  hazardSubmitFromVoice?: (type: string) => void;
  classifyHazardText?: (text: string) => string | null;
  captureEvidence?: () => void;
  correctSpeedLimit?: (mph: number, heard: { sourceType: 'voice'; transcript: string }) => boolean | void;
  trafficControls?: Array<{ type?: string; bearing?: number; lat: number; lng: number }>;
  trafficStopStart?: (trigger: string) => void;

  musicCenterOpen?: () => void;
  musicPlay?: () => void;
  musicPause?: () => void;
  musicNext?: () => void;
  musicPrev?: () => void;
  /** False when there is none of that name, or nothing in it. */
  musicPlayPlaylist?: (playlist: string) => unknown;
  audioFocus?: { releaseFocus(channel: string): void };
  contactsPageOpen?: () => void;
  getTrustedContacts?: () => Array<{ name?: string }>;
  msgCenterOpen?: () => void;
  openSyncCenter?: () => unknown;
  guideEnable?: () => void;
  guideDisable?: () => void;
  profile?: { data?: { name?: string; preferredName?: string } };

  // The Eye's own.
  prefSet?: (key: string, value: unknown) => void;
  guidanceSpeaks?: (isOn: boolean) => void;
  eyeCommand?: (text: string) => unknown;
  isEyeCommand?: (text: string) => boolean;
  /** Asks whether somebody needs help, before anything else. */
  offerHelp?: () => void;
  msgCenterHandleVoice?: (text: string) => unknown;
  eyeDo?: (text: string, options?: { source: string }) => Promise<unknown>;
  eyeNavigateTo?: (destination: string) => Promise<unknown>;
  eyeListenOnce?: (answer: (words: string) => void) => void;
  eyeCapabilityCoreV1?: { version: string; capabilitiesText(): string };
  eyeCapabilities?: Record<string, { available: boolean; commands: string[] }>;
  eyeVisionHook?: (label: string, confidence: number, meta?: unknown) => void;
  eyeStatus?: () => Record<string, boolean>;
  eyePassiveHazardCheck?: (transcript: string) => void;
  getPilotName?: () => string | null;
  pilotGreeting?: () => string;
  eyeWhatCanIDo?: () => string[];
  lastMicTranscriptV53?: string;
  _eyeMuted?: boolean;
  _eyeSpeechHoldTimer?: ReturnType<typeof setTimeout>;
  _lastPassiveIntent?: string | null;
  _lastPassiveHazardPrompt?: number;
  _lastVisionLabel?: unknown;
  _greetedThisSession?: boolean;
  _pilotNameOverride?: string;
  _guideEnabled?: boolean;
  _gpsSubscribers?: Array<(fix: GpsFix) => void>;
}

/** The shared namespace as the Eye knows it. */
export const app = () => kt2() as AppMembers & Record<string, unknown>;

interface PageMembers {
  ktBubble?: (text: string, ms?: number) => void;
  ktBubbleClear?: () => void;
  ktSpeak?: (line: string) => void;
  ktSearchGeocode?: (query: string, lat?: number, lng?: number) => Promise<{ features: Feature[] }>;
  KTVisionSceneMemory?: SceneFrame[];
  KTVision?: { lastDetections?: SceneFrame['predictions']; detectOnce?: () => unknown };
  KTCameraBrokerV20?: {
    live(): boolean;
    ensure(options: { reason: string; force: boolean }): Promise<unknown>;
    getState(): { owner: string };
    stop(reason: string): void;
  };
  KTState?: { view: string; speedMph: number };
  KT2_PROFILE_BOOTSTRAP?: { name?: string; preferredName?: string };
  currentDeviceId?: () => string;
  KTEye?: { readMessages?: () => Promise<number>; hasJustSent?: () => boolean };
  ktAskKorvelEye?: (text: string) => unknown;
}

/** What a page offers under names of its own. */
export const page = () => window as unknown as PageMembers;
