import { deviceStore } from '../storage.ts';

const KEY = 'kt_own_hazard_reports';
/** A report lasts for hours, and nobody makes more in that time. */
const MOST = 100;

const ids = () => {
  const stored = deviceStore.readJson<unknown>(KEY);
  return Array.isArray(stored) ? stored : [];
};

/** Drivers need no warning of what they have reported themselves or said to be gone. */
export const isKnownReport = (hazardId: string | undefined): boolean => hazardId !== undefined && ids().includes(hazardId);

/** An id for a report that is about to be sent: it is known for the phone's own even when no answer comes. */
export function newReportId(): string {
  const id = crypto.randomUUID();
  rememberReport(id);
  return id;
}

export function rememberReport(hazardId: unknown): void {
  if (typeof hazardId === 'string' && !isKnownReport(hazardId)) deviceStore.writeJson(KEY, [...ids(), hazardId].slice(-MOST));
}
