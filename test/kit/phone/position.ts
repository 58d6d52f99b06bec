/*
 * Answers the page's geolocation requests from the phone's state. Each request waits in a shared
 * map with a timer for its first answer, and a new reading from the test answers all open ones at
 * once. Single requests leave the map with their first answer, while watches stay until they are
 * cleared or refused.
 */
import type { Reading } from '../track.ts';
import { after, forget, now } from './clock.ts';
import type { PhoneState } from './state.ts';

interface Request {
  onReading: PositionCallback;
  onError: PositionErrorCallback | null | undefined;
  once: boolean;
  timer: number;
}

const requests = new Map<number, Request>();
let lastId = 0;

/** Takes a request that waits for an answer; a single reading is then done. */
function answered(id: number): Request | undefined {
  const request = requests.get(id);
  if (request) forget(request.timer);
  if (request?.once) requests.delete(id);
  return request;
}

function give(id: number, { lat, lng, ...rest }: Reading): void {
  const coords = { latitude: lat, longitude: lng, altitude: null, altitudeAccuracy: null, ...rest };
  answered(id)?.onReading({ coords, timestamp: now() } as GeolocationPosition);
}

function refuse(id: number, code: number, message: string): void {
  const request = answered(id);
  // Who was refused once hears nothing any more, also when it is allowed later.
  if (code === 1) requests.delete(id);
  request?.onError?.({ code, message, PERMISSION_DENIED: 1, POSITION_UNAVAILABLE: 2, TIMEOUT: 3 });
}

/** Puts the phone's position into the test's hands: what it returns takes the next reading. */
export function installPosition(state: PhoneState): (reading: Reading) => void {
  const request = (once: boolean, ...[onReading, onError, options]: Parameters<Geolocation['watchPosition']>) => {
    const id = ++lastId;
    const firstAnswer = () => {
      if (state.refused.includes('position')) refuse(id, 1, 'User denied Geolocation');
      else if (state.position) give(id, state.position);
      else refuse(id, 3, 'Timeout expired');
    };
    const isKnown = state.position !== null || state.refused.includes('position');
    // A known position or refusal is answered after 1 ms, so that a watching page has its id
    // before the callback runs. Otherwise the timer stands for the page's timeout, and a reading
    // that comes sooner calls it off.
    requests.set(id, { onReading, onError, once, timer: after(isKnown ? 1 : (options?.timeout ?? Infinity), firstAnswer) });
    return id;
  };
  Object.assign(Geolocation.prototype, {
    getCurrentPosition: (...wanted: Parameters<Geolocation['getCurrentPosition']>) => void request(true, ...wanted),
    watchPosition: (...wanted: Parameters<Geolocation['watchPosition']>) => request(false, ...wanted),
    clearWatch: (id: number) => void requests.delete(id),
  });

  return (reading) => {
    state.position = reading;
    // The ids are copied first: a callback that asks again adds to the map, and a walk over the
    // map itself would reach that new request too.
    if (!state.refused.includes('position')) for (const id of [...requests.keys()]) give(id, reading);
  };
}
