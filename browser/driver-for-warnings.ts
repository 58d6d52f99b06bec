import type { LatLng } from '../lib/geo.ts';
import { placeOnRoute } from '../lib/route/journey.ts';
import { type WayLeft, wayLeft } from '../lib/route/way-ahead.ts';
import { driverHeading } from './driver-heading.ts';
import { theJourney } from './journey.ts';
import { kt2 } from './kt2.ts';
import { guessedPlace } from './weak-signal.ts';

/** Where warnings take the driver to be. */
export interface DriverPlace extends LatLng {
  /** Miles per hour. */
  speed: number;
  heading: number;
}

/** Farther off, a sign may lie behind the driver already. */
const SURE_WITHIN_M = 60;

/** While the signal is weak the journey knows the place better than any reading. */
function placeOnTheWay(): DriverPlace | null {
  const guess = guessedPlace();
  const isKnown = guess?.isSure && guess.withinM <= SURE_WITHIN_M;
  return isKnown ? { lat: guess.lat, lng: guess.lng, speed: guess.mph, heading: guess.heading } : null;
}

export function driverForWarnings(): DriverPlace | null {
  const { gpsPosition: fix } = kt2();
  const lastFix = fix && { lat: fix.lat, lng: fix.lng, speed: fix.speed, heading: driverHeading() ?? 0 };
  return placeOnTheWay() ?? lastFix ?? null;
}

/** The way before the driver, who may follow a route. Nothing lies ahead of who hasn't moved yet, unless the phone has a compass. */
export function wayBefore({ lat, lng }: LatLng): WayLeft {
  const journey = theJourney();
  return wayLeft({ lat, lng, heading: driverHeading() ?? Number.NaN, road: kt2().currentRoadName }, journey && placeOnRoute(journey, { lat, lng }));
}

/** Calls with each place of the driver: those of good readings, and those on the route that the journey is sure of. */
export function watchForWarnings(work: (at: DriverPlace) => void): void {
  const tell = () => work(driverForWarnings()!);
  (kt2()._gpsSubscribers ??= []).push(() => placeOnTheWay() ?? tell());
  window.addEventListener('kt:guessed-place', () => placeOnTheWay() && tell());
}
