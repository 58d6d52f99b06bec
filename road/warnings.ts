import { isKnownReport } from '../browser/records/known-reports.ts';
import { hazardWarnings, type Warning } from '../lib/hazards/warnings.ts';
import type { HazardList, ListedHazard } from './listed-hazard.ts';

/** Guidance and the warnings ahead tell of the same hazards, so they share what the driver has heard. */
export const warnings = hazardWarnings();

export type HazardToTell = ListedHazard & Warning;

/** What drivers may be warned of. Nobody needs to hear of what they know. */
export function hazardsIn(reply: HazardList | null): HazardToTell[] {
  const listed = Array.isArray(reply?.results) ? reply.results : [];
  return listed.flatMap((hazard) => {
    const id = hazard.hazardId || hazard.id;
    if (!id || isKnownReport(id, hazard)) return [];
    return [warnings.known({ ...hazard, id, type: hazard.type || hazard.hazardType, isConfirmed: Boolean(hazard.lastConfirmedAt) })];
  });
}
