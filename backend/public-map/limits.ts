import { own } from '../../lib/own.ts';
import { MPH_PER_KMH } from '../../lib/units.ts';

/** Miles per hour; null where nobody has noted the sign. */
export type Limit = number | 'none' | null;

/** Reads the map's own notation: "50" is in kilometres, "30 mph" in miles. */
export function readLimit(text = ''): Limit {
  if (text === 'none') return 'none';
  const [, number, unit] = /^(\d+)\s*(km\/h|kmh|kph|mph|)(?:$|;)/.exec(text.trim()) ?? [];
  return number ? Math.round(Number(number) * (unit === 'mph' ? 1 : MPH_PER_KMH)) : null;
}

/** What usually holds on a road of its kind. */
const USUAL: Partial<Record<string, number>> = {
  motorway: 70,
  trunk: 60,
  primary: 50,
  secondary: 45,
  tertiary: 40,
  unclassified: 35,
  residential: 30,
};

export const usualLimit = (highway: string): number | null => own(USUAL, highway) ?? null;
