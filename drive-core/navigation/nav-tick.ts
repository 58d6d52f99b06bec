import { isNextPast, mustCallWait } from '../../browser/journey.ts';
import { onVoiceWoken } from '../../browser/voice/speech.ts';
import type { Milestone } from '../../lib/guidance/guidance-packet.ts';
import {
  type Approach,
  type Heard,
  heardAt,
  isHeardNear,
  isJustHeard,
  isTimeForLastWord,
  isTooLate,
  lastWord,
} from '../../lib/guidance/last-word.ts';
import { milestoneTo } from '../../lib/guidance/long-stretch.ts';
import { followsAtOnce } from '../../lib/guidance/phase-wording.ts';
import { EXACT_M } from '../../lib/route/follow-route.ts';
import { distanceWords } from '../../lib/speech/spoken-distance.ts';
import { MPH_PER_MPS } from '../../lib/units.ts';
import { note } from '../state/diagnostics.ts';
import { drive, own, type PlaceOnRoute } from '../state/drive.ts';
import { isOffRoute } from './follower.ts';
import { hudRows } from './hud-rows.ts';
import { showManeuver } from './maneuver-hud.ts';
import { isBeingSaid, speech } from './speech.ts';
import { stability } from './stability.ts';
import { isNewName, isToldBefore, type Maneuver, maneuverAt } from './waypoint.ts';
import { waypoints } from './waypoints.ts';
import { cleanInstruction, maneuverText } from './wording.ts';

const EVERY_MS = 1000;
const LOG_EVERY_MS = 1500;

/** So many metres before a maneuver it is called out, with these words. */
const BANDS = [
  [61, '200', 'feet'],
  [152, '500', 'feet'],
  [305, '1000', 'feet'],
  [800, '0.5', 'miles'],
] as const;
const ARRIVING_M = 90;
const CALCULATING = { isNear: false, icon: '↻', away: '', first: 'Calculating route...', second: '', next: '', street: '' };
/** Without a connection nothing is being calculated, however long that lasts. */
const CUT_OFF = { ...CALCULATING, icon: '…', first: 'No connection' };
/** Who is nearer to a maneuver than this share of a band hears how far it really is, and not the band's words. */
const ON_TIME = 0.8;
const HERE_M = 20;
/** Whoever has just heard of a maneuver needs no call that is due so soon after. */
const TOLD = 1.5;

/** From here on one call follows soon after the other. */
const [CALLED_M] = BANDS[2];

/** The nearest band around the driver. */
export const bandAround = (metres: number) => BANDS.find(([band]) => metres <= band) ?? null;

const ahead = (): Maneuver | null => maneuverAt(waypoints._wps, waypoints._idx);

/** Until the driver is surely off the route, or back on it, they only mustn't read of the turn behind them. */
const MISSED = { isNear: false, icon: '↑', away: '', first: 'Continue', second: '', next: '', street: '' };

/** The last band that needs no call any more once the driver has heard the distance itself. */
export const bandTold = (metres: number) => bandAround(metres / TOLD)?.[0] ?? null;

/** What follows the maneuver that comes next, so soon that the driver has to hear of both. */
function nextSpoken(): string {
  const index = waypoints._idx + 1;
  const next = ahead()?.isArrival ? null : maneuverAt(waypoints._wps, index);
  const isSoon = followsAtOnce(waypoints._wps[index]?.distance, drive.gps.speedMph / MPH_PER_MPS);
  return next && isSoon && !isToldBefore(next) ? ` Then ${maneuverText(next)}.` : '';
}

const lineFor = (maneuver: Maneuver, distance: string) => `${maneuverText(maneuver)} in ${distance}.${nextSpoken()}`;
/** At the corner itself there is no time for feet. */
function lineAt(maneuver: Maneuver, metres: number): string {
  const text = maneuverText(maneuver);
  if (metres === Infinity) return `Next, ${text.charAt(0).toLowerCase()}${text.slice(1)}.${nextSpoken()}`;
  return metres < HERE_M ? `${text}.${nextSpoken()}` : lineFor(maneuver, distanceWords(metres));
}

/** Who knows that the signal is weak needn't hear so with each turn. */
const WEAK_AGAIN_MS = 600_000;
let weakToldAt = 0;

/** Tells once that the signal is weak, which is why some distances are missing. */
function sayOfTurn(line: string, options?: { force: true }): boolean {
  const isNews = Boolean(drive.place?.weakSignal) && Date.now() - weakToldAt > WEAK_AGAIN_MS;
  const isSaid = speech.nav(isNews ? `GPS is weak. ${line}` : line, options);
  if (isNews && isSaid) weakToldAt = Date.now();
  return isSaid;
}

/** So soon the driver may be at a maneuver whose distance nobody knows. */
const MAY_BE_NEAR_S = 12;
const LEAST_MPS = 4.5;
const STANDING_MPH = 2.5;

