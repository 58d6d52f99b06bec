/*
 * Registers the hazard routes on the app and shares one vote function between reporting and
 * voting, because a report of a hazard already known counts as a confirmation.
 */
import type { Express } from 'express';
import type { Records } from '../database.ts';
import type { Streets } from '../streets.ts';
import { hazardLists } from './hazard-lists.ts';
import { hazardReports } from './hazard-reports.ts';
import { hazardVotes, voteEndpoints } from './hazard-votes.ts';

/** Hazards that drivers report to each other. */
export function hazardEndpoints(app: Express, records: Records, streets: Streets): void {
  const vote = hazardVotes(records);
  hazardReports(app, records, streets, vote);
  voteEndpoints(app, records, vote);
  hazardLists(app, records);
}
