import { provide } from '../../browser/kt2.ts';
import { HAZARD_REGISTRY, type HazardEntry, kindOf, ranked } from '../../lib/hazards/kinds.ts';
import { REPORTED } from '../../lib/hazards/table.ts';

/** What has no button of its own gets an entry made up from its name. */
export const hazardGetEntry = (key: string): HazardEntry =>
  HAZARD_REGISTRY.find((known) => known.key === kindOf(key)) ?? { key, label: key, aheadLabel: `${key} Ahead`, emoji: '⚠️', aliases: [] };

export function hazardMatchAlias(text: unknown): HazardEntry | null {
  const words = String(text).toLowerCase();
  return HAZARD_REGISTRY.find(({ key, aliases }) => key === words || aliases.some((alias) => words.includes(alias))) ?? null;
}

const SPOKEN = ranked((key) => REPORTED[key].onePageVoice).map(({ type, words }) => ({ type, pattern: new RegExp(`\\b(?:${words})\\b`) }));

/** The type of hazard that a driver describes in their own words. */
export function classifyHazardText(text = ''): string {
  const words = text.toLowerCase();
  return SPOKEN.find(({ pattern }) => pattern.test(words))?.type ?? hazardMatchAlias(words)?.key ?? 'hazard';
}

export function installHazardTypes(): void {
  provide({ HAZARD_REGISTRY, hazardGetEntry, hazardMatchAlias, classifyHazardText });
}
