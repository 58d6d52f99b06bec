import { askAsDriver } from '../../browser/driver-requests.ts';
import { driverForWarnings, type DriverPlace, watchForWarnings, wayBefore } from '../../browser/driver-for-warnings.ts';
import { kt2 } from '../../browser/kt2.ts';
import type { HazardVote } from '../../browser/records/hazard-votes.ts';
import { isGone, isKnownReport, rememberGone } from '../../browser/records/known-reports.ts';
import { readShellSettings } from '../../browser/records/shell-settings.ts';
import { isSpeaking } from '../../browser/voice/speech.ts';
import { deviceStore } from '../../browser/storage.ts';
import { hazardLabel } from '../../lib/hazards/kinds.ts';
import { hazardWarnings } from '../../lib/hazards/warnings.ts';
import { distanceWords } from '../../lib/speech/spoken-distance.ts';
import { MPH_PER_MPS } from '../../lib/units.ts';
import { type Approach, approachesAt, nearest, type NearbyHazardReport } from './hazard-approach.ts';
import { drawHazardCard, removeHazardCard } from './hazard-card.ts';
import { vote } from './hazard-votes.ts';

/* Differs from the main map page: another, older service, and a card on which the driver votes. */

const NEARBY_POLL_MS = 30_000;
const NEARBY_RADIUS_M = 2000;
const FIRST_AFTER_START_MS = 3000;
/** A hazard's card shows everything for so long, and then gets out of the way until the driver is nearly there. */
const LARGE_MS = 15_000;
const WARNING_MS = 5000;
/** Farther off the road may still turn, and what is told is forgotten by the time the driver gets there. */
const FAR_S = 45;
const SOON_S = 15;
/** Who stands at a light soon drives on. */
const LEAST_MPS = 25 / MPH_PER_MPS;

/** What the driver has closed or confirmed during this drive, for when the phone ends the page on the way. */
const ANSWERED_KEY = 'kt_hazards_answered';
const answered = () => deviceStore.readJson<string[]>(ANSWERED_KEY) ?? [];

const warnings = hazardWarnings();
/** One hazard has one id here, however many have reported it. */
const hazardOf = ({ _id: id, type, lat, lng, headingDeg, weight, lastConfirmedAt }: NearbyHazardReport) =>
  warnings.known({ id, type, lat, lng, headingDeg, weight, isConfirmed: Boolean(lastConfirmedAt) });

let approaches: Approach[] = [];
/** When each was told, and whether it was so far away that the driver is reminded. */
const told = new Map<string, { at: number; isFar: boolean }>();
let isAsking = false;

const mps = () => Math.max(LEAST_MPS, (kt2().currentSpeedMph ?? 0) / MPH_PER_MPS);

async function pollNearbyReports(): Promise<void> {
  const { currentRoadName = '', routeGet } = kt2();
  const fix = driverForWarnings();
  if (!fix?.lat || !fix.lng || routeGet?.().active !== true || isAsking || readShellSettings()['announce_traffic'] === false) return;
  const { lat, lng } = fix;
  const query = new URLSearchParams({
    lat: String(lat),
    lng: String(lng),
    radiusMeters: String(NEARBY_RADIUS_M),
    headingDeg: String(Math.round(fix.heading)),
    roadName: currentRoadName,
  });
  isAsking = true;
  try {
    const reply = await askAsDriver<{ reports?: NearbyHazardReport[] } | null>(`reports/nearby?${query}`, {
      cache: 'no-store',
      timeoutMs: NEARBY_POLL_MS,
    });
    const reports = Array.isArray(reply?.reports) ? reply.reports : [];
    const done = answered();
    const listed = reports.map((report) => ({ report, hazard: hazardOf(report), from: { lat, lng }, metres: null }));
    const isAnswered = ({ report, hazard }: Approach) => isGone(hazard.id, report) || done.includes(hazard.id);
    const open = listed.filter((one) => !isKnownReport(one.report._id, one.report) && !isAnswered(one) && !isOver(one.report, one.hazard.id));
    const isIn = (list: Approach[], { hazard }: Approach) => list.some((other) => other.hazard.id === hazard.id);
    const known = approaches.filter((approach) => approach.metres !== null || approach.passedAt || isIn(open, approach));
    // What the driver says to be gone is what others have seen until then.
    for (const { report, hazard } of known) {
      const { lastSeenAt, lastConfirmedAt } = listed.find((one) => one.hazard.id === hazard.id)?.report ?? report;
      Object.assign(report, { lastSeenAt, lastConfirmedAt });
    }
    approaches = [...known, ...open.filter((approach, i) => !isIn([...known, ...open.slice(0, i)], approach))];
    follow(driverForWarnings() ?? fix);
  } catch (error) {
    console.warn('[HazardNearby] Poll failed:', error instanceof Error ? error.message : error);
  } finally {
    isAsking = false;
  }
}