const isPerhapsNear = ({ weakSignal }: PlaceOnRoute) => !weakSignal?.isNextUnsure && isNextWithin(MAY_BE_NEAR_S);

/** What the driver has heard and read of the maneuver ahead. */
interface Told {
  /** Where it was, or seemed to be, when it was called last. */
  heard: Heard | null;
  hasLastWord: boolean;
  milestones: Milestone[];
  isNear: boolean;
}
const nothingTold = (): Told => ({ heard: null, hasLastWord: false, milestones: [], isNear: false });
let told = nothingTold();

const mps = () => Math.max(LEAST_MPS, drive.gps.speedMph / MPH_PER_MPS);
const approach = (): Approach => ({ metres: drive.place!.toWaypointM, mps: mps() });
const noteHeard = (heard = heardAt(approach(), Date.now())) => void (told.heard = heard);

/**
 * Positions that wander make a corner look nearer than it is, and who seems to have heard of it there gets no last word. So what
 * counts is the farthest that the driver can be from it.
 */
export function farthest({ metres, mps }: Approach, accuracy: number): Approach {
  return { metres: metres + (accuracy > EXACT_M ? accuracy : 0), mps };
}

/** Whether it is time for the last band, after which no last word has to follow. */
export const isInLastBand = (from: Approach): boolean => from.metres <= BANDS[0][0] || isHeardNear(heardAt(from, Date.now()));

/** At the corner the driver hears the turn alone. */
function sayLastWord(maneuver: Maneuver): boolean {
  const isMoving = drive.gps.speedMph >= STANDING_MPH && !drive.place!.weakSignal;
  const isDue = isMoving && !told.hasLastWord && told.heard && isTimeForLastWord(maneuver.step, approach(), told.heard, Date.now());
  if (!isDue || !sayOfTurn(lastWord(maneuverText(maneuver)))) return false;
  told.hasLastWord = true;
  return true;
}

/** On a long way over a highway the driver hears now and then how far it still is. */
function sayMilestone(maneuver: Maneuver): void {
  const { toWaypointM } = drive.place!;
  const milestone = milestoneTo(drive.route?.steps ?? [], waypoints._idx + 1, toWaypointM, told.milestones);
  if (!milestone) return;
  told.milestones.push(milestone);
  if (told.heard && isJustHeard(told.heard, Date.now())) return;
  const lead = milestone === 'halfway' ? 'Halfway. ' : '';
  if (sayOfTurn(`${lead}${maneuverText(maneuver)} in ${distanceWords(toWaypointM)}.`)) noteHeard();
}

/** Whether a maneuver is called out within so many seconds, or has been and is still ahead. */
export function isCallDue(seconds: number): boolean {
  if (!drive.navigating || !drive.place || !ahead()) return false;
  const metres = seconds * mps();
  return drive.place.toWaypointM === Infinity ? isPerhapsNear(drive.place) : drive.place.toWaypointM <= CALLED_M + metres;
}

/** Whether the driver may be at the next maneuver within so many seconds. */
export function isNextWithin(seconds: number): boolean {
  const { toWaypointM, weakSignal } = drive.place ?? {};
  return (weakSignal?.atLeastM ?? toWaypointM ?? Infinity) <= seconds * mps();
}

/** Nothing is left to do but to arrive, and the driver hasn't just been told so. */
export const isLastStretchNews = (): boolean => ahead()?.isArrival === true && !(told.heard && isJustHeard(told.heard, Date.now()));

/** Readings don't wander so far. */
const TOO_EARLY_M = 60;

/** What to tell a driver who asks. The panel's second row may already speak of the turn after this one. */
export function instructionAhead(): string | null {
  const maneuver = ahead();
  if (!maneuver || !drive.place || isOffRoute()) return null;
  return isNextPast() ? `${MISSED.first}.` : lineAt(maneuver, drive.place.toWaypointM);
}

/** Nobody knows what comes next, or the driver has yet to hear that it isn't what it was. */
const isInBetween = () => isOffRoute() || drive.reroute.hasNews;

/** What runs with each pass besides guidance itself. */
const passes: Array<() => void> = [];
export const onNavPass = (work: () => void) => void passes.push(work);

