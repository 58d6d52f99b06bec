/*
 * Keeps a second copy of the drive's state, so that readers can take it as one snapshot and
 * listeners hear of updates. mirrorFromS collects the live values through fromDrive and hands them
 * to update, which merges them, stamps the time and calls the listeners. Data flows one way:
 * nothing here writes to the drive, and the copy stays as it was until update, mirrorFromS or
 * reset runs. installNavState puts the mirror on window together with functions for checking it
 * from the console.
 */
import { hasPosition } from '../../lib/geo.ts';
import { note } from './diagnostics.ts';
import { drive, type ReadonlyDrive } from './drive.ts';
import type { DriveDestination } from './route.ts';

interface Navigation {
  active: boolean;
  loading: boolean;
  destination: DriveDestination | null;
  waypointIndex: number;
  waypointCount: number;
  currentInstruction: string | null;
  nextInstruction: string | null;
  /**
   * fromDrive sets neither this nor the two texts below, so mirroring leaves them as they were;
   * they change through a patch given to update() or through reset().
   */
  distanceToManeuverM: number | null;
  distanceText: string;
  etaText: string;
  phase: string;
}

type Mirrored = Pick<
  ReadonlyDrive,
  'gps' | 'route' | 'routeOptions' | 'activeRouteCoords' | 'selectedRouteIndex' | 'guidance' | 'fused' | 'reroute' | 'arrival' | 'hazard'
>;

interface NavData extends Mirrored {
  mode: 'navigating' | 'map' | 'ar' | 'idle';
  navigation: Navigation;
  lane: unknown;
}

export interface NavSnapshot extends NavData {
  version: number;
  updatedAt: number;
}

/**
 * Object groups may be given in part, while arrays and values that can be null must be given
 * whole. This has to agree with OVERLAID: a group missing there would lose the fields that a
 * partial patch leaves out.
 */
type Patch = {
  [K in keyof NavData]?: NavData[K] extends readonly unknown[]
    ? NavData[K]
    : NavData[K] extends object
      ? Partial<NavData[K]>
      : NavData[K];
};
type Listener = (snapshot: NavSnapshot, reason: string) => void;

const NO_NAVIGATION: Navigation = {
  active: false,
  loading: false,
  destination: null,
  waypointIndex: 0,
  waypointCount: 0,
  currentInstruction: null,
  nextInstruction: null,
  distanceToManeuverM: null,
  distanceText: '',
  etaText: '',
  phase: 'idle',
};

/** In a patch, these are laid over what is there; all others take its place. */
const OVERLAID = new Set(['gps', 'navigation', 'guidance', 'fused', 'reroute', 'arrival', 'hazard']);

/**
 * The mode is picked in a fixed order: with navigating and mapActive both set it is 'navigating',
 * and 'ar' needs both of them unset. Without KTWaypoints the index and count are 0 and the current
 * instruction is null; an empty instruction gives way to the waypoint's name.
 */
function fromDrive(): Patch {
  const waypoints = window.KTWaypoints;
  const current = waypoints?.current();
  return {
    mode: drive.navigating ? 'navigating' : drive.mapActive ? 'map' : drive.arActive ? 'ar' : 'idle',
    gps: drive.gps,
    route: drive.route,
    routeOptions: drive.routeOptions,
    activeRouteCoords: drive.activeRouteCoords,
    selectedRouteIndex: drive.selectedRouteIndex,
    navigation: {
      active: drive.navigating,
      loading: drive.routeLoading,
      destination: drive.route?.dest ?? null,
      waypointIndex: waypoints?._idx ?? 0,
      waypointCount: waypoints?._wps.length ?? 0,
      currentInstruction: current?.instruction || current?.name || null,
      nextInstruction: drive.guidance.nextInstruction,
      phase: drive.guidance.phase,
    },
    guidance: drive.guidance,
    fused: drive.fused,
    reroute: drive.reroute,
    arrival: drive.arrival,
    hazard: drive.hazard,
    lane: window.KTLaneModel?.state ?? null,
  };
}

