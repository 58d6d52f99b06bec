/*
 * Gathers the driver's place, motion and route, with the app's abilities, into one plain object at
 * the moment of the call. Readings come from the shared app object, falling back from source to
 * source, so a missing member leaves a gap in the snapshot instead of stopping it.
 */
import { kt2 } from '../../browser/kt2.ts';
import { driverPlace } from '../../browser/weak-signal.ts';
import { storedPilotName } from './pilot.ts';

export const CORE = 'korvel-eye-capability-core-v50';

/** A member that fails is as good as none. */
function attempt<T extends object>(read: () => T | null | undefined): Partial<T> {
  // An absent member yields undefined, which ends as the same empty object a throw gives, so
  // callers read fields without checks.
  try {
    return read() ?? {};
  } catch {
    return {};
  }
}

/**
 * Number(null) is 0, so null is turned away first, or a missing latitude would read as 0 degrees.
 * '51.5' gives 51.5 and 'abc' gives null.
 */
const number = (value: unknown) => (value !== null && value !== undefined && Number.isFinite(Number(value)) ? Number(value) : null);

/** Where the driver is and what the app can do, as every question to the co-pilot service tells it. */
export function eyeContextSnapshot<Extra extends object>(extra?: Extra) {
  const shared = kt2();
  // The first fix present is taken whole, so lat and lng belong together.
  const fix = driverPlace() ?? shared.displayPosition ?? shared.rawGpsPosition;
  const route = attempt(() => shared.routeGet?.());
  const step = attempt(() => shared.routeGetCurrentStep?.());
  const isActive = Boolean(shared.ktRouteActive || route.active);
  // Without an active route the destination is withheld, even if the route object still names one.
  const destination = isActive ? route.destination : null;
  return {
    source: CORE,
    timestamp: new Date().toISOString(),
    profileName: storedPilotName() || shared._pilotNameOverride || '',
    lat: number(fix?.lat),
    lng: number(fix?.lng),
    speed: shared.currentSpeedMph ?? (fix as { speedMph?: number } | undefined)?.speedMph ?? fix?.speed ?? null,
    heading: shared.activeHeading ?? shared.compassHeading ?? shared.phoneBearing ?? null,
    road: shared.currentRoadName ?? null,
    surface: shared.currentSurface ?? null,
    routeActive: isActive,
    destination: destination?.name || destination?.address || (isActive && shared.currentDestination) || null,
    nextInstruction: step.instruction ?? step.name ?? step.maneuver ?? null,
    distanceToNextTurn: step.distance ?? step.distanceMeters ?? null,
    voice: attempt(() => shared.eyeListeningStatus?.()),
    power: shared.powerMode ?? null,
    capabilities: {
      canSpeak: Boolean(shared['eyeSpeak'] ?? shared.voiceSpeak),
      canListen: Boolean(shared.eyeListenStart ?? shared.eyeListenOnce),
      canOpenHazard: Boolean(shared.hazardOpen),
      canOpenCamera: Boolean(shared.cameraOpen),
      canNavigateSearch: Boolean(shared.searchSelectPlace ?? shared.eyeNavigateTo),
      hasRouteState: Boolean(shared.routeGet),
    },
    ...extra,
  };
}
