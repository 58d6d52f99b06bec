/*
 * Turns loosely shaped guidance results into banner text, a navigation state and spoken lines. An
 * update flows through updateFromGuidance: the maneuver is picked out, its index noted, a phase
 * chosen from distance and speed, a banner built for that phase, the state set, and the result
 * published before anything is spoken. The helpers above the class keep no state and turn absent
 * fields into empty strings, which later steps leave out. What lasts between updates lives in the
 * class: the current banner and state, the last index and the last voice key.
 */
import { announce } from '../browser/events.ts';
import { kt2 } from '../browser/kt2.ts';
import { deedIn } from '../lib/guidance/maneuver-wording.ts';
import { FEET_PER_METRE, METRES_PER_MILE } from '../lib/units.ts';

/*
 * A navigation state machine for host pages: fed with the current maneuver it keeps a banner, publishes a snapshot and
 * speaks once for each phase. The map page itself is guided by the guidance engine and leaves it idle.
 */

const STATES = [
  'IDLE',
  'FREE_DRIVE',
  'ROUTE_PREVIEW',
  'NAV_ACTIVE',
  'MANEUVER_APPROACH',
  'MANEUVER_EXECUTE',
  'POST_MANEUVER_RECOVERY',
  'OFF_ROUTE',
  'REROUTING',
  'ARRIVED',
] as const;
type State = (typeof STATES)[number];

const ARROWS = { straight: '↑', left: '↰', right: '↱', exit: '⇢', merge: '⤴', roundabout: '⟳', uturn: '⤺' };
type Arrow = keyof typeof ARROWS;

type Fields = Record<string, unknown>;

/**
 * An empty string in a field means there is nothing to show for it, and renderBanner leaves it
 * out.
 */
interface Banner {
  title: string;
  primary: string;
  /** Which lane to take. */
  secondary: string;
  distance: string;
  arrow: string;
}

export interface NavigationSnapshot {
  state: State;
  banner: Banner | null;
  maneuver: Fields | null;
  lane: unknown;
  updatedAt: number;
}

/**
 * The values mile and halfmile come up on highways only, city_prepare only off them; the other
 * three are shared.
 */
type Phase = 'cruise' | 'mile' | 'halfmile' | 'city_prepare' | 'final' | 'execute';

/**
 * Null and undefined become an empty string, and a number becomes its digits, so an exit number of
 * 12 can be joined into text.
 */
const clean = (value: unknown) => String(value ?? '').replace(/\s+/g, ' ').trim();
/**
 * Anything that isn't an object becomes an empty one, so that looking up a name gives undefined
 * instead of throwing.
 */
const fields = (value: unknown): Fields => (value !== null && typeof value === 'object' ? (value as Fields) : {});
/** The first of these fields that says something. */
const first = (from: Fields, ...names: string[]) => names.map((name) => clean(from[name])).find(Boolean) ?? '';

/**
 * Feet below 1000 m, miles from there on, with one decimal up to about ten miles: 100 gives "328
 * ft", 1000 gives "0.6 mi", 20000 gives "12 mi". Anything but a finite number of at least zero
 * gives an empty string, which callers take as "no distance known".
 */
export function formatDistance(metres: unknown): string {
  if (typeof metres !== 'number' || !Number.isFinite(metres) || metres < 0) return '';
  if (metres < 1000) return `${Math.round(metres * FEET_PER_METRE)} ft`;
  return `${(metres / METRES_PER_MILE).toFixed(metres < 16_093 ? 1 : 0)} mi`;
}

/**
 * The first half must match the whole text, so "turn left" says nothing but "turn left onto elm
 * street" is kept. The second half matches a beginning, whatever follows the distance. Both expect
 * cleaned lower-case text.
 */
const SAYS_NOTHING =
  /^(|continue on the road|start onto the road|proceed forward|arrive onto the road|start your route|head|turn left|turn right|continue|start)$|^continue for [\d.]+ ?(mile|miles|ft|feet)\b/;
const isBadInstruction = (text: string) => SAYS_NOTHING.test(clean(text).toLowerCase());

/**
 * Lanes are counted from 1 at the left. The lane data may come wrapped in a `lane` field or bare,
 * and without usable lane numbers the text that came with it is used.
 */
