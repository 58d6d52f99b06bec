import { kt2 } from '../../browser/kt2.ts';
import { HAZARD_REGISTRY, type HazardEntry, hazardEntry } from '../../lib/hazard-registry.ts';

/* Differs from the main map page's words for reports: this app's own types, and its own order of what outranks what. */

/** A type that the list lacks gets an entry made up from its name. */
export const hazardGetEntry = (key: string): HazardEntry =>
  HAZARD_REGISTRY.find((known) => known.key === key) ?? hazardEntry(key, key, '⚠️', []);

export function hazardMatchAlias(text: unknown): HazardEntry | null {
  const words = String(text).toLowerCase();
  return HAZARD_REGISTRY.find(({ key, aliases }) => key === words || aliases.some((alias) => words.includes(alias))) ?? null;
}

/** The first rule with one of its words in the text, as a whole word, wins. */
const RULES: Array<[type: string, words: string]> = [
  ['police', 'police|cops?|officer|trooper|statey|state police|speed trap|radar|laser|hiding|pulling people over|on the side|pulled someone over|law enforcement'],
  ['construction', 'construction|road work|work zone|workers|crew|cones|barrels|doing work|digging|paving|repaving|excavat\\w*'],
  ['accident', 'accident|crash|collision|wreck|fender bender|car hit|smashed|rolled over|flipped|hit and run|multi.?car|pile.?up'],
  ['pothole', 'pothole|pot hole|hole in the road|big hole|road hole|crater|bump|rough road|bad road'],
  ['object', 'object|debris|trash|branch|tree|tree limb|ladder|tire|mattress|couch|furniture|something in the road|dead animal|animal in the road|deer|carcass|road kill|roadkill'],
  ['lane_closure', 'lane closed|closed lane|blocked lane|lane closure|right lane|left lane|merge|narrowing|road narrows|shoulder closed'],
  ['disabled', 'disabled|broken down|stalled|car pulled over|vehicle pulled over|on the shoulder|flat tire|out of gas|hazards on|blinkers on|stopped in the road'],
  ['flood', 'flood|flooded|water over|standing water|wash out|washed out|puddle|deep water|road under water'],
  ['traffic', 'traffic|backup|jam|slowdown|congestion|cars backed up|bumper to bumper|stop and go|gridlock|heavy traffic|slow'],
  ['weather', 'ice|icy|black ice|snow|slick|slippery|fog|foggy|smoke|storm|hail|wind|blowing|low visibility'],
  ['hazard', 'hazard|danger|dangerous|unsafe|watch out|be careful|caution|careful|warning'],
];
const PATTERNS = RULES.map(([type, words]) => [type, new RegExp(`\\b(?:${words})\\b`)] as const);

/** The type of hazard that a driver describes in their own words. */
export function classifyHazardText(text = ''): string {
  const words = text.toLowerCase();
  return PATTERNS.find(([, pattern]) => pattern.test(words))?.[0] ?? hazardMatchAlias(words)?.key ?? 'hazard';
}

export function installHazardTypes(): void {
  Object.assign(kt2(), { HAZARD_REGISTRY, hazardGetEntry, hazardMatchAlias, classifyHazardText });
}
