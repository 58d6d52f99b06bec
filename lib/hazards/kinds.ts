import { angleBetween, distanceBetween, type LatLng } from '../geo.ts';
import { type HazardKey, KNOWN, REPORTED, WARNED } from './table.ts';

export const HAZARD_KEYS = Object.keys(KNOWN) as HazardKey[];
const KEY_OF = new Map(HAZARD_KEYS.flatMap((key) => [key, ...KNOWN[key].names].map((name) => [name, key] as const)));
/** Two reports of one kind this near to each other mean the same thing, for whoever drives the same way. */
export const SAME_HAZARD_M = 120;
const SAME_WAY_DEG = 45;

export const isHazardName = (name: string): boolean => KEY_OF.has(name);

/** What a report is of, whichever page or service it comes from. Names that nobody knows say no more than that there is something. */
export const kindOf = (name: string | undefined): HazardKey => KEY_OF.get(String(name ?? '').toLowerCase().trim()) ?? 'hazard';

export const hazardLabel = (name: string | undefined): string => KNOWN[kindOf(name)].label;
export const hazardInWords = (name: string): string => KNOWN[kindOf(name)].inWords;

/** A hazard that nobody confirms is gone after this time. */
export const lastsMs = (name: string): number => KNOWN[kindOf(name)].lastsMin * 60_000;

const URGENT_NAMES = new Set(HAZARD_KEYS.flatMap((key) => WARNED[key].overrides));

/** More urgent than the next maneuver. Matched as written, so names with underscores are none of these. */
export const isUrgentName = (name: string): boolean => URGENT_NAMES.has(name);

/** What is kept under the names that reports bring, for all kinds. */
export const byName = <T>(column: (key: HazardKey) => Readonly<Record<string, T>>): ReadonlyMap<string, T> =>
  new Map(HAZARD_KEYS.flatMap((key) => Object.entries(column(key))));

/** The kinds that a reader has to do with, in its order. */
export function ranked<T extends { rank: number }>(column: (key: HazardKey) => T | null): Array<T & { key: HazardKey }> {
  return HAZARD_KEYS.flatMap((key) => {
    const cell = column(key);
    return cell ? [{ ...cell, key }] : [];
  }).sort((a, b) => a.rank - b.rank);
}

/** All that drivers call a kind by itself, as patterns: what is met on roads alone, and what is seen elsewhere, too. */
export function namesOf(key: HazardKey): { ofRoads: string[]; elsewhere: string[] } {
  const { voice, onePageVoice, command, tap, onlyAnswers, ofRoads } = REPORTED[key];
  const answers = onlyAnswers.split('|');
  const words = [...(voice?.words ?? '').split('|'), ...(onePageVoice?.words ?? '').split('|'), ...command, ...(tap?.aliases ?? [])];
  const names = [...new Set(words)].filter((word) => word && !answers.includes(word));
  const isOfRoads = new RegExp(`^(?:${ofRoads})$`);
  return { ofRoads: names.filter((name) => isOfRoads.test(name)), elsewhere: names.filter((name) => !isOfRoads.test(name)) };
}

/** What the driver is asked when the camera keeps seeing something, by its class. */
export const CAMERA_QUESTIONS = new Map(
  HAZARD_KEYS.flatMap((key) => {
    const { classes, question } = REPORTED[key].camera;
    return question ? classes.map((name) => [name, question] as const) : [];
  }),
);

/** What makes it the same hazard for others who see it. */
export interface Sight extends LatLng {
  type?: string;
  headingDeg?: number | null;
}

/** Whether a report tells whoever drives there of what they see. One without a heading tells everybody. */
export function tellsOf(report: Sight, seen: Sight): boolean {
  if (kindOf(report.type) !== kindOf(seen.type) || distanceBetween(report.lat, report.lng, seen.lat, seen.lng) > SAME_HAZARD_M) return false;
  const { headingDeg = null } = report;
  return headingDeg === null || (typeof seen.headingDeg === 'number' && angleBetween(seen.headingDeg, headingDeg) <= SAME_WAY_DEG);
}

/** A kind of hazard as one button shows it. */
export interface HazardEntry {
  key: string;
  label: string;
  aheadLabel: string;
  emoji: string;
  aliases: readonly string[];
}

/** What drivers report with one tap; also the order in which aliases are looked for. */
export const HAZARD_REGISTRY: HazardEntry[] = ranked((key) => REPORTED[key].tap).map(({ key, aheadLabel, aliases }) => {
  const { label, emoji } = KNOWN[key];
  return { key, label, aheadLabel, emoji, aliases };
});

/** What is said when none of the table's words was. */
export const ANY_HAZARD = { type: 'general_hazard', label: 'Hazard report' };

export const typeInWords = (type: string) => `${type.charAt(0).toUpperCase()}${type.slice(1).replaceAll('_', ' ')}`;
