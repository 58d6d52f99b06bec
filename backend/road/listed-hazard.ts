import type { Fields } from '../input.ts';
import type { HazardRow } from './living-hazards.ts';

/** What a report is worth that nobody has voted on, and how many votes outweigh that. */
const FIRST_TRUST = 0.7;
const FIRST_WEIGHT = 2;
/** What is lost of that by the end of its time. */
const FADED = 0.5;

/** How sure it is that the hazard is still there, by what drivers who passed it say and how long ago the last of them saw it. */
function confidenceOf(hazard: Pick<HazardRow, 'confirmations' | 'dismissals' | 'confirmed_at' | 'gone_at'>, now = Date.now()): number {
  const { confirmations, dismissals, confirmed_at, gone_at } = hazard;
  const trust = (FIRST_TRUST * FIRST_WEIGHT + confirmations) / (FIRST_WEIGHT + confirmations + dismissals);
  const age = Math.min(1, Math.max(0, (now - confirmed_at) / (gone_at - confirmed_at)));
  return Math.round(trust * (1 - age * FADED) * 100) / 100;
}

/** A hazard as other drivers see it: nothing in it tells who reported it. */
export function listed(hazard: HazardRow): Fields & { hazardId: string } {
  const { id, type, lat, lng, fields, confirmations, dismissals, reported_at, confirmed_at, seen_at = confirmed_at } = hazard;
  const reportedAt = new Date(reported_at).toISOString();
  return {
    ...(JSON.parse(fields) as Fields),
    id,
    hazardId: id,
    type,
    hazardType: type,
    lat,
    lng,
    status: 'active',
    confidence: confidenceOf(hazard),
    confirmations,
    dismissals,
    createdAt: reportedAt,
    firstReportedAt: reportedAt,
    lastConfirmedAt: confirmations ? new Date(confirmed_at).toISOString() : null,
    lastSeenAt: new Date(seen_at).toISOString(),
  };
}
