import type { Express } from 'express';
import { METRES_PER_MILE } from '../../lib/units.ts';
import type { Records } from '../database.ts';
import { OWNER } from '../drivers.ts';
import { readDeviceId, readNumber } from '../input.ts';
import { profileRecords } from './profile-records.ts';

/** Across a car park is no trip. */
const SHORTEST_TRIP_M = 400;
const XP = { mile: 10, trip: 50, report: 100 };
/** Each level takes this much more than the one before. */
const XP_A_LEVEL = 1000;
/** What the community's thanks for a report are worth. */
const ROAD_TOKENS_A_REPORT = 10;
const TIERS = [
  { from: 1, name: 'Bronze' },
  { from: 5, name: 'Silver' },
  { from: 10, name: 'Gold' },
  { from: 20, name: 'Platinum' },
];

interface Driven {
  metres: number;
  ms: number;
  trips: number;
}

interface Reported {
  reports: number;
  /** How often other drivers agreed with a report, or said that nothing was there. */
  confirmations: number;
  dismissals: number;
}

/** SQL: whether an owner of records had made a trip `@latest`. */
export const hadDriven = (owner: string) =>
  `EXISTS (SELECT 1 FROM drives WHERE drives.device_id = ${owner} AND metres >= ${SHORTEST_TRIP_M} AND ended_at <= @latest)`;

/**
 * Tells who is known to drive, for so long at least: a new phone's name costs nothing, so only they speak for a hazard.
 */
export function drivenBefore(records: Records, sinceMs = 0): (phone: { deviceId: string }) => boolean {
  const find = records.prepare<[{ deviceId: string; latest: number }], number>(`SELECT ${hadDriven(OWNER)}`).pluck();
  return ({ deviceId }) => find.get({ deviceId, latest: Date.now() - sinceMs }) === 1;
}

/** A night lies between this and now, whatever time it is where the driver is. */
export const EARLIER_DAY_MS = 12 * 3_600_000;

/**
 * Tells who may speak against a hazard. Any machine can have two addresses and seem to drive by, and a missing warning
 * costs more than a wrong one.
 */
export const drivenOnEarlierDay = (records: Records) => drivenBefore(records, EARLIER_DAY_MS);

/** A driver's record in figures: what was driven and reported, and the level that it makes. */
export function driverStats({ metres, ms, trips }: Driven, { reports, confirmations, dismissals }: Reported) {
  const miles = metres / METRES_PER_MILE;
  const agreed = reports + confirmations;
  return {
    milesDriven: oneDecimal(miles),
    totalTrips: trips,
    totalHours: oneDecimal(ms / 3_600_000),
    driverRating: reports ? (5 * agreed) / (agreed + dismissals) : 0,
    hazardReports: reports,
    ...levelOf(Math.floor(miles * XP.mile) + trips * XP.trip + reports * XP.report),
  };
}

const oneDecimal = (value: number) => Math.round(value * 10) / 10;

function levelOf(xp: number) {
  let level = 1;
  let left = xp;
  while (left >= level * XP_A_LEVEL) left -= level++ * XP_A_LEVEL;
  const tier = TIERS.findLast(({ from }) => level >= from)!;
  return { driverLevel: level, xpCurrent: left, xpTarget: level * XP_A_LEVEL, tierName: tier.name };
}

/** Gives the whole record of a phone's driver. */
export function driverFigures(records: Records) {
  const driven = records.prepare<{ deviceId: string; start: number }, Driven>(DRIVEN);
  const reported = records.prepare<{ deviceId: string }, Reported>(REPORTED);
  return (deviceId: string) => driverStats(driven.get({ deviceId, start: 0 })!, reported.get({ deviceId })!);
}

const DRIVEN = `
  SELECT TOTAL(metres) AS metres, TOTAL(ended_at - started_at) AS ms, COUNT(*) FILTER (WHERE metres >= ${SHORTEST_TRIP_M}) AS trips
  FROM drives WHERE device_id = ${OWNER} AND started_at >= @start`;
const REPORTED = `
  SELECT COUNT(*) AS reports, TOTAL(confirmations) AS confirmations, TOTAL(dismissals) AS dismissals
  FROM hazards WHERE device_id = ${OWNER} AND dismissed = 0`;

/** What the profile page shows of a driver, and the tokens that driving has earned. */
export function statsEndpoints(app: Express, records: Records): void {
  const driven = records.prepare<{ deviceId: string; start: number }, Driven>(DRIVEN);
  const figuresOf = driverFigures(records);
  const profiles = profileRecords(records);

  app.get('/api/korvel-tambo/stats', (request, response) => {
    const deviceId = readDeviceId(request.query.deviceId);
    if (!deviceId) return void response.status(400).json({ ok: false, error: 'device_required' });
    response.json({ ok: true, stats: figuresOf(deviceId) });
  });

  // Who has signed up has an account, and each mile earns it a token.
  app.get('/api/korvel-tambo/tokens/balance', (request, response) => {
    const deviceId = readDeviceId(request.query.deviceId);
    if (!deviceId) return void response.status(400).json({ ok: false, error: 'device_required' });
    if (profiles.ofDevice(deviceId)?.signedUp !== true) return void response.json({ ok: false, error: 'no_linked_account' });
    const tokens = (start: number) => Math.floor(driven.get({ deviceId, start })!.metres / METRES_PER_MILE);
    const earned = tokens(0);
    // The phone's midnight: the driver may be far from here.
    const today = readNumber(request.get('X-Midnight')) ?? new Date().setHours(0, 0, 0, 0);
    response.json({ ok: true, balance: earned, todayEarned: tokens(today), lifetimeEarned: earned });
  });

  const confirmed = records.prepare<{ deviceId: string }, { reports: number }>(`
    SELECT COUNT(*) AS reports FROM hazards WHERE device_id = ${OWNER} AND dismissed = 0 AND confirmations > dismissals`);
  app.get('/api/korvel-tambo/road-tokens/balance', (request, response) => {
    const deviceId = readDeviceId(request.query.deviceId);
    if (!deviceId) return void response.status(400).json({ ok: false, error: 'device_required' });
    // None has been converted yet, so all that were ever earned are still there.
    const earned = confirmed.get({ deviceId })!.reports * ROAD_TOKENS_A_REPORT;
    response.json({ ok: true, balance: earned, lifetimeEarned: earned });
  });
}
