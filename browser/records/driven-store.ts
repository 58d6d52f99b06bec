import type { Driven } from '../../lib/route/journey.ts';
import { deviceStore } from '../storage.ts';

/** How far the driver has come on the stored route, for when the phone ends the page on the way. */
const DRIVEN_KEY = 'kt_route_driven';

/** Of a route line, by which a record is known to belong to it. */
type Stored = Driven & { lengthM: number };

export function storedDriven(lengthM: number): Driven | null {
  const stored = deviceStore.readJson<Partial<Stored>>(DRIVEN_KEY);
  const isOfLine = stored?.lengthM === Math.round(lengthM) && Number.isFinite(stored.along) && Number.isFinite(stored.at);
  return isOfLine ? { along: stored.along!, at: stored.at! } : null;
}

export const storeDriven = ({ along, at }: Driven, lengthM: number) =>
  deviceStore.writeJson(DRIVEN_KEY, { along: Math.round(along), at, lengthM: Math.round(lengthM) });

export const forgetDriven = () => deviceStore.remove(DRIVEN_KEY);
