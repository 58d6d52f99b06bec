import { bearingBetween, distanceBetween, type LatLng, type LngLat } from '../../lib/geo.ts';

/** A line that can be asked by the metres along it. */
export interface MeasuredLine {
  length: number;
  at(metres: number): LatLng;
  headingAt(metres: number): number;
  /** The line as far as some metres along it. */
  until(metres: number): LngLat[];
}

export function measure(line: LngLat[]): MeasuredLine {
  const reached = [0];
  for (let i = 1; i < line.length; i++) {
    const [a, b] = [line[i - 1]!, line[i]!];
    reached.push(reached[i - 1]! + distanceBetween(a[1], a[0], b[1], b[0]));
  }
  const length = reached.at(-1)!;

  /** The stretch between two points of the line on which the metres lie. */
  const stretchAt = (metres: number) => {
    let low = 0;
    let high = line.length - 1;
    while (high - low > 1) {
      const middle = (low + high) >> 1;
      if (reached[middle]! <= metres) low = middle;
      else high = middle;
    }
    return { a: line[low]!, b: line[high]!, from: reached[low]!, to: reached[high]! };
  };
  const at = (metres: number) => {
    const { a, b, from, to } = stretchAt(metres);
    const part = to > from ? Math.min(1, Math.max(0, (metres - from) / (to - from))) : 0;
    return { lng: a[0] + (b[0] - a[0]) * part, lat: a[1] + (b[1] - a[1]) * part };
  };
  return {
    length,
    at,
    headingAt(metres) {
      const { a, b } = stretchAt(metres);
      return bearingBetween(a[1], a[0], b[1], b[0]);
    },
    until(metres) {
      const end = at(metres);
      return [...line.filter((_, i) => reached[i]! < metres), [end.lng, end.lat]];
    },
  };
}