export function humanLaneText(result: unknown): string {
  const lane = fields(fields(result)['lane'] ?? result);
  const given = Array.isArray(lane['allowedLanes']) ? lane['allowedLanes'] : [];
  // The filter makes a copy, so sorting leaves the caller's array alone. The comparison has to be
  // numeric, as the default order would put 10 before 2.
  const lanes = given.filter((one): one is number => Number.isFinite(one)).sort((a, b) => a - b);
  // A missing or unreadable count becomes 0, which skips the tests by position and ends in the
  // general wording.
  const total = Number(lane['totalLanes'] ?? lane['lanes'] ?? lane['laneCount']) || 0;
  const [min, max] = [lanes[0], lanes.at(-1)];
  const middle = Math.ceil(total / 2);
  if (min === undefined || max === undefined) {
    const text = first(lane, 'instruction', 'laneText', 'guidance');
    const side = /(right|left) lane/i.exec(text)?.[1] ?? (/middle|center lane/i.test(text) ? 'center' : '');
    // Lane numbers are cut from the text when no side can be read from it.
    return side ? `Stay in the ${side.toLowerCase()} lane` : text.replace(/use lanes? \d+(?:\s*,\s*\d+)*/i, '').trim();
  }
  if (total >= 2) {
    if (lanes.length === total) return 'Stay in your current lane';
    if (lanes.length === 1) {
      // Of 5 lanes the middle is 3, so lane 1 is left, 5 is right, 3 is center, and 2 or 4 is just
      // "correct".
      const side = min === 1 ? 'left' : min === total ? 'right' : total >= 3 && min === middle ? 'center' : 'correct';
      return `Stay in the ${side} lane`;
    }
    // The outer pairs must be tried before the center: lanes 1 and 2 of 4 also touch the middle,
    // which is 2, and would be called center lanes. Lanes 2 and 3 of 4 pass both pair tests by and
    // do end as center.
    if (min === 1 && max === 2) return 'Stay in the left two lanes';
    if (min === total - 1 && max === total) return 'Stay in the right two lanes';
    if (min <= middle && max >= middle) return 'Stay in the center lanes';
  }
  // Reached without a usable total, or when the lanes lie to one side of the middle without being
  // an outer pair, such as 4 and 5 of 6.
  return lanes.length > 1 ? 'Stay in the correct lanes' : 'Stay in the correct lane';
}

/**
 * The first match wins, so the order matters: "take the exit on the right" must give the exit
 * arrow, and a U-turn to the left must not become a plain left.
 */
const ARROW_WORDS: Array<[RegExp, Arrow]> = [
  [/u-?turn/, 'uturn'],
  [/roundabout|rotary/, 'roundabout'],
  [/merge/, 'merge'],
  [/exit|ramp/, 'exit'],
  [/left/, 'left'],
  [/right/, 'right'],
];

/** What the instruction says wins over what else is known of the maneuver. */
function inferArrow(maneuver: Fields): string {
  const next = fields(maneuver['next']);
  const own = first(maneuver, 'instruction', 'text', 'display', 'primary') || clean(next['instruction']);
  const all = [
    ...['modifier', 'type', 'instruction', 'text', 'display'].map((name) => maneuver[name]),
    ...['modifier', 'type', 'instruction', 'name', 'ref'].map((name) => next[name]),
  ];
  // A street may be called Left Bank Road.
  for (const text of [deedIn(own), clean(all.filter(Boolean).join(' '))]) {
    const arrow = ARROW_WORDS.find(([words]) => words.test(text.toLowerCase()))?.[1];
    if (arrow) return ARROWS[arrow];
  }
  return ARROWS.straight;
}

/**
 * Picks the phase from metres and speed, nearest zone first. At 700 m a driver at 50 mph is in
 * halfmile, while one in town is still in cruise until 244 m. Without a finite distance it is
 * cruise.
 */
