/*
 * Picks the map or the Eye anew on every tick. Position updates, guidance and a timer all lead to
 * `tick`, which drops calls that come too soon after the last. It takes a snapshot of the route,
 * lets `chooseSurface` decide, fits the decision to the driver's own choice, and then stores the
 * hold and shows the surface. The module's one `state` carries the hold, the latest guidance and
 * the last applied surface from tick to tick, so the order of steps within a tick matters.
 */
import { kt2 } from '../browser/kt2.ts';
import { markPage } from '../browser/page/page-marks.ts';
import { whenReady } from '../browser/page/ready.ts';
import type { GuidanceTick } from '../lib/guidance/guidance-packet.ts';
import { driversChoice, rememberChoice } from '../browser/drivers-choice.ts';
import { type RouteSnapshot, takeSnapshot } from './route-snapshot.ts';
import {
  chooseSurface,
  CONFIG,
  debugRecord,
  type Decision,
  enterMapHold,
  exitToEye,
  isTurnBehind,
  keepChoice,
  NO_HOLD,
  type SwitchDebug,
  switchDistances,
  type SwitchState,
} from './route-surface.ts';
import { isRouteFollowed, shownSurface } from './surface.ts';

export interface RouteSurfaceSwitch {
  version: string;
  config: typeof CONFIG;
  state: SwitchState;
  tick(source?: string): void;
  routeState(): RouteSnapshot;
  speedAwareEnterDistance(route: RouteSnapshot): number;
  speedAwareExitDistance(route: RouteSnapshot): number;
  getDebug(): SwitchDebug | null;
  forceEye(): void;
  forceMap(): void;
}

declare global {
  interface Window {
    KTRouteEyeSwitchV17?: RouteSurfaceSwitch;
  }
  interface WindowEventMap {
    'kt:maneuver:update': CustomEvent<GuidanceTick>;
  }
}

const TAG = '[KT Route Eye Switch V23]';

/**
 * This very object is also published on the window, so it is changed in place and never replaced.
 */
const state: SwitchState = {
  ...NO_HOLD,
  lastRouteActive: false,
  lastTickAt: 0,
  lastGuidance: null,
  lastAppliedSurface: null,
  lastReason: '',
  lastDebug: null,
};

/** Other modules answer these questions; one that fails counts as missing. */
function attempt<T>(read: () => T): T | undefined {
  try {
    return read();
  } catch {
    return undefined;
  }
}

function routeState() {
  const shared = kt2();
  return takeSnapshot({
    route: attempt(() => shared.routeGet?.()),
    currentStep: attempt(() => shared.routeGetCurrentStep?.()),
    nav: window.KTNav,
    shared,
    guidance: state.lastGuidance,
    isMarkedActive: isRouteFollowed(),
  });
}

/** Once the Eye is shown, the battery no longer takes it away. */
function isEyeAllowed(): boolean {
  // A missing power gate, or one that throws, counts as a yes.
  return shownSurface() === 'eye' || (attempt(() => window.KTPowerModeV18?.autoEyeAllowed()) ?? true);
}

function show({ surface, reason }: NonNullable<Decision['show']>): void {
  // All three must match to skip the call. If something else has changed the surface, the same
  // decision is applied again, and so is a call that failed while the other surface still shows.
  if (shownSurface() === surface && state.lastAppliedSurface === surface && state.lastReason === reason) return;
  state.lastAppliedSurface = surface;
  state.lastReason = reason;
  try {
    window.KTApplySurfaceBlendV15?.(surface, `route-eye-speed-v23:${reason}`);
  } catch (error) {
    console.warn(`${TAG} surface apply failed`, error);
  }
  console.log(`${TAG} surface -> ${surface}`, reason);
}

function carryOut(decision: Decision): void {
  // Must be read before `Object.assign` overwrites it, or entering and leaving the hold would go
  // unnoticed.
  const wasHeld = state.dynamicMap;
  Object.assign(state, decision.hold);
  if (!decision.show) return;
  show(decision.show);
  if (state.dynamicMap !== wasHeld) {
    console.log(`${TAG} ${wasHeld ? 'exited' : 'entered'} dynamic map`, decision.show.reason);
  }
}

