import type { LatLng } from '../../lib/geo.ts';
import { WEIGHT } from '../../lib/hazards/warnings.ts';
import { METRES_PER_MILE } from '../../lib/units.ts';
import { drivenOnEarlierDay } from '../account/driver-stats.ts';
import type { Records } from '../database.ts';
import type { Asker } from '../drivers.ts';
import { NEAR_PLACE, type NearPlace, nearPlace } from './near-place.ts';

/** Gives what a new report weighs until somebody else confirms it. */
export function reportWeight(records: Records) {
  const isKnown = drivenOnEarlierDay(records);
  // One network never has many, and an index finds them.
  const findOther = records.prepare<NearPlace & { network: string; now: number }>(`
    SELECT 1 FROM hazards
    WHERE lat IS NOT NULL AND network = @network AND confirmations = 0 AND gone_at > @now AND ${NEAR_PLACE} LIMIT 1`);
  return (reporter: Asker | null, network: string, at: LatLng): number => {
    if (reporter && isKnown(reporter)) return WEIGHT.known;
    return findOther.get({ network, now: Date.now(), ...nearPlace(at, METRES_PER_MILE) }) ? WEIGHT.further : WEIGHT.newcomer;
  };
}
