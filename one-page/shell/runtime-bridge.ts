/*
 * Connects the page to a runtime that lies in window.KT and publishes the link as kt2().bridge.
 * When the page is ready, the parts found go into hooks and the names of the others into missing.
 * Callers reach a part through call, get and isAvailable, while two loops copy figures into the
 * page: one on every frame for speed and route, one on a timer for the eye's state. Nothing stops
 * these loops while the page lives.
 */
import { byId } from '../../browser/dom.ts';
import { kt2 } from '../../browser/kt2.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { own } from '../../lib/own.ts';

const PARTS = [
  'gps',
  'map',
  'route',
  'ar',
  'hud',
  'korvelEye',
  'search',
  'settings',
  'audio',
  'hazard',
  'voiceCommand',
  'stats',
  'profile',
] as const;
type PartName = (typeof PARTS)[number];
type Part = Record<string, unknown>;

const EYE_POLL_MS = 500;

export interface RuntimeBridge {
  runtimeDetected: boolean;
  /** The parts found, and the names of those that aren't there. */
  hooks: Partial<Record<PartName, Part>>;
  missing: string[];
  call(hook: string, method: string, ...given: unknown[]): Promise<unknown>;
  get(hook: string, property: string): unknown;
  isAvailable(hook: string): boolean;
}

const inHud = (name: string, selector = '') => document.querySelector<HTMLElement>(`[data-hud="${name}"] ${selector}`);
const write = (element: HTMLElement | null, text: string) => {
  // Comparing first spares the page a change on each frame while the figure stays the same.
  if (element && element.textContent !== text) element.textContent = text;
};

/** Copies the runtime's figures into the page on every frame. */
function showFigures({ gps, route }: RuntimeBridge['hooks']): void {
  // The elements are looked up once, so they must be in the page by now, and one that is replaced
  // later is no longer filled.
  const speedValue = inHud('speed', '.kt-speed-value');
  const limitSign = document.querySelector<HTMLElement>('[data-hud="speedlimit"]');
  const limitValue = byId('ktLimitVal') ?? limitSign;
  const [eta, distance, remaining] = ['eta', 'distance', 'remaining'].map((name) => inHud(name, '.kt-eta-value'));
  const fill = inHud('progress', '.kt-progress-fill');
  const show = () => {
    // Read from the part on each frame; taken out once before the loop, the values would never
    // change.
    const { speed, speedLimit } = gps as { speed?: number; speedLimit?: number };
    // A speed of 0 is shown, and 54.6 appears as 55. Without a speed the last figure stays.
    if (speed !== undefined && speed !== null) write(speedValue, String(Math.round(speed)));
    // A missing or zero limit leaves the sign as it was.
    if (limitSign && Number.isFinite(speedLimit) && speedLimit! > 0) {
      write(limitValue, String(Math.round(speedLimit!)));
      limitSign.dataset['available'] = 'true';
      // The unrounded speed is compared: 50.4 at a limit of 50 reads 50 and still counts as over.
      limitSign.classList.toggle('kt-speed-limit-over', (speed ?? 0) > speedLimit!);
    }
    if (route) showRoute(route);
    requestAnimationFrame(show);
  };
  const showRoute = (part: Part) => {
    const { eta: arrival, distanceRemaining, progressPercent } = part as {
      eta?: { time?: string; minutes?: number };
      distanceRemaining?: { value: unknown; unit: unknown };
      progressPercent?: number;
    };
    if (arrival) {
      write(eta!, arrival.time || '--:--');
      write(remaining!, `${arrival.minutes} min`);
    }
    if (distanceRemaining) write(distance!, `${String(distanceRemaining.value)} ${String(distanceRemaining.unit)}`);
    if (fill && progressPercent !== undefined) fill.style.width = `${progressPercent}%`;
  };
  requestAnimationFrame(show);
}

function showEye(eye: Part): void {
  const status = document.querySelector<HTMLElement>('[data-hud="eye-status"]');
  setInterval(() => {
    const { state, active } = eye as { state?: string; active?: boolean };
    // The state may come later, so the timer goes on and looks again.
    if (!status || !state) return;
    status.dataset['state'] = state;
    status.classList.toggle('active', active === true);
  }, EYE_POLL_MS);
}

/** Lets the page work with an older runtime beside it, where there was one before this script. */
export function installRuntimeBridge(): void {
  // Taken at installation and not when the page is ready, so a KT object created in between is not
  // found.
  const runtime = (window as { KT?: Record<string, Part | undefined> }).KT;
  const hookOf = (hook: string) => own(bridge.hooks, hook);
  // Returning never lets the compiler treat the part as present after the ?? in call.
  const fail = (message: string): never => {
    console.warn('[KT2] Bridge call failed:', message);
    throw new Error(message);
  };
  const bridge: RuntimeBridge = {
    runtimeDetected: false,
    hooks: {},
    missing: [],
    // Being async, it reports a missing part or method as a rejected promise, never as a throw at
    // the call itself.
    async call(hook, method, ...given) {
      const part = hookOf(hook) ?? fail(`Runtime hook missing: ${hook}`);
      const member = part[method];
      // The part is passed as this, which its methods may rely on.
      return typeof member === 'function' ? Reflect.apply(member, part, given) : fail(`Runtime method missing: ${hook}.${method}`);
    },
    // Unlike call, asking for a missing part is no error and gives undefined.
    get: (hook, property) => hookOf(hook)?.[property],
    isAvailable: (hook) => hookOf(hook) !== undefined,
  };
  // Published before the parts are collected: until the page is ready, hooks is empty and each
  // call is rejected.
  kt2().bridge = bridge;
  whenReady(() => {
    if (!runtime) {
      console.warn('[KT2] No KT runtime detected. UI will operate in API-only mode.');
      bridge.missing.push('KT (entire runtime)');
      return;
    }
    bridge.runtimeDetected = true;
    console.log('[KT2] KT runtime detected. Bridging...');
    for (const name of PARTS) {
      const part = runtime[name];
      if (part) bridge.hooks[name] = part;
      else bridge.missing.push(name);
      if (part) console.log(`[KT2] Hooked: KT.${name}`);
      else console.warn(`[KT2] Missing hook: KT.${name}`);
    }
    // The route's figures run in the same loop as the speed, so they are copied only where there
    // is a gps part.
    if (bridge.hooks.gps) showFigures(bridge.hooks);
    if (bridge.hooks.korvelEye) showEye(bridge.hooks.korvelEye);
  });
}
