import { asCount, type FeedRecord, firstSet, isPresent } from './record.ts';

const PERCENT_FIELDS = ['hazardConfidencePercent', 'confidencePercent', 'confidenceScore', 'confidence'];
const CONFIRMED_FIELDS = ['confirmations', 'confirmCount', 'confirmedCount'];
const DISMISSED_FIELDS = ['dismissals', 'dismissCount', 'dismissedCount'];
/** So many drivers who saw nothing outweigh everything else. */
const GONE_AFTER = 3;
/** How sure a hazard is while only votes speak for or against it, by the number of drivers who saw nothing. */
const BY_DISMISSALS = [95, 63, 32];
/** What a confirmed report earns when its record names no sum. */
const USUAL_TOKENS = 25;

export type Ring = 'ring-dead' | 'ring-yellow' | 'ring-orange' | 'ring-full-green' | 'ring-green-95';

const votes = (hazard: FeedRecord) => ({
  confirmed: asCount(firstSet(hazard, CONFIRMED_FIELDS)),
  dismissed: asCount(firstSet(hazard, DISMISSED_FIELDS)),
});

/** Services send shares of one and percents alike: 0.9 is 90 %, and 1 is 100 %. Null for what is no number. */
function normalizePercent(value: unknown): number | null {
  if (!isPresent(value) || !Number.isFinite(Number(value))) return null;
  const number = Number(value);
  return Math.min(100, Math.max(0, Math.round(number > 0 && number <= 1 ? number * 100 : number)));
}

/** How sure it is that a hazard is still there, in percent. */
export function hazardConfidence(hazard: FeedRecord): number {
  const given = normalizePercent(firstSet(hazard, PERCENT_FIELDS) ?? hazard['confidence']);
  if (given !== null) return given;
  const { confirmed, dismissed } = votes(hazard);
  if (dismissed >= GONE_AFTER) return 0;
  return confirmed > 0 ? 100 : BY_DISMISSALS[dismissed] ?? BY_DISMISSALS[0]!;
}

export function hazardRingClass(hazard: FeedRecord): Ring {
  const percent = hazardConfidence(hazard);
  const { confirmed, dismissed } = votes(hazard);
  if (dismissed >= GONE_AFTER || percent === 0) return 'ring-dead';
  if (percent < 50) return 'ring-yellow';
  if (percent < 80) return 'ring-orange';
  return confirmed > 0 || percent >= 98 ? 'ring-full-green' : 'ring-green-95';
}

/** Tokens that a report has earned its driver; null while nobody has confirmed it or was helped by it. */
export function hazardReward(hazard: FeedRecord): number | null {
  const confirmed = asCount(firstSet(hazard, ['confirmations', 'confirmCount']));
  if (confirmed <= 0 && asCount(hazard['helpedUsers']) <= 0) return null;
  return asCount(firstSet(hazard, ['tokensEarned', 'rewardTokens'])) || (confirmed > 0 ? USUAL_TOKENS : 0);
}
