import { storedDeviceId } from '../../browser/records/device-id.ts';
import { askJson } from '../../browser/requests.ts';
import type { Edit } from './vehicle-form.ts';
import type { GarageVehicle } from './vehicle.ts';

const PATH = '/api/korvel-tambo/garage';
/** Photos come and go with the vehicles, over whatever link there is. */
const PATIENCE_MS = 45_000;

interface Reply {
  ok?: boolean;
  error?: string;
}

export interface Garage extends Reply {
  vehicles?: GarageVehicle[];
  activeGarageVehicleId?: string;
}

const NO_ANSWER = { ok: false, error: 'network_error' };

/** Never rejects: what can't be sent or read is a refusal. */
const ask = <T extends Reply>(address: string, body?: object): Promise<T | typeof NO_ANSWER> =>
  askJson<T | null>(address, { body, timeoutMs: PATIENCE_MS }).then(
    (reply) => reply ?? NO_ANSWER,
    () => NO_ANSWER,
  );

export async function loadGarage(deviceId = storedDeviceId()): Promise<Garage> {
  const garage: Garage = await ask<Garage>(`${PATH}?deviceId=${encodeURIComponent(deviceId ?? '')}`);
  if (!Array.isArray(garage.vehicles)) return { ...garage, vehicles: undefined };
  // One that is damaged must not cost the driver the others.
  const vehicles = garage.vehicles.filter(Boolean).map((vehicle) => ({ ...vehicle, vehicleId: vehicle.vehicleId || String(vehicle['id']) }));
  return { ...garage, vehicles };
}

/** Changes wait for each other: what one has saved lies under the next. */
let last: Promise<unknown> = Promise.resolve();
function inTurn<T>(change: () => Promise<T>): Promise<T> {
  const done = last.then(change);
  last = done;
  return done;
}

export interface Saved extends Reply {
  /** As the garage has it then. */
  vehicle?: GarageVehicle;
  /** Another phone has removed the vehicle, and so it stays. */
  isGone?: boolean;
}

/**
 * The garage takes vehicles whole. So what was changed is laid over what it holds by now: other phones may have saved
 * since, and the answer to a new vehicle may have got lost.
 */
export const saveVehicle = ({ vehicleId, isNew, changes, shown }: Edit, deviceId = storedDeviceId()): Promise<Saved> =>
  inTurn(async () => {
    const { ok, error, vehicles } = await loadGarage(deviceId);
    if (!ok || !vehicles) return { ok: false, error };
    const held = vehicles.find((vehicle) => vehicle.vehicleId === vehicleId);
    if (!held && !isNew) return { ok: false, isGone: true };
    // The older pages know vehicles by `id`.
    const vehicle = { id: vehicleId, ...shown, ...held, ...changes, vehicleId };
    return { ...(await ask<Reply>(PATH, { deviceId, vehicle })), vehicle };
  });

export const removeVehicle = (vehicleId: string) => inTurn(() => ask<Reply>(PATH, { deviceId: storedDeviceId(), vehicleId, remove: true }));
export const chooseVehicle = (vehicleId: string, deviceId = storedDeviceId()) => ask<Reply>(`${PATH}/active`, { deviceId, vehicleId });
