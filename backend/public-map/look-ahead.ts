import { randomUUID } from 'node:crypto';
import { distanceBetween, type LatLng, type LngLat, pointAt } from '../../lib/geo.ts';
import type { Streets } from '../streets.ts';
import { askerNow } from './ask.ts';
import type { MapSquares } from './map-squares.ts';
import type { OnRoad } from './roads.ts';
import { type Square, SQUARE_M, squareAt, squaresAlong, squaresAround } from './squares.ts';

/** Of one network. */
const MOST_WAYS = 30;
/** Of all ways together: some thirty megabytes. */
const MOST_SQUARES = 200_000;
/** What one question asks for: some thirty kilometres of a way. */
const MOST_AT_ONCE = 45;
/** The map service may need a minute; so many squares take longer than that on any road. */
const SOON = 4;
/** From the end of the way to the place that lies there. */
const AT_END_M = 300;
/** Without a way, the driver may turn anywhere. */
const NEARBY_M = 700;
const AHEAD_M = [0, 1000, 2000, 3000, 4000];

/** One that a driver may choose. */
export interface OfferedWay {
  id: string;
  end: LngLat;
  squares: Square[];
}

interface Way extends OfferedWay {
  /** Where on the way each of them comes. */
  places: Map<Square, number>;
}

export const wayAlong = (line: LngLat[]): OfferedWay => ({ id: randomUUID(), end: line.at(-1)!, squares: squaresAlong(line) });

/** Fetches what lies ahead of drivers before they are there, with few questions. */
export function lookAhead(squares: MapSquares<OnRoad>) {
  /** By network, since others drive elsewhere. Those that somebody has looked at last come first. */
  const known = new Map<string, Way[]>();
  let held = 0;
  const sizeOf = (network: string) => (known.get(network) ?? []).reduce((sum, { squares }) => sum + squares.length, 0);
  const forget = (network: string) => {
    held -= sizeOf(network);
    known.delete(network);
  };
  const waysNow = () => known.get(askerNow().network) ?? [];
  const keep = (ways: Way[]) => {
    const { network } = askerNow();
    forget(network);
    known.set(network, ways.slice(0, MOST_WAYS));
    held += sizeOf(network);
    for (const oldest of known.keys()) {
      if (held <= MOST_SQUARES || oldest === network) break;
      forget(oldest);
    }
  };
  const fetchFrom = (way: Square[], from: number) => squares.fetch(way.slice(from, from + MOST_AT_ONCE));

  return {
    /** Keeps the ways that somebody chooses from, the likeliest first. */
    remember(offered: OfferedWay[]): void {
      const added = offered.map((way): Way => ({ ...way, places: new Map(way.squares.map((square, i) => [square, i])) }));
      keep([...added, ...waysNow()]);
    },
    setOut({ routeId, destination }: Parameters<Streets['setOut']>[0]): void {
      const isThere = ({ end: [lng, lat] }: Way) => destination !== null && distanceBetween(destination.lat, destination.lng, lat, lng) < AT_END_M;
      const ways = waysNow();
      const chosen = ways.find((way) => (routeId ? routeId.startsWith(way.id) : isThere(way)));
      if (!chosen) return;
      keep([chosen, ...ways.filter((way) => way !== chosen)]);
      fetchFrom(chosen.squares, 0);
    },
    /** Somebody is there. Also who has told nobody which way they take is on one of those that they were offered. */
    passing(at: LatLng, heading: number | null): void {
      const here = squareAt(at);
      const way = waysNow().find(({ places }) => places.has(here));
      if (way) {
        const from = way.places.get(here)!;
        if (!way.squares.slice(from, from + SOON).every(squares.isNew)) fetchFrom(way.squares, from);
        return;
      }
      const ahead = heading === null ? at : pointAt(at.lat, at.lng, heading, NEARBY_M);
      if (squaresAround(ahead, NEARBY_M).every(squares.isNew)) return;
      const places = heading === null ? [at] : AHEAD_M.map((metres) => pointAt(at.lat, at.lng, heading, metres));
      squares.fetch([...new Set(places.flatMap((place) => squaresAround(place, SQUARE_M)))]);
    },
  };
}