export function guidancePhase(maneuver: Fields, metres: unknown, mph: number): Phase {
  if (typeof metres !== 'number' || !Number.isFinite(metres)) return 'cruise';
  // Field names count too: a maneuver with an exit number is on a highway.
  const isHighway = mph > 40 || /interstate|highway|freeway|exit|ramp|i[- ]?\d+/.test(JSON.stringify(maneuver).toLowerCase());
  if (metres <= 12) return 'execute';
  if (metres <= 91) return 'final';
  if (isHighway) return metres <= 804 ? 'halfmile' : metres <= 1609 ? 'mile' : 'cruise';
  return metres <= 244 ? 'city_prepare' : 'cruise';
}

/**
 * Nullish fallbacks let a distance of 0 count, where `||` would skip it at the very moment of the
 * turn. The value is unchecked, so those who use it test for a finite number themselves.
 */
function metresTo(maneuver: Fields): unknown {
  const next = fields(maneuver['next']);
  return (
    maneuver['distanceToNextMeters'] ?? maneuver['distanceMeters'] ?? maneuver['distance'] ?? next['distanceToNextMeters'] ?? next['distanceMeters']
  );
}

const HAS_ROUTE_NUMBER = /\b(I|US|NC|[A-Z]{2})-\d/;
const LANE_WORDS = /(right|left|center|middle) lane|(right|left) two lanes/i;

/** The route service's own words, unless they say less than the maneuver's fields. */
function primaryOf(result: Fields, maneuver: Fields, road: string): string {
  const raw = first(fields(result['instruction']), 'text', 'display', 'speak') || first(maneuver, 'instruction', 'display', 'text');
  const exit = first(maneuver, 'exit_number', 'exits', 'exit');
  const ref = first(maneuver, 'ref') || first(fields(maneuver['next']), 'ref');
  let primary = raw;
  // An exit number the instruction leaves out is worth more than its wording: "Keep right" with
  // exit 12 and destinations "Albany, Buffalo" becomes "Take Exit 12 toward Albany". Without a
  // destination the road's name is used.
  if (exit && raw && !/exit/i.test(raw)) {
    const toward = first(maneuver, 'destinations', 'destination').split(',')[0]!;
    primary = `Take Exit ${exit}${toward ? ` toward ${toward}` : road && ` onto ${road}`}`;
  } else if (ref && raw && !HAS_ROUTE_NUMBER.test(raw)) {
    // Only merging and continuing are reworded with the route number; other instructions stay as
    // given, since replacing them would lose the turn.
    const named = road && road !== ref ? `${ref} ${road}` : ref;
    if (/merge/i.test(raw)) primary = `Merge onto ${named}`;
    else if (/continue/i.test(raw)) primary = `Continue on ${named}`;
  }
  return isBadInstruction(primary) ? plainTurn(first(maneuver, 'modifier', 'type').toLowerCase(), road) : primary;
}

/** Without a road's name the turn itself is still worth saying. */
function plainTurn(way: string, road: string): string {
  const side = way.includes('left') ? 'left' : way.includes('right') ? 'right' : '';
  if (side) return `Turn ${side}${road && ` onto ${road}`}`;
  if (!road) return 'Continue forward';
  return way.includes('exit') ? `Take exit toward ${road}` : `Continue on ${road}`;
}

/**
 * Builds the banner as if no phase applied; updateFromGuidance then changes title, wording and
 * arrow to suit the phase.
 */
function buildBanner(result: Fields, maneuver: Fields, laneResult: unknown): Banner {
  const road = first(maneuver, 'roadName', 'name', 'street') || first(fields(maneuver['next']), 'name');
  const lane = fields(fields(laneResult)['lane'] ?? laneResult);
  const allowed = lane['allowedLanes'];
  // Searching the serialized object finds lane words in whichever field holds them.
  const tellsLane = (Array.isArray(allowed) && allowed.length > 0) || LANE_WORDS.test(JSON.stringify(lane));
  return {
    title: 'NEXT MANEUVER',
    primary: primaryOf(result, maneuver, road),
    secondary: tellsLane ? humanLaneText(laneResult) : clean(maneuver['laneInstruction']),
    distance: formatDistance(metresTo(maneuver)),
    arrow: inferArrow(maneuver),
  };
}

