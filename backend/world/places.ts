/*
 * Fills each cell with shops, services and perhaps a park, and translates between positions and
 * house numbers. A cell's places are drawn from one sequence that starts from its column and row,
 * set beside edges that have house numbers, and remembered under the cell's key. Placing and
 * looking up share one numbering rule: the right side of an edge has even numbers where they rise
 * along it and odd ones where they fall. `beside`, `addressOn`, `addressAt` and `houseOn` all rest
 * on that rule, so they have to change together.
 */
import { type LatLng, type LngLat, pointAt } from '../../lib/geo.ts';
import { remember } from '../bounded-cache.ts';
import { pick, series } from '../chance.ts';
import type { Place as FoundPlace } from '../streets.ts';
import { businessName, parkName, townName } from './names.ts';
import { bearing, bigEdges, type Edge, nearestRoad, streetEdges } from './network.ts';
import { type Cell, cellKey, nearLng, round6 } from './plan.ts';
import { isStreet } from './roads.ts';
import { quarter } from './town.ts';

/**
 * There is no distance here, since places are made for a cell, without a position to measure from.
 */
export interface Place extends Omit<FoundPlace, 'distanceMiles'> {
  /** Words under which people look for it, besides its name: what all of its type are or offer. */
  words: string;
}

interface PlaceKind {
  /**
   * Several types can share a kind: restaurant, fast_food and cafe are all 'food'.
   */
  kind: string;
  class: string;
  type: string;
  /** Chains have one name everywhere, so that people can come to prefer them. */
  names: string[];
  /** How many there are in a cell, on average. */
  number: number;
  hours?: string;
  words: string;
}

/**
 * The position in this list goes into ids and names, and the kinds take their draws from one
 * sequence in this order. Inserting or moving an entry therefore changes the places of the kinds
 * after it.
 */
const KINDS: PlaceKind[] = [
  { kind: 'food', class: 'amenity', type: 'restaurant', names: ['* Kitchen', '* Grill', 'The * Table', '* House', '* Pizza', '* Noodle Bar'], number: 1.6, hours: '11:00-22:00', words: 'restaurant food eat dinner lunch' },
  { kind: 'food', class: 'amenity', type: 'fast_food', names: ['Burger Barn', 'Taco Lantern', 'Golden Fry', 'Crisp & Quick'], number: 0.7, hours: '10:00-23:00', words: 'restaurant fast food' },
  { kind: 'food', class: 'amenity', type: 'cafe', names: ['Corner Mug Coffee', 'Corner Mug Coffee', '* Coffee House', '* Bakery'], number: 0.8, hours: '06:30-18:00', words: 'restaurant food cafe breakfast' },
  { kind: 'fuel', class: 'amenity', type: 'fuel', names: ['Northway Fuel', 'Violet Pump', 'Roadstar Gas', 'Milepost Fuel'], number: 0.7, hours: '24/7', words: 'gas station fuel petrol diesel gasoline rest stop restroom bathroom toilet' },
  { kind: 'grocery', class: 'shop', type: 'supermarket', names: ['Pantry Mart', 'Green Basket Market', 'Dayfresh Grocery', '* Food Market'], number: 0.5, hours: '07:00-22:00', words: 'grocery store supermarket market food' },
  { kind: 'hotels', class: 'tourism', type: 'hotel', names: ['Rest & Ride Hotel', 'Moonlit Inn', '* Hotel', '* Lodge'], number: 0.35, hours: '24/7', words: 'hotel motel inn lodging stay' },
  { kind: 'hospital', class: 'amenity', type: 'hospital', names: ['* General Hospital', '* Medical Center'], number: 0.12, hours: '24/7', words: 'hospital emergency room clinic' },
  { kind: 'hospital', class: 'amenity', type: 'clinic', names: ['* Urgent Care', '* Clinic'], number: 0.15, hours: '08:00-20:00', words: 'hospital clinic urgent care doctor' },
  { kind: 'pharmacy', class: 'amenity', type: 'pharmacy', names: ['Wellspring Pharmacy', '* Pharmacy'], number: 0.35, hours: '08:00-21:00', words: 'pharmacy drugstore medicine' },
  { kind: 'bank', class: 'amenity', type: 'bank', names: ['Harbor Savings Bank', 'First * Bank'], number: 0.3, hours: '09:00-17:00', words: 'bank atm cash money' },
  { kind: 'parking', class: 'amenity', type: 'parking', names: ['* Parking', 'Town Garage'], number: 0.3, hours: '24/7', words: 'parking garage carpark' },
  { kind: 'charging_station', class: 'amenity', type: 'charging_station', names: ['Bright Charge', 'Volt Stop'], number: 0.3, hours: '24/7', words: 'charging station charger electric ev' },
  { kind: 'school', class: 'amenity', type: 'school', names: ['* School', '* High School'], number: 0.3, words: 'school' },
  { kind: 'car_repair', class: 'shop', type: 'car_repair', names: ['* Auto Repair', 'Wrench & Wheel'], number: 0.25, hours: '08:00-18:00', words: 'car repair garage tire mechanic' },
  { kind: 'shop', class: 'shop', type: 'department_store', names: ['Everyday Depot', '* Books', '* Hardware Store', '* Outfitters'], number: 0.6, hours: '09:00-20:00', words: 'shop shopping store mall' },
];

