import type { Express, Request } from 'express';
import { distanceBetween, type LatLng } from '../../lib/geo.ts';
import { ASKED_AHEAD } from '../../lib/speed-limit.ts';
import type { Records } from '../database.ts';
import { OWNER } from '../drivers.ts';
import { readDeviceId, readFields, readNumber, readPosition } from '../input.ts';
import { ifThereIsRoom, networkOf, sharedRoom } from '../room.ts';

const COOKIE = 'kt_driver';
const COOKIE_VALUE = /(?:^|; )kt_driver=([^;]+)/;
const COOKIE_LASTS_MS = 365 * 24 * 3_600_000;
/** Slower, a phone may as well be on foot. */
const SLOWEST_MPH = 5;
/** A longer halt ends a drive. */
const LONGEST_HALT_MS = 10 * 60_000;
/** Positions farther apart than any tunnel is long are a jump, not a stretch that was driven. */
const LONGEST_STRETCH_M = 5000;
/** In metres a second. Whoever seems to drive faster only says so. */
const FASTEST = 70;

/** More phones than one town has on its roads: beyond that their names are made up. */
const MOST_UNDERWAY = 5000;

interface Underway {
  network: string;
  /** None before the first stretch, so that a name that asks once leaves nothing behind. */
  drive: number | bigint | null;
  at: LatLng;
  time: number;
  begun: number;
  metres: number;
}

/**
 * Measures how far and how long drivers drive. The map page asks for the speed limit every few metres, so these
 * requests trace the drive; only its length is kept. They don't name the driver: a cookie from one that did tells.
 */
export function driveMeasuring(app: Express, records: Records): void {
  const keepFor = sharedRoom(records);
  const begin = records.prepare(`INSERT INTO drives (device_id, metres, started_at, ended_at) VALUES (${OWNER}, 0, @begun, @time)`);
  const extend = records.prepare('UPDATE drives SET metres = metres + ?, ended_at = ? WHERE id = ?');
  const underway = new Map<string, Underway>();

  app.use((request, response, next) => {
    const named = readDeviceId(request.get('X-Device-Id') ?? request.query.deviceId ?? readFields(request.body).deviceId);
    if (named && named !== driverOf(request)) {
      response.cookie(COOKIE, named, { httpOnly: true, secure: true, sameSite: 'strict', maxAge: COOKIE_LASTS_MS });
    }
    next();
  });

  app.get('/api/korvel-tambo/road/speed-limit', (request, _response, next) => {
    const driver = phoneOf(request);
    const at = request.query.reason === ASKED_AHEAD ? null : readPosition(request.query);
    if (driver && at && readNumber(request.query.speed, SLOWEST_MPH) !== null) follow(request, driver, at, Date.now());
    next();
  });

  function follow(request: Request, driver: string, at: LatLng, time: number): void {
    const last = underway.get(driver);
    // A clock that is set back begins another drive, too: the one before would stand still until it has caught up.
    if (last && Math.abs(time - last.time) < LONGEST_HALT_MS) {
      const stretch = distanceBetween(last.at.lat, last.at.lng, at.lat, at.lng);
      // By the whole drive: requests that a weak signal held up come all at once.
      const isDriven = stretch < LONGEST_STRETCH_M && last.metres + stretch <= (FASTEST * (time - last.begun)) / 1000;
      const metres = isDriven ? stretch : 0;
      const drive = extended(request, driver, last, metres, time);
      // Who asked last comes last.
      underway.delete(driver);
      underway.set(driver, { ...last, drive, at, time, metres: last.metres + metres });
      return;
    }
    underway.delete(driver);
    makeRoom(underway, time);
    underway.set(driver, { network: networkOf(request), drive: null, at, time, begun: time, metres: 0 });
  }

  function extended(request: Request, driver: string, { drive, begun }: Underway, metres: number, time: number): Underway['drive'] {
    if (!drive && !metres) return null;
    const extendedDrive = ifThereIsRoom(() => {
      const id = drive ?? keepFor(request, () => begin.run({ deviceId: driver, begun, time }).lastInsertRowid);
      extend.run(metres, time, id);
      return id;
    });
    return extendedDrive ?? drive;
  }
}

/** For one more. Made-up names end no drive of other networks, and of their own none that goes on. */
function makeRoom(underway: Map<string, Underway>, now: number): void {
  const counts = new Map<string, number>();
  for (const [driver, { network, time }] of underway) {
    if (now - time >= LONGEST_HALT_MS) underway.delete(driver);
    else counts.set(network, (counts.get(network) ?? 0) + 1);
  }
  if (underway.size < MOST_UNDERWAY) return;
  const most = Math.max(...counts.values());
  for (const [driver, { network }] of underway) if (counts.get(network) === most) return void underway.delete(driver);
}

/** The phone that asks, by its name or else by the cookie of an earlier call. */
export const phoneOf = (request: Request): string | null =>
  readDeviceId(request.get('X-Device-Id') ?? request.query.deviceId) ?? driverOf(request);

function driverOf(request: Request): string | null {
  const [, value] = COOKIE_VALUE.exec(request.headers.cookie ?? '') ?? [];
  try {
    return readDeviceId(decodeURIComponent(value ?? ''));
  } catch {
    return null;
  }
}
