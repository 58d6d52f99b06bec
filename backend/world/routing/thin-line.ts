import { type LngLat, METRES_PER_DEGREE, narrowingAt } from '../../../lib/geo.ts';

/** Less than a lane is wide. */
const ASIDE_M = 1;

/** The line without the points that lie on the straight way between others: what a far route has most of. */
export function thinLine(points: LngLat[]): LngLat[] {
  let last = 0;
  return points.filter((_, i) => {
    const isKept = i === 0 || i === points.length - 1 || !isStraight(points, last, i + 1);
    if (isKept) last = i;
    return isKept;
  });
}

function isStraight(points: LngLat[], from: number, to: number): boolean {
  const [lng, lat] = points[from]!;
  const lngMetres = METRES_PER_DEGREE * narrowingAt(lat);
  const east = (points[to]![0] - lng) * lngMetres;
  const north = (points[to]![1] - lat) * METRES_PER_DEGREE;
  const most = ASIDE_M * Math.hypot(east, north);
  for (let i = from + 1; i < to; i++) {
    const across = (points[i]![0] - lng) * lngMetres * north - (points[i]![1] - lat) * METRES_PER_DEGREE * east;
    if (Math.abs(across) > most) return false;
  }
  return true;
}
