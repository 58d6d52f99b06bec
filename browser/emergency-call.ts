import { type EmergencyNumber, emergencyNumberAt } from '../lib/emergency-number.ts';
import type { LatLng } from '../lib/geo.ts';
import { placePosition } from '../lib/places/place-position.ts';
import { storedPosition } from './position.ts';

export interface EmergencyCall {
  number: EmergencyNumber;
  address: `tel:${EmergencyNumber}`;
  /** Digit by digit: a voice would make "one hundred and twelve" of 112. */
  spoken: string;
}

/** How to call for help where the driver is, or was last. */
export function emergencyCall(position: LatLng | null | undefined): EmergencyCall {
  const number = emergencyNumberAt(position ?? placePosition(storedPosition()));
  return { number, address: `tel:${number}`, spoken: number === '911' ? number : [...number].join(' ') };
}
