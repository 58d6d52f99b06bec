import { storedDeviceId } from '../../browser/records/device-id.ts';
import { askJson } from '../../browser/requests.ts';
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
  // One that is damaged must not cost the driver the others.
  return Array.isArray(garage.vehicles) ? { ...garage, vehicles: garage.vehicles.filter(Boolean) } : garage;
}
export const saveVehicle = (vehicle: GarageVehicle, deviceId = storedDeviceId()) => ask<Reply>(PATH, { deviceId, vehicle });
export const removeVehicle = (vehicleId: string) => ask<Reply>(PATH, { deviceId: storedDeviceId(), vehicleId, remove: true });
export const chooseVehicle = (vehicleId: string, deviceId = storedDeviceId()) => ask<Reply>(`${PATH}/active`, { deviceId, vehicleId });
/** The way of an older page: the whole list at once. What the garage holds besides stays. */
export const saveVehicles = (vehicles: GarageVehicle[], activeGarageVehicleId: string, deviceId = storedDeviceId()) =>
  ask<Reply>(PATH, { deviceId, vehicles, activeGarageVehicleId });