function cruiseInstruction(maneuver: Fields): string {
  const next = fields(maneuver['next']);
  const road = first(maneuver, 'name', 'roadName') || first(next, 'name', 'ref') || 'this road';
  const distance = formatDistance(metresTo(maneuver));
  return `Continue on ${road}${distance && ` for ${distance}`}`;
}

/**
 * The final full stop goes because lineFor adds its own: "Turn left." at 328 ft becomes "In 328
 * ft, turn left".
 */
function turnInstructionWithDistance(primary: string, distance: string): string {
  if (!distance) return primary || 'Continue forward';
  return `In ${distance}, ${(primary || 'continue').replace(/\.$/, '').toLowerCase()}`;
}

function log(tag: string, message: string, data?: unknown): void {
  const line = `[${tag}] ${message}${data === undefined ? '' : ` ${JSON.stringify(data).slice(0, 400)}`}`;
  const { __ktDebugLog } = window as { __ktDebugLog?: (line: string) => void };
  try {
    (__ktDebugLog ?? console.log)(line);
  } catch {
    // Nobody drives worse without a log.
  }
}

export class NavigationAuthority {
  state: State = 'IDLE';
  route: unknown = null;
  destination: unknown = null;
  maneuver: Fields | null = null;
  lane: unknown = null;
  banner: Banner | null = null;
  phase: Phase = 'cruise';
  /**
   * Remembers the last index, phase and advance handled by maybeSpeak; null lets the next one
   * through.
   */
  lastVoiceKey: string | null = null;
  lastIndex: number | null = null;
  justAdvanced = false;

  /**
   * Asking for the current state does nothing and publishes nothing, so callers with other changes
   * to show must publish themselves.
   */
  setState(target: State, reason = ''): void {
    if (!target || target === this.state) return;
    log('NAV_AUTH', `${this.state} -> ${target}`, { reason });
    this.state = target;
    this.publish();
  }

  /**
   * With only a route or only a destination the state is left alone. With both, only an idle or
   * free drive becomes active, so an approach or an arrival isn't reset.
   */
  ingestRouteState(record?: { selectedRoute?: unknown; destination?: unknown } | null): void {
    this.route = record?.selectedRoute ?? null;
    this.destination = record?.destination ?? null;
    if (!this.route && !this.destination) this.setState((kt2().currentSpeedMph ?? 0) > 3 ? 'FREE_DRIVE' : 'IDLE', 'no_destination');
    else if (this.route && this.destination && (this.state === 'IDLE' || this.state === 'FREE_DRIVE')) this.setState('NAV_ACTIVE', 'route_present');
  }

  updateFromGuidance(result?: Fields | null, laneResult: unknown = null): void {
    if (!result) return;
    // A result with neither `maneuver` nor `step` is taken to be the maneuver itself.
    const maneuver = fields(result['maneuver'] ?? result['step'] ?? result);
    const metres = metresTo(maneuver);
    this.noteIndex(maneuver['index'] ?? maneuver['stepIndex'] ?? maneuver['idx']);
    this.maneuver = maneuver;
    this.lane = laneResult;
    this.phase = guidancePhase(maneuver, metres, kt2().currentSpeedMph ?? 0);
    const banner = buildBanner(result, maneuver, laneResult);
    // Cruise wording already holds the distance, the execute phase needs none, and the phases
    // between get it put in front.
    if (this.phase === 'cruise') Object.assign(banner, { title: 'CONTINUE', primary: cruiseInstruction(maneuver), arrow: ARROWS.straight });
    else if (this.phase === 'execute') banner.title = 'TURN NOW';
    else banner.primary = turnInstructionWithDistance(banner.primary, banner.distance);
    // Must be set before setState, which publishes at once and would otherwise show the previous
    // banner under the new state.
    this.banner = banner;
    if (Number.isFinite(metres)) {
      if (this.phase === 'execute') this.setState('MANEUVER_EXECUTE', 'execute_zone');
      else if (this.phase === 'cruise') this.setState('NAV_ACTIVE', 'on_route');
      else this.setState('MANEUVER_APPROACH', 'approach_zone');
    }
    // Needed for updates that stay in the same state, where setState returns without publishing.
    this.publish();
    this.maybeSpeak(metres);
  }

