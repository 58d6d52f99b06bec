import { deviceStore } from './storage.ts';

export const DEVICE_ID_KEY = 'kt_device_id';

/** The identity that the account pages have given this phone, if it has one yet. */
export const storedDeviceId = () => deviceStore.readText(DEVICE_ID_KEY);
