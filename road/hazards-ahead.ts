import { wayBefore } from '../browser/driver-for-warnings.ts';
import { onDriveEnd } from '../browser/journey.ts';
import { kt2 } from '../browser/kt2.ts';
import { pacedRead } from '../browser/page/paced-read.ts';
import { markPage } from '../browser/page/page-marks.ts';
import { say } from '../browser/voice/page-voice.ts';
import { spokenName } from '../browser/records/driver-name.ts';
import { askJson } from '../browser/requests.ts';
import { isSpeaking } from '../browser/voice/speech.ts';
import { guessedPlace } from '../browser/weak-signal.ts';
import { hasPosition, type LatLng } from '../lib/geo.ts';
import type { AnyFix } from '../lib/gps-fix.ts';
import { hazardLabel } from '../lib/hazards/kinds.ts';
import type { WayLeft } from '../lib/route/way-ahead.ts';
import { MPH_PER_MPS } from '../lib/units.ts';
import { percentOf } from './hazard-announcement.ts';
import type { HazardList, ListedHazard } from './listed-hazard.ts';
import { hazardsIn, type HazardToTell, warnings } from './warnings.ts';

const CHECK_MIN_INTERVAL_MS = 8000;
const QUERY_RADIUS_M = 1500;
const MOST_HAZARDS = 20;
const ANNOUNCE_WITHIN_M = 900;
const SOON_S = 20;
const TOLD_MS = 300_000;

const metresTo = (hazard: ListedHazard) => Number(hazard._distM ?? hazard.distanceMeters ?? Number.NaN);

/** The first hazard that hasn't been spoken, is close, and lies on the driver's way. */
export function nextHazard<T extends ListedHazard & { id: string }>(hazards: T[], left: WayLeft, spoken: ReadonlySet<string>): T | undefined {
  return hazards.find((hazard) => !spoken.has(hazard.id) && metresTo(hazard) <= ANNOUNCE_WITHIN_M && left(hazard, ANNOUNCE_WITHIN_M) !== null);
}

/** Reports tell how sure they are as a fraction or as a percentage. */
export function confidencePercent(confidence: unknown): number {
  const value = Number(confidence);
  return percentOf(value <= 1 ? value * 100 : confidence);
}

/** Relays other drivers' reports while a route is driven, one at a time. */
export function installHazardsAhead(): void {
  markPage('KT_HAZARD_LIVE_WARNINGS_LOADED');
  const spoken = new Set<string>();
  // On the next drive it may be news again, also what others report anew at the same place.
  onDriveEnd(() => spoken.clear());

  const check = pacedRead({ everyMs: CHECK_MIN_INTERVAL_MS }, '[HazardLiveWarnings] check failed', async (fix: AnyFix & LatLng) => {
    const query = `lat=${fix.lat}&lng=${fix.lng}&radius=${QUERY_RADIUS_M}&limit=${MOST_HAZARDS}`;
    const reply = await askJson<HazardList>(`/api/korvel-tambo/hazards/feed?${query}`, {
      cache: 'no-store',
      timeoutMs: CHECK_MIN_INTERVAL_MS,
    });
    if (!isUnderWay()) return;
    const left = wayBefore(fix);
    // With a weak signal what seems to be so near may lie behind the driver already.
    const doubtM = guessedPlace()?.withinM ?? 0;
    const ahead = hazardsIn(reply).filter((hazard) => !((left(hazard, QUERY_RADIUS_M) ?? Number.NEGATIVE_INFINITY) < doubtM));
    const hazard = nextHazard(ahead.filter((one) => warnings.isWorthSaying(one, () => ahead)), left, spoken);
    if (!hazard) return;
    const isUrgent = isSoon(metresTo(hazard));
    // What is further off can wait until nothing else is being said and no turn comes up.
    if (!isUrgent && (isSpeaking() || isSoon(metresToTurn()))) return;
    spoken.add(hazard.id);
    const isBrief = warnings.isOneOfMany(hazard) || isSoon(metresToTurn());
    warnings.say(hazard);
    // Guidance may have told of the same hazard.
    if (window.KTAudioGuidance?.canSpeak(`hazard_${hazard.id}`, TOLD_MS) === false) return;
    tell(hazard, { isUrgent, isBrief });
  });

  window.addEventListener('kt:gps', ({ detail }) => {
    if (hasPosition(detail) && isUnderWay()) void check(detail);
  });
  console.log('[HazardLiveWarnings] loaded — live nearby hazard warnings during active navigation');
}

const isUnderWay = () => kt2().routeGet?.()?.active === true;

/** Whether the driver gets there within seconds. */
const isSoon = (metres: number) => metres < ((kt2().currentSpeedMph ?? 0) / MPH_PER_MPS) * SOON_S;

const metresToTurn = () => kt2().routeGet?.().distanceToManeuverM ?? Infinity;

/** Only what somebody else has seen, too, is a stranger's to word, and nobody takes it for the app's own words. */
function noteOf({ note, description, label, title, isConfirmed }: HazardToTell): string | undefined {
  const words = note || description;
  return isConfirmed && words && words !== (label || title) ? `A driver says: ${words}` : undefined;
}

/** Without how sure it is and what others say of it: a turn or the next hazard would wait for that until the driver is there. */
export const briefly = (warning: string) => /^.*?ahead.*?\./i.exec(warning)?.[0] ?? warning;

function tell(hazard: HazardToTell, { isUrgent, isBrief }: { isUrgent: boolean; isBrief: boolean }): void {
  const announcement = kt2().buildHazardAnnouncement?.(
    {
      hazardId: hazard.id,
      type: hazard.type,
      label: hazardLabel(hazard.type),
      note: noteOf(hazard),
      distanceMeters: metresTo(hazard),
      confidence: confidencePercent(hazard.confidence),
      lastConfirmedAt: hazard.lastConfirmedAt ?? null,
      firstReportedAt: hazard.firstReportedAt ?? hazard.createdAt ?? null,
      createdAt: hazard.createdAt ?? null,
    },
    { userName: spokenName() },
  );
  if (!announcement) return;
  const spoken = isBrief ? briefly(announcement.spokenText) : announcement.spokenText;
  try {
    say(spoken, ['ktSpeak', 'voiceSpeak'], { isUrgent });
  } catch (error) {
    console.warn('[HazardLiveWarnings] speak failed', error);
  }
  kt2().hudShowToast?.(announcement.hudText);
  console.log('[HazardLiveWarnings]', spoken);
}