/** The pass that goes through the drive once a second. */
export const navTick = {
  _timer: null as ReturnType<typeof setInterval> | null,
  _lastSpokenDist: null as number | null,
  _lastHudLog: 0,

  start(totalDistMeters: number): void {
    navTick.stop();
    navTick._lastSpokenDist = null;
    told = nothingTold();
    navTick._timer = setInterval(navTick.tick, EVERY_MS);
    note('NAVTICK', 'Started', { totalDistMeters });
  },
  stop(): void {
    if (navTick._timer) clearInterval(navTick._timer);
    navTick._timer = null;
  },
  tick(): void {
    window.KT_NAV_STATE?.mirrorFromS('navtick_start');
    if (!drive.navigating || drive.gps.lat === null || !drive.place || !waypoints.current()) return;
    const wasInBetween = isInBetween();
    // One of the passes judges whether the driver is still on the route.
    for (const pass of passes) pass();
    // One of them may have brought the driver to the destination.
    if (!drive.navigating) return;
    if (wasInBetween && !isInBetween()) {
      navTick.advance(drive.place.waypoint);
      return;
    }
    navTick._updateHUD();
    if (!isInBetween() && !mustCallWait()) navTick._maybeSpeakDistance();
  },
  /** A turn is done: all that is shown and said is about the next one from here on. */
  advance(index: number, { isTold: isToTell = true } = {}): void {
    waypoints._idx = index;
    told = nothingTold();
    stability.resetForWaypoint(index);
    note('NAVTICK', 'Waypoint advanced', { index });
    const isTold = isToTell && !isInBetween() && !mustCallWait() && navTick._speakNext();
    if (isTold) noteHeard();
    navTick._lastSpokenDist = isTold ? bandTold(drive.place!.toWaypointM) : null;
    navTick._updateHUD();
  },

  _updateHUD(): void {
    const rows = drive.place && hudRows(waypoints._wps, drive.place, drive.gps.speedMph, told.isNear);
    if (!rows) return;
    told.isNear = rows.isNear;
    if (!isOffRoute()) own('guidance').guidance._lastGoodInstruction = rows.first;
    const lost = drive.reroute.hasNoConnection ? CUT_OFF : CALCULATING;
    const shown = isOffRoute() ? { ...rows, ...lost } : isNextPast() ? { ...rows, ...MISSED } : rows;
    showManeuver(shown);
    const now = Date.now();
    if (now - navTick._lastHudLog < LOG_EVERY_MS) return;
    navTick._lastHudLog = now;
    note('HUD', 'CLEAN_TWO_LINE_HUD', { ...shown, index: waypoints._idx, count: waypoints._wps.length });
  },
  _cleanInstruction: cleanInstruction,
  _maybeSpeakDistance(): void {
    const maneuver = ahead();
    const { toWaypointM } = drive.place!;
    // Nobody has to get ready for a road that only changes its name.
    if (!maneuver || isNewName(maneuver)) return;
    const [last] = BANDS[0];
    if (toWaypointM === Infinity) {
      const isDue = isPerhapsNear(drive.place!) && (navTick._lastSpokenDist ?? Infinity) > last;
      if (isDue && sayOfTurn(lineAt(maneuver, toWaypointM))) {
        navTick._lastSpokenDist = last;
        noteHeard({ metres: 0, seconds: 0, at: Date.now() });
      }
      return;
    }
    // Who stood in a tunnel was told too early, and hears of it again.
    if (toWaypointM > (told.heard?.metres ?? Infinity) + TOO_EARLY_M) {
      navTick._lastSpokenDist = null;
      told = { ...nothingTold(), milestones: told.milestones };
    }
    if (sayLastWord(maneuver)) return;
    sayMilestone(maneuver);
    const [band, amount, unit] = maneuver.isArrival ? ([ARRIVING_M] as const) : (bandAround(toWaypointM) ?? []);
    if (!band || toWaypointM > band || band >= (navTick._lastSpokenDist ?? Number.POSITIVE_INFINITY)) return;
    if (maneuver.isArrival && isBeingSaid('ARRIVAL')) return;
    const isEnough = told.hasLastWord || (told.heard && (isHeardNear(told.heard) || isTooLate(approach())));
    if (isEnough && !maneuver.isArrival) return;
    const from = farthest(approach(), drive.place!.weakSignal ? 0 : (drive.gps.accuracy ?? 0));
    if (band === last && !isInLastBand(from)) return;
    const isOnTime = toWaypointM > band * ON_TIME;
    const call = () => (isOnTime ? lineFor(maneuver, `${amount} ${unit}`) : lineAt(maneuver, toWaypointM));
    if (!sayOfTurn(amount ? call() : 'Arriving at destination.')) return;
    navTick._lastSpokenDist = isOnTime || !amount ? band : bandTold(toWaypointM);
    noteHeard(heardAt(band === last ? approach() : from, Date.now()));
  },
  /** The driver has heard in other words that the destination is near. */
  noteArriving(): void {
    navTick._lastSpokenDist = ARRIVING_M;
  },
  _buildSpoken: (waypoint: { instruction?: string; name?: string }, amount: number | string, unit: string): string =>
    `${cleanInstruction(waypoint.instruction, waypoint.name)} in ${amount} ${unit}.${nextSpoken()}`,
  _nextSpoken: nextSpoken,
  _speakNext(): boolean {
    const maneuver = ahead();
    return Boolean(maneuver && drive.place) && sayOfTurn(lineAt(maneuver!, drive.place!.toWaypointM), { force: true });
  },
};

export function installNavTick(): void {
  onVoiceWoken(() => drive.navigating && !isOffRoute() && navTick._speakNext());
  window.KTNavTick = navTick;
}
