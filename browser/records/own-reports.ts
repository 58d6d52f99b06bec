import { deviceStore } from '../storage.ts';

const KEY = 'kt_own_hazard_reports';
/** A report lasts for hours, and nobody makes more in that time. */
const MOST = 100;

const ids = () => {
  const stored = deviceStore.readJson<unknown>(KEY);
  return Array.isArray(stored) ? stored : [];
};

/** Drivers need no warning of what they have reported themselves. */
export const isOwnReport = (hazardId: string | undefined): boolean => hazardId !== undefined && ids().includes(hazardId);

export function rememberOwnReport(hazardId: unknown): void {
  if (typeof hazardId === 'string') deviceStore.writeJson(KEY, [...ids(), hazardId].slice(-MOST));
}