/** Keeps the nearest hazard before the driver until they have passed it; the next one waits. */
function follow(driver: DriverPlace): void {
  if (!approaches.length) return;
  if (kt2().routeGet?.().active !== true) {
    approaches = [];
    removeHazardCard();
    return;
  }
  const after = approachesAt(approaches, driver, wayBefore(driver), NEARBY_RADIUS_M, Date.now());
  approaches = after.filter(({ report, hazard }) => !isOver(report, hazard.id));
  const next = nearest(approaches, mps());
  if (!next) return removeHazardCard();
  warn(next);
  // One close behind another has no card until that is passed, and is too near by then.
  const behind = nearest(approaches.filter(({ hazard, passedAt }) => !passedAt && !told.has(hazard.id)), mps());
  if (behind && isWithin(behind, SOON_S) && !isSpeaking()) warn(behind);
  const isSmall = Date.now() - told.get(next.hazard.id)!.at > LARGE_MS && !isWithin(next, SOON_S);
  drawHazardCard(next, isSmall, {
    close: () => answer(next),
    confirm: () => answer(next, 'confirm', 'confirmed ahead'),
    clear: () => answer(next, 'dismiss', 'marked cleared'),
  });
}

/** Nobody knows when the driver passes what tells neither place nor distance. */
const isOver = ({ distanceMeters }: NearbyHazardReport, id: string) => !distanceMeters && Date.now() - (told.get(id)?.at ?? Infinity) > LARGE_MS;

const isWithin = ({ metres }: Approach, seconds: number) => (metres ?? 0) < seconds * mps();

/** Tells of a hazard when its card comes, and once more shortly before the driver is there when that was long ago. */
function warn(approach: Approach): void {
  const { hazard } = approach;
  const before = told.get(hazard.id);
  const isReminder = before?.isFar === true && isWithin(approach, SOON_S) && !approach.passedAt;
  if (before && !isReminder) return;
  told.set(hazard.id, { at: before?.at ?? Date.now(), isFar: !before && !isWithin(approach, FAR_S) });
  if (!warnings.isWorthSaying(hazard, () => approaches.map((other) => other.hazard))) return;
  warnings.say(hazard);
  const label = hazardLabel(approach.report.type);
  const line = () => {
    const { metres = null, passedAt } = approaches.find((other) => other.hazard.id === hazard.id) ?? {};
    if (passedAt || metres === null) return '';
    return isReminder ? `${label} in ${distanceWords(metres)}.` : `${label} reported ahead.`;
  };
  // Behind a turn's own line, and not at all once it lies behind.
  if (window.ktSpeakOnce) window.ktSpeakOnce(line(), { anew: line });
  else kt2().voiceSpeak?.(line());
  kt2().eyeWaveform?.setStatus('warning');
  setTimeout(() => kt2().eyeWaveform?.setStatus('idle'), WARNING_MS);
}

function answer(approach: Approach, choice?: HazardVote, counted = ''): void {
  const { report, hazard } = approach;
  const { _id: id, type } = report;
  approaches = approaches.filter((other) => other.hazard.id !== hazard.id);
  if (choice === 'dismiss') {
    // Others may see it again before this drive is over.
    told.delete(hazard.id);
    for (const name of new Set([id, hazard.id])) rememberGone(name, report);
  } else deviceStore.writeJson(ANSWERED_KEY, [...answered(), hazard.id]);
  if (choice) void vote(choice, { id, type }, `${hazardLabel(type)} ${counted}`);
  removeHazardCard();
  const driver = driverForWarnings();
  if (driver) follow(driver);
}

/** Warns on a route of what others have reported ahead. */
export function installHazardsAhead(): void {
  if (window.KT_HAZARD_NEARBY_LOADED) return;
  window.KT_HAZARD_NEARBY_LOADED = true;
  kt2().hazardNearbyPoll = pollNearbyReports;
  setInterval(() => void pollNearbyReports(), NEARBY_POLL_MS);
  watchForWarnings(follow);
  kt2().on?.('route:started', () => {
    if (!kt2().routeGet?.().isResumed) deviceStore.remove(ANSWERED_KEY);
    approaches = [];
    told.clear();
    removeHazardCard();
    setTimeout(() => void pollNearbyReports(), FIRST_AFTER_START_MS);
  });
  console.log('[HazardNearby] Nearby hazard polling loaded — polls every 30s during navigation');
}