/** What the drive looked like at one moment, for readers that want it whole. */
function createNavState() {
  // Groups are copied one level deep, so changing a field of a snapshot's gps does not reach the
  // mirror. The route and the arrays are the very objects that the mirror holds, so readers must
  // not change them.
  const snapshot = (): NavSnapshot => ({
    version: mirror.version,
    updatedAt: mirror.updatedAt,
    mode: mirror.mode,
    gps: { ...mirror.gps },
    route: mirror.route,
    routeOptions: mirror.routeOptions,
    activeRouteCoords: mirror.activeRouteCoords,
    selectedRouteIndex: mirror.selectedRouteIndex,
    navigation: { ...mirror.navigation },
    guidance: { ...mirror.guidance },
    fused: { ...mirror.fused },
    reroute: { ...mirror.reroute },
    arrival: { ...mirror.arrival },
    lane: mirror.lane,
    hazard: { ...mirror.hazard },
  });

  const mirror = {
    version: 1,
    updatedAt: Date.now(),
    mode: 'idle' as NavData['mode'],
    gps: { ...drive.gps },
    route: null as NavData['route'],
    routeOptions: [] as NavData['routeOptions'],
    activeRouteCoords: [] as NavData['activeRouteCoords'],
    selectedRouteIndex: 0,
    navigation: { ...NO_NAVIGATION },
    guidance: { ...drive.guidance },
    fused: { ...drive.fused },
    reroute: { ...drive.reroute },
    arrival: { ...drive.arrival },
    hazard: { ...drive.hazard },
    lane: null as unknown,
    listeners: [] as Listener[],

    snapshot,
    get: snapshot,
    // The returned function removes by identity, so one call also drops a second registration of
    // the same listener.
    subscribe(listener: Listener): () => void {
      if (typeof listener !== 'function') return () => {};
      mirror.listeners.push(listener);
      return () => void (mirror.listeners = mirror.listeners.filter((other) => other !== listener));
    },
    emit(reason: string): void {
      const seen = snapshot();
      // Runs over a copy because subscribe pushes into the live array: a listener added during the
      // round waits for the next one. One that throws is noted, and the rest still get their turn.
      for (const listener of [...mirror.listeners]) {
        try {
          listener(seen, reason);
        } catch (error) {
          note('NAV_STATE', 'listener failed', { error: String(error), reason });
        }
      }
    },
    update(patch: Patch = {}, reason = 'manual'): NavSnapshot {
      for (const [key, value] of Object.entries(patch)) {
        const before = mirror[key as keyof NavData] as object;
        // If navigation holds waypointIndex 2 and waypointCount 5, a patch with only waypointIndex
        // 3 leaves the count at 5. A patch for route replaces it whole, and null clears it.
        Object.assign(mirror, { [key]: OVERLAID.has(key) ? { ...before, ...(value as object) } : value });
      }
      // Stamped before emit, which takes its snapshot at once, so that listeners see the new time.
      mirror.updatedAt = Date.now();
      mirror.emit(reason);
      return snapshot();
    },
    mirrorFromS: (reason = 'mirror') => mirror.update(fromDrive(), reason),
    // Clears the mirror alone: the next mirrorFromS brings back whatever the drive still holds.
    // Position, guidance, fused values, hazard and lane are not in the patch and keep their
    // values.
    reset: (reason = 'reset') =>
      mirror.update(
        {
          mode: 'idle',
          route: null,
          routeOptions: [],
          activeRouteCoords: [],
          selectedRouteIndex: 0,
          navigation: { ...NO_NAVIGATION },
          reroute: { offRouteSince: null, lastRerouteAt: 0, active: false, hasNoConnection: false, hasNewWay: false },
          arrival: { phase: 'enroute', announced: false, frontageSeen: false, entranceSeen: false },
        },
        reason,
      ),
  };
  return mirror;
}

export type NavStateMirror = ReturnType<typeof createNavState>;

const MISSING = 'KT_NAV_STATE missing';

function statusLine(): string {
  if (!window.KT_NAV_STATE) return MISSING;
  try {
    // Mirrors afresh before reading, so asking for the status also notifies the listeners. With no
    // waypoints the last part reads wp=0/0.
    const { mode, navigation, route } = window.KT_NAV_STATE.mirrorFromS('server_visible_check');
    const waypoint = `${navigation.waypointIndex}/${navigation.waypointCount}`;
    return `KT_NAV_STATE OK | mode=${mode} | nav=${navigation.active} | route=${Boolean(route)} | wp=${waypoint}`;
  } catch (error) {
    return `KT_NAV_STATE ERROR | ${String(error)}`;
  }
}

/**
 * Mirrors and notifies like statusLine, but catches nothing, so an error on the way reaches the
 * caller.
 */
function statusTable() {
  if (!window.KT_NAV_STATE) return { ok: false, error: MISSING };
  const { version, mode, navigation, gps, route, updatedAt } = window.KT_NAV_STATE.mirrorFromS('manual_check');
  const table = {
    ok: true,
    version,
    mode,
    navigating: navigation.active,
    gpsReady: hasPosition(gps),
    hasRoute: Boolean(route),
    waypointIndex: navigation.waypointIndex,
    waypointCount: navigation.waypointCount,
    instruction: navigation.currentInstruction,
    updatedAt: new Date(updatedAt).toISOString(),
  };
  console.table(table);
  return table;
}

export function installNavState(): void {
  // A second call would start a new mirror without listeners; earlier subscribers would stay with
  // the old one.
  const mirror = (window.KT_NAV_STATE = createNavState());
  window.ktNavState = () => mirror.mirrorFromS('manual_console');
  window.ktNavStateServerCheck = statusLine;
  window.ktNavStateCheck = statusTable;
}
