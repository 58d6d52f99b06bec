/*
 * Makes up to three round trips from one start for a category and a duration. generateLoops runs
 * one generateLoop for each offset, all at the same time, and each of them gives findLoop a
 * bearing, a spread and a length in minutes. findLoop gets its ways through a callback that asks
 * window.ktFetchRoute for a route from the start back to the start, so the route adapter has to be
 * installed first.
 */
import { kt2 } from '../../browser/kt2.ts';
import type { LatLng } from '../../lib/geo.ts';
import type { AdaptedRoute } from '../../lib/route/directions.ts';
import { findLoop } from '../../lib/route/loop.ts';
import { METRES_PER_MILE } from '../../lib/units.ts';

export const CATEGORIES = [
  { id: 'mommy', name: 'Mommy Route', icon: '💜', words: 'Smooth · Calm · Familiar', colour: '#a855f7', spread: 45 },
  { id: 'scenic', name: 'Scenic Drive', icon: '🏔️', words: 'Beautiful · Relaxing · Open', colour: '#06b6d4', spread: 90 },
  { id: 'chill', name: 'Chill Drive', icon: '🌿', words: 'Easy · Low traffic · Flowing', colour: '#22c55e', spread: 60 },
  { id: 'night', name: 'Night Drive', icon: '🌙', words: 'Quiet · Dark roads · Vibes', colour: '#6366f1', spread: 120 },
  { id: 'quick', name: 'Quick Drive', icon: '⚡', words: 'Fast · Efficient · 30 min', colour: '#facc15', spread: 180, minutes: 30 },
  { id: 'adventure', name: 'Adventure', icon: '🧭', words: 'Curvy · Hills · Unknown', colour: '#f97316', spread: 180 },
  { id: 'loop', name: 'Loop Drive', icon: '🔄', words: 'Circle back · Returns home', colour: '#ec4899', spread: 90 },
  { id: 'stress', name: 'Stress Relief', icon: '🕊️', words: 'Gentle · Wide · Peaceful', colour: '#34d399', spread: 45 },
] as const;

export const DURATIONS = [
  { label: '30 min', minutes: 30 },
  { label: '1 hr', minutes: 60 },
  { label: '1.5 hr', minutes: 90 },
  { label: '2 hr', minutes: 120 },
] as const;

export type Duration = (typeof DURATIONS)[number];
/**
 * The constant list gives spread literal types such as 45; it is widened to number because
 * generateLoops puts sums of its own there.
 */
export type Category = Omit<(typeof CATEGORIES)[number], 'spread'> & {
  /** Degrees between the directions of the loop's two turning places. */
  spread: number;
  /** As long as it says itself. */
  minutes?: number;
};

/** A drive that ends where it began. */
export interface LoopRoute {
  route: AdaptedRoute;
  category: Category;
  duration: Duration;
  /** Miles, with one decimal. */
  distanceMi: string;
  durationMins: number;
  startLat: number;
  startLng: number;
  wp1: LatLng;
  wp2: LatLng;
  /** From 1. */
  variant: number;
}

/** Degrees by which the three loops' second turning places lie apart; the first is the same. */
const OFFSETS = [0, 120, 240];

async function generateLoop(start: LatLng, category: Category, duration: Duration, variant: number): Promise<LoopRoute> {
  const { activeHeading, gpsPosition, settings } = kt2();
  // A heading of 0 or NaN counts as none, so the next source is asked, and in the end chance
  // decides.
  const bearing = activeHeading || gpsPosition?.heading || Math.random() * 360;
  const wishes = settings?.getDrivePrefs?.();
  // Without wishes this stays undefined and spreads to nothing, so the adapter falls back to the
  // stored settings. With them, a plain false is passed on and overrules those settings.
  const avoid = wishes && {
    avoidHighways: Boolean(wishes['avoid_highways']),
    avoidTolls: Boolean(wishes['avoid_tolls']),
  };
  // What findLoop passes is spread last, so it wins over the heading and wishes set here.
  const route = await findLoop({ start, bearing, spread: category.spread, minutes: duration.minutes }, async (via) => {
    const options = { ...avoid, heading: gpsPosition?.heading, ...via };
    return (await window.ktFetchRoute!(start.lat, start.lng, start.lat, start.lng, options)).routes[0]!;
  });
  const [wp1, wp2] = route.via as [LatLng, LatLng];
  return {
    route,
    category,
    duration,
    distanceMi: (route.distance / METRES_PER_MILE).toFixed(1),
    durationMins: Math.round(route.duration / 60),
    startLat: start.lat,
    startLng: start.lng,
    wp1,
    wp2,
    variant,
  };
}

/** Those that can be driven, in the order of their variants. */
export async function generateLoops(start: LatLng, category: Category, duration: Duration): Promise<LoopRoute[]> {
  // Scenic Drive with a spread of 90 gives 90, 210 and 330; Quick Drive with 180 gives 180, 300
  // and, past the full circle, 60. Each failure is caught on its own, so one loop without a route
  // does not cost the other two.
  const loops = await Promise.all(
    OFFSETS.map((offset, i) =>
      generateLoop(start, { ...category, spread: (category.spread + offset) % 360 }, duration, i + 1).catch((error: Error) => {
        console.warn('[OD] Route gen failed:', error.message);
        return null;
      }),
    ),
  );
  // The list may be empty, which callers have to expect; a variant keeps its number when an
  // earlier one is dropped.
  return loops.filter((loop) => loop !== null);
}
