import { kt2 } from '../kt2.ts';
import { deviceStore } from '../storage.ts';

declare module '../kt2.ts' {
  interface KT2 {
    /** Only what is still tried can be called off; a sent alert is forgotten after two minutes, or once its place is known. */
    sosOut?: () => 'sending' | 'trying' | 'sent' | null;
    /** What is out stays out, but nothing more is tried. Gives what the driver is to hear. */
    sosGiveUp?: () => string;
  }
}

/** A call for help that isn't through, or doesn't tell yet where the driver is. Whichever page comes next goes on with it. */
export interface OpenSos {
  /** The same moment says that it is the same call. */
  ts: number;
  /** Only the place is missing. */
  isSent: boolean;
  triedAt: number;
}

const KEY = 'kt_open_sos';
/** Who comes back to the app later has found help, or needs another. */
const STILL_MEANT_MS = 600_000;
/** Who was to be found has been, or has called. */
const PLACE_WANTED_MS = 3_600_000;

export const isStillMeant = ({ ts, isSent, triedAt }: OpenSos): boolean =>
  isSent ? Date.now() - ts < PLACE_WANTED_MS : Date.now() - triedAt < STILL_MEANT_MS;

export function openSos(): OpenSos | null {
  const open = deviceStore.readJson<OpenSos>(KEY);
  return open && isStillMeant(open) ? open : null;
}

export const keepOpenSos = (open: OpenSos): void => void deviceStore.writeJson(KEY, open);
/** What a spoken "cancel" can be about. */
export const sosOut = () => kt2().sosOut?.() ?? null;

export const closeSos = (): void => deviceStore.remove(KEY);

/** Tells when another tab goes on with a call for help, or ends it. */
export const onSosElsewhere = (look: () => void): void => window.addEventListener('storage', ({ key }) => void (key === KEY && look()));