/** A chosen Eye is kept for one turn, and its camera for the rest of the route. After that the driver keeps what they see. */
function letPageDecide(isRouteOver = false): void {
  if (driversChoice()?.surface !== 'eye') return;
  // If the route ends with the map in view, the choice is forgotten. In every other case the Eye
  // stays chosen, but no longer through a turn.
  rememberChoice(isRouteOver && shownSurface() === 'map' ? null : { surface: 'eye', isThroughTurn: false });
}

/** Who chose the Eye on this drive and looked at another page finds its picture again. */
function openCameraAgain(): void {
  const power = window.KTPowerModeV18;
  // Sets the flag directly, without `noteManualEyeIntent`, so no `kt:power-mode-change` goes out.
  // The gate's rules read the same object and allow the Eye and its camera from then on, even on a
  // low battery.
  if (driversChoice()?.surface === 'eye' && power) power.state.userEyeOptIn = true;
}

function force(decide: () => Decision): void {
  // The choice is dropped first and `keepChoice` is left out, so an earlier choice can't hold back
  // a forced surface. The next tick decides afresh.
  rememberChoice(null);
  carryOut(decide());
}

function tick(): void {
  const now = Date.now();
  const since = now - state.lastTickAt;
  // A phone's clock may be set back.
  if (since >= 0 && since < CONFIG.tickMinMs) return;
  state.lastTickAt = now;
  const route = routeState();
  // A route marked active but without steps counts as none, so losing the steps also ends it
  // below.
  const isActive = route.active && route.steps.length > 0;
  // Comes before `isEyeAllowed` is asked, since it may set the flag which that answer depends on.
  if (isActive && !state.lastRouteActive) openCameraAgain();
  const decision = chooseSurface(route, state, isEyeAllowed());
  // Comes before `driversChoice()` is read again on the next line, so a choice that ends with this
  // turn no longer binds this tick.
  if (isTurnBehind(route, state, decision)) letPageDecide();
  carryOut(keepChoice(decision, driversChoice()));
  if (state.lastRouteActive && !isActive) {
    letPageDecide(true);
    console.log(`${TAG} route inactive/reset`);
  }
  // Stays below both comparisons: set earlier, it would hide the start and the end of a route.
  state.lastRouteActive = isActive;
  state.lastDebug = debugRecord(route, state, shownSurface(), isEyeAllowed(), decision.outcome);
}

function onGuidance({ detail }: CustomEvent<GuidanceTick>): void {
  // Kept even if `tick` returns at once for coming too soon; the next tick then works with it.
  state.lastGuidance = detail;
  tick();
}

/** While a route is followed, decides which surface the driver sees. */
export function installRouteSurfaceSwitch(): void {
  markPage(
    'KT_ROUTE_EYE_SWITCH_AUTHORITY_V17',
    'KT_ROUTE_EYE_SPEED_AUTHORITY_V23',
    'KT_ROUTE_EYE_GUIDANCE_DISTANCE_V24',
    'KT_ROUTE_STATE_BRIDGE_AWARE_V25',
    'KT_ROUTE_SWITCH_DEBUG_FIX_V25_1',
    'KT_ROUTE_SWITCH_TIMING_V28',
    'KT_ROUTE_DEBUG_UI_REMOVED_V25_2',
  );
  whenReady(() => {
    // The list may not exist yet, so whoever comes first creates it.
    (kt2()._gpsSubscribers ??= []).push(() => tick());
    window.addEventListener('kt:gps', tick);
    window.addEventListener('kt:guidance:tick', onGuidance);
    // A host page's own guidance.
    window.addEventListener('kt:maneuver:update', onGuidance);
    // Keeps decisions coming when neither positions nor guidance arrive.
    setInterval(tick, CONFIG.fallbackTickMs);
    window.KTRouteEyeSwitchV17 = {
      version: 'V28_CITY_300_800_HIGHWAY_QUARTER_HALF',
      config: CONFIG,
      state,
      tick,
      routeState,
      speedAwareEnterDistance: (route) => switchDistances(route).enterM,
      speedAwareExitDistance: (route) => switchDistances(route).exitM,
      getDebug: () => state.lastDebug,
      // Forcing the Eye still passes on whether it is allowed, while forcing the map asks nothing
      // of the battery.
      forceEye: () => force(() => exitToEye(isEyeAllowed(), 'manual-force-eye')),
      forceMap: () => force(() => enterMapHold(routeState(), 'manual-force-map')),
    };
    console.log(`${TAG} installed`, CONFIG);
  });
}
