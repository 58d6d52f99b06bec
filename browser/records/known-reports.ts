import { deviceStore } from '../storage.ts';

const KEY = 'kt_own_hazard_reports';
/** A report lasts for hours, and nobody makes more in that time. */
const MOST = 100;

const ids = () => {
  const stored = deviceStore.readJson<unknown>(KEY);
  return Array.isArray(stored) ? stored : [];
};

const GONE_KEY = 'kt_hazards_gone';
/** What the driver has said to be gone, and when others had seen it last: by the service's clock, since a phone's may be wrong. */
type Gone = Array<[hazardId: string, seenAt: number]>;
const gone = () => deviceStore.readJson<Gone>(GONE_KEY) ?? [];

/** When others have seen a hazard last. Some services tell only of those whose word counts. */
interface LastSeen {
  lastSeenAt?: string | number | null;
  lastConfirmedAt?: string | number | null;
}
const timeOf = ({ lastSeenAt, lastConfirmedAt }: LastSeen) => Math.max(...[lastSeenAt, lastConfirmedAt].map((at) => new Date(at ?? 0).getTime()));

/** Whether the driver has said that it is gone, and nobody has seen it since. */
export function isGone(hazardId: string, seen: LastSeen): boolean {
  const said = gone().find(([id]) => id === hazardId);
  return said !== undefined && !(timeOf(seen) > said[1]);
}

export function rememberGone(hazardId: string, seen: LastSeen): void {
  const others = gone().filter(([id]) => id !== hazardId);
  deviceStore.writeJson(GONE_KEY, [...others, [hazardId, timeOf(seen)]].slice(-MOST));
}

/** Drivers need no warning of what they have reported themselves or said to be gone. */
export const isKnownReport = (hazardId: string, seen: LastSeen): boolean => ids().includes(hazardId) || isGone(hazardId, seen);

/** An id for a report that is about to be sent: it is known for the phone's own even when no answer comes. */
export function newReportId(): string {
  const id = crypto.randomUUID();
  rememberReport(id);
  return id;
}

export function rememberReport(hazardId: unknown): void {
  if (typeof hazardId === 'string' && !ids().includes(hazardId)) deviceStore.writeJson(KEY, [...ids(), hazardId].slice(-MOST));
}
