import { distanceBetween, type LatLng, METRES_PER_DEGREE, narrowingAt } from '../../lib/geo.ts';

interface Typed extends LatLng {
  type: string;
}

/**
 * Tells whether something of the same type lies nearer than so many metres to a place. A city has ten thousand crossings,
 * and to compare all with all would keep everybody waiting: only those of about the same latitude are looked at.
 */
export function besideSame(metres: number, known: Iterable<Typed> = []) {
  const reach = (metres * 1.01) / METRES_PER_DEGREE;
  const rows = new Map<string, LatLng[]>();
  const rowOf = ({ type, lat }: Typed, step = 0) => `${Math.floor(lat / reach) + step} ${type}`;
  const add = (one: Typed) => {
    const row = rows.get(rowOf(one));
    if (row) row.push(one);
    else rows.set(rowOf(one), [one]);
  };
  for (const one of known) add(one);
  return {
    add,
    has(one: Typed): boolean {
      const width = reach / Math.max(0.01, narrowingAt(one.lat));
      const isBeside = ({ lat, lng }: LatLng) => {
        const apart = Math.abs(lng - one.lng);
        return (apart <= width || apart >= 360 - width) && distanceBetween(one.lat, one.lng, lat, lng) < metres;
      };
      return [-1, 0, 1].some((step) => rows.get(rowOf(one, step))?.some(isBeside));
    },
  };
}
