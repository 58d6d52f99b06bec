import { METRES_PER_MILE } from '../units.ts';

interface WayLeft {
  minutes?: number;
  /** On the driver's clock. */
  arrival?: string;
  metres?: number;
}

/** How long the way still takes, and how far it is. */
export function wayLeftWords({ minutes, arrival, metres }: WayLeft): string {
  const time = [minutes && `About ${minutes} minute${minutes === 1 ? '' : 's'} remaining.`, arrival && `Arriving around ${arrival}.`];
  const miles = metres ? ` ${(metres / METRES_PER_MILE).toFixed(1)} miles to go.` : '';
  return (time.filter(Boolean).join(' ') || 'Route time unavailable.') + miles;
}
