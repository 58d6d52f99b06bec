import { deviceStore } from '../../browser/storage.ts';

/** Keeps where the driver wants to go until a page can search for it. Answers whether the device took it. */
export const keepPendingDestination = (wanted: object) =>
  deviceStore.writeJson('kt_pending_voice_destination', { ...wanted, createdAt: Date.now() });
