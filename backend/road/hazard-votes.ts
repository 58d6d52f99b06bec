import type { Express, Request, Response } from 'express';
import { lastsMs } from '../../lib/hazards/kinds.ts';
import { drivenBefore, drivenOnEarlierDay } from '../account/driver-stats.ts';
import type { Records } from '../database.ts';
import { driverRecords } from '../drivers.ts';
import { readChangeTime } from '../input.ts';
import { networkOf, sharedRoom } from '../room.ts';
import { type HazardRow, reportsOf, sightOf } from './living-hazards.ts';

export type Vote = ReturnType<typeof hazardVotes>;

/** Drivers who passed a hazard say whether it is still there. */
export function hazardVotes(records: Records) {
  const drivers = driverRecords(records);
  const keepFor = sharedRoom(records);
  const hasDriven = drivenBefore(records);
  const isKnown = drivenOnEarlierDay(records);
  const saveVote = records.prepare('INSERT OR REPLACE INTO hazard_votes (hazard_id, driver, network, agrees) VALUES (?, ?, ?, ?)');
  // Who invents drivers still speaks from one network; and who shares the reporter's saw no more than the report says.
  const countVotes = records.prepare(`
    UPDATE hazards SET
      confirmations = (SELECT COUNT(DISTINCT network) FROM hazard_votes WHERE hazard_id = id AND agrees = 1 AND network IS NOT hazards.network),
      dismissals = (SELECT COUNT(DISTINCT network) FROM hazard_votes WHERE hazard_id = id AND agrees = 0)
    WHERE id = ?`);
  const refresh = records.prepare('UPDATE hazards SET confirmed_at = MAX(confirmed_at, @at), gone_at = MAX(gone_at, @goneAt) WHERE id = @id');

  /** Each driver has one vote, and only who is known to drive has any. Answers why there is none. */
  return function vote(request: Request, hazard: HazardRow, agrees: boolean): string | null {
    const driver = drivers.asking(request);
    if (driver && hazard.device_id === driver.owner) return 'own_report';
    if (!driver || !(agrees ? hasDriven(driver) : isKnown(driver))) return 'drive_first';
    keepFor(request, () => {
      // A newcomer's word keeps a warning, and no more: any machine can have two addresses, and what is confirmed is said aloud.
      if (isKnown(driver)) {
        saveVote.run(hazard.id, driver.id, networkOf(request), Number(agrees));
        countVotes.run(hazard.id);
      }
      // A phone without a connection votes later.
      const seenAt = readChangeTime(request.body);
      if (agrees) refresh.run({ id: hazard.id, at: seenAt, goneAt: seenAt + lastsMs(hazard.type) });
    });
    return null;
  };
}

export function voteEndpoints(app: Express, records: Records, vote: Vote): void {
  const findPlaced = records.prepare<[string], HazardRow>('SELECT * FROM hazards WHERE id = ? AND lat IS NOT NULL');
  const allOf = reportsOf(records);
  const voting = (agrees: boolean) => (request: Request<{ id: string }>, response: Response) => {
    const hazard = findPlaced.get(request.params.id);
    const error = hazard ? vote(request, hazard, agrees) : 'not_found';
    // The driver was told of one report and means the hazard.
    if (hazard && !error) for (const same of allOf(sightOf(hazard))) vote(request, same, agrees);
    response.json(error ? { ok: false, error } : { ok: true });
  };
  for (const reports of ['community-hazards', 'reports']) {
    app.post(`/api/korvel-tambo/${reports}/:id/confirm`, voting(true));
    app.post(`/api/korvel-tambo/${reports}/:id/dismiss`, voting(false));
  }
}