  private noteIndex(index: unknown): void {
    this.justAdvanced = false;
    if (typeof index !== 'number' || index === this.lastIndex) return;
    // Only a step forward from a known index counts as an advance: 2 to 3 does; the first index
    // and a step back don't. All three clear the voice key, so the new maneuver is spoken afresh.
    this.justAdvanced = this.lastIndex !== null && index > this.lastIndex;
    this.lastVoiceKey = null;
    this.lastIndex = index;
    log('MANEUVER', 'new maneuver', { index, justAdvanced: this.justAdvanced });
  }

  maybeSpeak(metres: unknown): void {
    const { banner, maneuver } = this;
    if (!banner) return;
    const phase = guidancePhase(maneuver ?? {}, metres, kt2().currentSpeedMph ?? 0);
    // The advance is part of the key so that a close turn gets both lines: "3:final:advanced"
    // tells which road to continue on, and the next update, "3:final:normal", speaks the turn.
    const key = `${this.lastIndex}:${phase}:${this.justAdvanced ? 'advanced' : 'normal'}`;
    if (key === this.lastVoiceKey) return;
    this.lastVoiceKey = key;
    const line = this.lineFor(phase, banner);
    // Cleared only after lineFor has read it.
    this.justAdvanced = false;
    if (!line) return;
    log('AUDIO', line, { phase });
    try {
      window.ktSpeakOnce?.(line);
    } catch {
      // The banner says the same.
    }
  }

  private lineFor(phase: Phase, { primary }: Banner): string {
    // The distance is cut off: "Continue on Elm Street for 1.2 mi" is spoken as "Continue on Elm
    // Street."
    if (this.justAdvanced) return `${cruiseInstruction(this.maneuver ?? {}).replace(/ for [\d.]+ (ft|mi)$/, '')}.`;
    if (phase === 'cruise') return '';
    return phase === 'execute' ? `${primary.replace(/^next maneuver\s*/i, '')} now.` : `${primary}.`;
  }

  /** The driver keeps the guidance there is while a new route forms. */
  setRerouting(reason?: string): void {
    log('REROUTE', 'silent_started', { reason });
    this.publish();
  }

  /**
   * Success and failure both return to NAV_ACTIVE; they differ only in what is logged.
   */
  setRerouteResult(success: boolean, detail: object = {}): void {
    log('REROUTE', success ? 'silent_success' : 'silent_failed', detail);
    this.setState('NAV_ACTIVE', success ? 'reroute_success' : 'reroute_failed_silent');
    this.publish();
  }

  setArrived(): void {
    this.banner = { title: 'ARRIVED', primary: 'You have arrived at your destination.', secondary: '', distance: '', arrow: '' };
    this.setState('ARRIVED', 'arrival_confirmed');
    log('ARRIVAL', 'arrived');
    this.publish();
  }

  renderBanner(): void {
    const { banner } = this;
    if (!banner) return;
    const { arrow, primary, distance, secondary } = banner;
    const title = document.querySelector('.kt-eye-title');
    const text = document.querySelector('[data-kt-banner-text="1"]');
    if (title) title.textContent = banner.title || 'NEXT MANEUVER';
    // The distance is added only where the instruction lacks it: "In 328 ft, turn left" already
    // has it.
    const words = [arrow, primary, distance && !primary.includes(distance) && `for ${distance}`, secondary && `${secondary}.`];
    if (text) text.textContent = clean(words.filter(Boolean).join(' '));
  }

  publish(): void {
    this.renderBanner();
    const { state, banner, maneuver, lane } = this;
    // The snapshot holds the same banner and maneuver objects as the instance, not copies, so
    // listeners should only read them.
    window.KTNavigationSnapshot = { state, banner, maneuver, lane, updatedAt: Date.now() };
    announce('kt:navigation-authority:update', window.KTNavigationSnapshot);
  }
}

export function installNavigationAuthority(): void {
  // A second call keeps the existing instance, and with it the route and voice state.
  window.KTNavigationAuthority ??= new NavigationAuthority();
  window.KT_NAV_STATES = Object.fromEntries(STATES.map((state) => [state, state]));
  log('NAV_AUTH', 'loaded');
}
