import type { Reading } from '../track.ts';

/** What a phone's web view may lack. */
export type Feature = 'battery' | 'camera' | 'position' | 'recogniser' | 'speech' | 'webgl';
/** What its driver may refuse. */
export type Permission = 'camera' | 'microphone' | 'position';

/** What the phone remembers while its pages change. */
export interface PhoneState {
  /** Simulated time, ms since 1970. */
  time: number;
  /** The test moves the clock and doesn't want it to run by itself. */
  attended: boolean;
  /** Somebody looks at the screen. */
  watched: boolean;
  /** Positions come from the browser itself. */
  ownPosition: boolean;
  position: Reading | null;
  battery: { level: number; charging: boolean };
  /** Things before the camera; the browser's own test picture when there are none. */
  view: string;
  missing: Feature[];
  refused: Permission[];
  /** Storage keys that can't be written; `*` stands for all. */
  unwritable: string[];
  /** Simulated seconds that replies take, by a part of their address. */
  delays: Record<string, number>;
  /** How many answers to what the phone has sent get lost, by a part of their address. */
  losses: Record<string, number>;
}

/** Told to the test as it happens. */
export type PhoneEvent =
  | { kind: 'said'; text: string; time: number; position: Reading | null }
  | { kind: 'cut off' }
  | { kind: 'left for'; address: string };
export type Tell = (event: PhoneEvent) => void;

const fresh = (): PhoneState => ({
  time: Date.now(),
  attended: false,
  watched: false,
  ownPosition: false,
  position: null,
  battery: { level: 0.9, charging: false },
  view: '',
  missing: [],
  refused: [],
  unwritable: [],
  delays: {},
  losses: {},
});

/** Where it lies between two pages. No page of the app ever finds it there. */
const KEY = 'phone';

/** Takes over what the page before left behind. */
export function takeOver(): PhoneState {
  const left = sessionStorage.getItem(KEY);
  sessionStorage.removeItem(KEY);
  return left ? (JSON.parse(left) as PhoneState) : fresh();
}

export function leaveBehind(state: PhoneState): void {
  // Written as a property, since the phone may refuse to store anything.
  sessionStorage[KEY] = JSON.stringify(state);
}