/** Places stand back from the road, but near enough that whoever arrives there has arrived. */
const BESIDE_ROAD_M = 17;

export const placesOf: (cell: Cell) => Place[] = remember(600, cellKey, (cell) => {
  const random = series('places', cell.column, cell.row);
  // Without house numbers on its edge, a place would get an address of street and town only.
  const sites = [...bigEdges(cell), ...streetEdges(cell)].filter(
    ({ road, houses, metres }) => houses && road.kind !== 'minor' && isStreet(road) && metres > 60,
  );
  const places: Place[] = [];
  for (const [index, kind] of KINDS.entries()) {
    // The fraction is the chance of one more: 1.6 gives 2 places when the draw is 0.4 or more and
    // 1 otherwise, while 0.12 mostly gives none.
    const number = Math.floor(kind.number + random());
    for (let i = 0; i < number && sites.length; i++) {
      const edge = sites[Math.floor(random() * sites.length)]!;
      // Between 0.2 and 0.8 of the length keeps places off the corners: on an edge just over 60 m,
      // at least 12 m from either end.
      const at = beside(edge, 0.2 + 0.6 * random());
      // The name depends on the cell, the kind's index and `i`, not on `random`, so choosing it
      // does not shift later draws.
      const name = businessName(pick(kind.names, 'place', cell.column, cell.row, index, i), cell.column, cell.row, index, i);
      places.push({ ...at, id: `${cellKey(cell)}-${index}-${i}`, name, kind: kind.kind, class: kind.class, type: kind.type, hours: kind.hours, words: kind.words });
    }
  }
  const { park } = quarter(cell);
  if (park) {
    const [lng, lat] = park[0]!;
    // The point halfway round the outline. In a closed square of five points this is index 2, the
    // corner opposite the first; going 8% of the way there stays close to the first corner.
    const middle = park[Math.floor(park.length / 2)]!;
    const inside: LngLat = [lng + (middle[0] - lng) * 0.08, lat + (middle[1] - lat) * 0.08];
    // Longitudes of the plan may run past 180. The turn nearest to 0 makes 180.01 into -179.99.
    const at = { lat: round6(inside[1]), lng: round6(nearLng(inside[0], 0)) };
    places.push({
      ...at,
      id: `${cellKey(cell)}-park`,
      name: parkName(cell),
      address: addressAt(at) ?? townName(cell),
      kind: 'parks',
      class: 'leisure',
      type: 'park',
      hours: 'sunrise-sunset',
      words: 'park playground garden trail nature',
    });
  }
  return places;
});

/** A place on the right of an edge, at a part of its length. */
function beside(edge: Edge, part: number): LatLng & { address: string } {
  const [from, to] = [edge.points[0]!, edge.points.at(-1)!];
  // The part is measured on the straight line between both ends, so bends within the edge are
  // ignored. Adding 90 to the bearing points to the right of travel.
  const road = pointAt(from[1] + (to[1] - from[1]) * part, from[0] + (to[0] - from[0]) * part, edge.startBearing + 90, BESIDE_ROAD_M);
  return { lat: round6(road.lat), lng: round6(road.lng), address: addressOn(edge, part) };
}

/** The address of the right side of an edge. */
function addressOn({ houses, road, cell }: Edge, part: number): string {
  // Rounds to an even number, then adds 1 on an odd side. At part 0.3, houses 100 to 140 give 112,
  // and 140 to 100 give 128 + 1 = 129.
  const number = houses && 2 * Math.round((houses[0] + (houses[1] - houses[0]) * part) / 2) + oddSide(houses);
  return `${number ? `${number} ` : ''}${road.name}, ${townName(cell)}`;
}

/** Numbers rise along one side of a road, on the right the even ones. */
const oddSide = ([start, end]: [number, number]) => (start < end ? 0 : 1);

/** The postal address of a position, or null far from any street. */
export function addressAt(at: LatLng): string | null {
  const found = nearestRoad(at, null, isStreet);
  if (!found) return null;
  const { edge, along } = found;
  const part = along / edge.metres;
  // The angle clockwise from the edge's direction to the position; over 180 is left. On an edge
  // heading east (90), a position due north (0) gives 270.
  const isLeft = (bearing(found.at, [at.lng, at.lat]) - edge.startBearing + 360) % 360 > 180;
  // The left side is the right side of the opposite edge, where 0.3 of the way becomes 0.7.
  // Without an opposite edge, the right side's number serves both.
  return isLeft && edge.back ? addressOn(edge.back, 1 - part) : addressOn(edge, part);
}

/** Where a house number of a street is, or null when this part of the street has no such number. */
export function houseOn(edge: Edge, number: number): LatLng | null {
  const { houses } = edge;
  if (!houses || number % 2 !== oddSide(houses)) return null;
  // Works for falling numbers too: 131 on houses 140 to 100 is -9 / -40 = 0.225. If both ends have
  // the same number, the division gives NaN or infinity, which fails the range check and returns
  // null.
  const part = (number - houses[0]) / (houses[1] - houses[0]);
  return part >= 0 && part <= 1 ? beside(edge, part) : null;
}
