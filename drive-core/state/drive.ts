import type { LatLng } from '../../lib/geo.ts';
import type { PhoneReading } from '../../lib/gps-fix.ts';
import type { WeakSignal } from '../../lib/route/followed-route.ts';
import type { ActiveRoute, DriveDestination, RouteFeature } from './route.ts';
import type { SceneContext } from './scene.ts';

export type GuidancePhase = 'idle' | 'cruise' | 'preview' | 'prepare' | 'commit' | 'execute';
export type ArrivalPhase = 'enroute' | 'approaching' | 'arrival_zone' | 'arrived';

export interface DriveGps {
  speedMph: number;
  /** Degrees clockwise from north. */
  heading: number | null;
  lat: number | null;
  lng: number | null;
  /** Metres. */
  accuracy: number | null;
}

/** The lane to hold after an exit or merge was announced. */
export interface LaneMemory {
  side: string;
  kind: 'exit' | 'merge';
  exitNumber: string;
  routeShield: string;
  phase: string;
  updatedAt: number;
  expiresAt: number;
}

export interface LaneState {
  laneCount: number;
  preferredSide: string;
  /** Counted from the left. */
  preferredIndex: number;
  /** 0 to 1. */
  confidence: number;
  reason: 'default' | 'guidance' | 'lane_memory' | 'exit_side' | 'merge_side' | 'vision';
  phase?: string;
  updatedAt: number;
}

/** Where on the route line the driver is: the one measure of how far the next turn is, and of when it is done. */
export interface PlaceOnRoute {
  /** The waypoint at which there is something to do next. */
  waypoint: number;
  /** The one at which the road ends, or its name, that the driver is on. */
  road: number;
  /** Metres along the line. */
  alongM: number;
  /** By road; infinite when nobody knows. */
  toWaypointM: number;
  /** Set while the phone knows only roughly where it is. */
  weakSignal: WeakSignal | null;
  leftM: number;
}

export interface HazardConfirmation {
  type: string;
  gps: DriveGps;
  time: number;
  source: 'driver_confirmed';
}

export interface DiagnosticsEntry {
  /** ISO 8601. */
  t: string;
  mod: string;
  msg: string;
  data: object;
}

/** All that the page knows of the drive. Times are in ms since the epoch. */
export interface DriveState {
  audioEnabled: boolean;
  eyeMuted: boolean;
  /** The AR view has been opened. */
  arActive: boolean;
  navigating: boolean;
  /** Silent; has no way back but a new page. */
  safetyMode: boolean;
  gps: DriveGps;
  /** What the phone told last, null for what it didn't tell. */
  reading: PhoneReading | null;
  route: ActiveRoute | null;
  /** The recommended one first. */
  routeOptions: RouteFeature[];
  activeRouteCoords: LatLng[];
  place: PlaceOnRoute | null;
  stableHeading: number | null;
  selectedRouteIndex: number;
  routeLoading: boolean;
  environment: {
    outdoorReady: boolean;
    lastReadyAt: number | null;
    /** Kept until the driver is outdoors. */
    pendingDest: DriveDestination | null;
    notified: boolean;
  };
  vision: {
    last: SceneContext | null;
    lastAt: number | null;
    busy: boolean;
    /** Pictures of the road may leave the phone. */
    enabled: boolean;
  };
  /** Trust, 0 to 1. */
  fused: { roadConfirmed: boolean; hudAllowed: boolean; positionConfidence: number; routeConfidence: number };
  guidance: {
    phase: GuidancePhase;
    lastPhase: GuidancePhase | null;
    lastSpokenAt: number;
    nextInstruction: string | null;
    laneAdvice: string | null;
    currentInstruction?: string;
    currentStreet?: string | null;
    distanceText?: string;
    etaText?: string;
    maneuverLabel?: string;
    _lastGoodInstruction?: string;
    lastSpeakKey?: string;
    laneMemory?: LaneMemory | null;
    laneModel?: LaneState | null;
    copilotAction?: unknown;
  };
  reroute: {
    /** 0 while nobody knows yet where a drive is gone on with. */
    offRouteSince: number | null;
    lastRerouteAt: number;
    active: boolean;
    /** Nobody answered the last time, and the driver is still off the route. */
    hasNoConnection: boolean;
    /** A new way has been found since the driver was last on one: who keeps off that as well, on a ship maybe, reads it all the same. */
    hasNewWay: boolean;
    /** The driver has yet to hear that there is a new way: its first turn waits for that. */
    hasNews: boolean;
  };
  arrival: { phase: ArrivalPhase; announced: boolean; frontageSeen: boolean; entranceSeen: boolean };
  hazard: { lastCandidate: string | null; lastAskedAt: number; confirmed: HazardConfirmation[] };
  diag: DiagnosticsEntry[];
  /** The driver chose the map with the core's own map button. */
  mapActive?: boolean;
  voiceRouteDest?: DriveDestination;
  openDriveIntent?: { minutes: number; maxMinutes: number; requestedAt: number; voice: true };
  korvelRouteVoiceRequested?: boolean;
}

const record: DriveState = {
  audioEnabled: true,
  eyeMuted: false,
  arActive: false,
  navigating: false,
  safetyMode: false,
  gps: { speedMph: 0, heading: null, lat: null, lng: null, accuracy: null },
  reading: null,
  route: null,
  routeOptions: [],
  activeRouteCoords: [],
  place: null,
  stableHeading: null,
  selectedRouteIndex: 0,
  routeLoading: false,
  environment: { outdoorReady: false, lastReadyAt: null, pendingDest: null, notified: false },
  vision: { last: null, lastAt: null, busy: false, enabled: false },
  fused: { roadConfirmed: false, hudAllowed: false, positionConfidence: 0, routeConfidence: 0 },
  guidance: { phase: 'idle', lastPhase: null, lastSpokenAt: 0, nextInstruction: null, laneAdvice: null },
  reroute: { offRouteSince: null, lastRerouteAt: 0, active: false, hasNoConnection: false, hasNewWay: false, hasNews: false },
  arrival: { phase: 'enroute', announced: false, frontageSeen: false, entranceSeen: false },
  hazard: { lastCandidate: null, lastAskedAt: 0, confirmed: [] },
  diag: [],
};

export type ReadonlyDrive = { readonly [K in keyof DriveState]: Readonly<DriveState[K]> };

/** For everyone to read. Groups keep their identity, so what is held on to stays current. */
export const drive: ReadonlyDrive = record;

/** The fields of which a module is an owner, to write: `const mine = own('gps')`. Whoever looks for a field's owners finds them by this. */
export const own = <K extends keyof DriveState>(..._fields: K[]): Pick<DriveState, K> => record;

declare global {
  interface Window {
    S?: DriveState;
    KTState?: DriveState;
  }
}

export function publishDrive(): void {
  window.S = window.KTState = record;
}
