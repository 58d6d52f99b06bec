import { angleBetween, distanceBetween, type LatLng } from '../lib/geo.ts';
import type { AnyFix } from '../lib/gps-fix.ts';
import type { GuessedPlace } from '../lib/route/guessed-place.ts';
import { placeOnRoute } from '../lib/route/journey.ts';
import { pointAlong } from '../lib/route/route-progress.ts';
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

export const isKnownPlace = ({ isSure, withinM }: GuessedPlace) => isSure && withinM <= SURE_WITHIN_M;

/** While the signal is weak the journey knows the place better than any reading. */
function placeOnTheWay(): DriverPlace | null {
  const guess = guessedPlace();
  return guess && isKnownPlace(guess) ? { lat: guess.lat, lng: guess.lng, speed: guess.mph, heading: guess.heading } : null;
}

export function driverForWarnings(): DriverPlace | null {
  const { gpsPosition: fix } = kt2();
  const lastFix = fix && { lat: fix.lat, lng: fix.lng, speed: fix.speed, heading: driverHeading() ?? 0 };
  return placeOnTheWay() ?? lastFix ?? null;
}

/** Readings wander from street to street, and lie by their accuracy off the road that the driver is on. */
const ON_ROAD_M = 15;
const OFF_BY = 2.5;
const SAME_WAY_DEG = 45;
/** In a bend the driver may be so much farther on, or less far. */
const BEND_M = 30;
/** Where roads meet, the driver is as much on each of them: so far before it, on their own. */
const JUNCTION_M = 8;

/** Whoever goes along their route is on its road, which no reading shows as well. Null for who may be on another one. */
export function placeOnOwnRoad({ lat, lng, heading, accuracy }: LatLng & AnyFix): (LatLng & { heading: number }) | null {
  const journey = theJourney();
  const found = journey && placeOnRoute(journey, { lat, lng });
  if (!found) return null;
  const ahead = (metres: number) => pointAlong(found.line, Math.max(0, found.along + metres));
  const place = ahead(0);
  const isNear = distanceBetween(lat, lng, place.lat, place.lng) <= Math.max(ON_ROAD_M, OFF_BY * (accuracy ?? 0));
  const goesAlong = !heading || [-BEND_M, 0, BEND_M].some((metres) => angleBetween(heading, ahead(metres).heading) <= SAME_WAY_DEG);
  return isNear && goesAlong ? ahead(-JUNCTION_M) : null;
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
