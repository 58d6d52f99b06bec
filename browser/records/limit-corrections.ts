import { kt2 } from '../kt2.ts';
import { deviceStore } from '../storage.ts';

const KEY = 'kt_speed_limit_corrections_v1';
const MOST_KEPT = 100;

interface Correction {
  mph: number;
  lat: number | null;
  lng: number | null;
  at: number;
}

/** Keeps what drivers correct on the device, newest last. The sign goes on showing posted limits only. */
export function correctSpeedLimit(mph: number, lat?: number | object, lng?: number): boolean {
  // A spoken correction comes with how it was said instead of where.
  const place = typeof lat === 'number' ? { lat, lng } : kt2().gpsPosition;
  const correction: Correction = { mph, lat: place?.lat ?? null, lng: place?.lng ?? null, at: Date.now() };
  const kept = deviceStore.readJson<Correction[]>(KEY) ?? [];
  return deviceStore.writeJson(KEY, [...kept, correction].slice(-MOST_KEPT));
}
