/*
 * Measures trip and lifetime distance from a driver reading taken every 1.5 seconds.
 * installDistanceCounter keeps the Counting between ticks and passes it to countDistance, which
 * changes nothing itself and returns the next state with the metres and time to add. The tick adds
 * them up, stores the lifetime on the device and publishes the totals on window and in the trip
 * pill.
 */
import { kt2 } from '../browser/kt2.ts';
import { whenReady } from '../browser/page/ready.ts';
import { deviceStore } from '../browser/storage.ts';
import { distanceBetween } from '../lib/geo.ts';
import { METRES_PER_MILE, MPH_PER_MPS_EXACT } from '../lib/units.ts';
import { type DriverReading, readDriver } from './driver-reading.ts';

/**
 * Replaced as a whole at each reading. Without a position the former one stays, so updatedAt tells
 * its age. Session metres keep their fractions, lifetime metres are whole.
 */
export interface VehicleStats {
  version: 'V83AB';
  sessionMeters: number;
  sessionMiles: number;
  lifetimeMeters: number;
  lifetimeMiles: number;
  movingMs: number;
  movingMinutes: number;
  speedMph: number;
  lastGps: object | null;
  updatedAt: number;
}

const LIFETIME_KEY = 'kt_vehicle_lifetime_meters_v83ab';
const TICK_EVERY_MS = 1500;
const MOVING_MPH = 2.5;
const SHORTEST_M = 3;
const LONGEST_M = 180;
const FASTEST_MPH = 115;

/** Where the distance is measured from, and when the driver was last moving. */
export interface Counting {
  anchor: DriverReading | null;
  lastMovingAt: number | null;
}

export interface Counted {
  next: Counting;
  metres: number;
  movingMs: number;
}

/** What a reading adds: short steps add up until they are worth counting, jumps and stops start afresh. */
export function countDistance({ anchor, lastMovingAt }: Counting, here: DriverReading): Counted {
  const isMoving = here.speedMph >= MOVING_MPH;
  // A page that slept for a minute adds 5000 ms, and a clock set back adds 0. The first moving
  // reading after a stop adds nothing.
  const movingMs = isMoving && lastMovingAt !== null ? Math.min(5000, Math.max(0, here.ts - lastMovingAt)) : 0;
  const nextMovingAt = isMoving ? here.ts : null;
  const goOn = (from: DriverReading, metres = 0): Counted => ({
    next: { anchor: from, lastMovingAt: nextMovingAt },
    metres,
    movingMs,
  });
  if (!anchor) return goOn(here);
  const metres = distanceBetween(anchor.lat, anchor.lng, here.lat, here.lng);
  if (metres > LONGEST_M || !isMoving) return goOn(here);
  // At least one second, so that two readings with the same time don't divide by zero.
  const seconds = Math.max(1, (here.ts - anchor.ts) / 1000);
  const isPlausible = (metres / seconds) * MPH_PER_MPS_EXACT <= FASTEST_MPH;
  // Keeping the anchor lets short steps add up: 2 m counts nothing, 2 m more makes 4 and counts
  // them all. Steps that are too fast keep it too: 150 m in 1.5 s is 224 mph, above the 115
  // allowed.
  return metres >= SHORTEST_M && isPlausible ? goOn(here, metres) : goOn(anchor);
}

/**
 * Missing, unreadable or negative text counts as 0.
 */
const readLifetime = () => Math.max(0, Math.round(Number(deviceStore.readText(LIFETIME_KEY)) || 0));

/** Counts the miles of this visit and of the vehicle's life, in the background. */
export function installDistanceCounter(): void {
  let counting: Counting = { anchor: null, lastMovingAt: null };
  let sessionMeters = 0;
  let movingMs = 0;

  const tick = (pill: HTMLElement) => {
    const here = readDriver();
    if (!here) return;
    const counted = countDistance(counting, here);
    counting = counted.next;
    sessionMeters += counted.metres;
    movingMs += counted.movingMs;
    // Rounded at each write: 100 m stored and 20.4 m counted give 120.
    if (counted.metres > 0) deviceStore.writeText(LIFETIME_KEY, String(Math.round(readLifetime() + counted.metres)));
    const lifetimeMeters = readLifetime();
    window.KTVehicleStats = {
      version: 'V83AB',
      sessionMeters,
      sessionMiles: sessionMeters / METRES_PER_MILE,
      lifetimeMeters,
      lifetimeMiles: lifetimeMeters / METRES_PER_MILE,
      movingMs,
      movingMinutes: movingMs / 60_000,
      speedMph: here.speedMph,
      lastGps: here,
      updatedAt: Date.now(),
    };
    pill.textContent = `Trip ${(sessionMeters / METRES_PER_MILE).toFixed(2)} mi`;
  };

  whenReady(() => {
    const pill = document.createElement('div');
    pill.id = 'ktDistanceClockV83AB';
    pill.textContent = 'Trip 0.00 mi';
    document.body.append(pill);
    setInterval(() => tick(pill), TICK_EVERY_MS);
    // Gives null until the first tick that finds a position.
    kt2().getVehicleStatsV83AB = () => window.KTVehicleStats ?? null;
  });
}
