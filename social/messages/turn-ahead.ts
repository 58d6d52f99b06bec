import { kt2 } from '../../browser/kt2.ts';
import type { GuidanceTick } from '../../lib/guidance/guidance-packet.ts';
import { MPH_PER_MPS } from '../../lib/units.ts';

/** What is said about a turn begins so long before it. */
const TURN_CALL_S = 14;
/** Who waits at a red light may go on at any moment. */
const SLOWEST_MPS = 10;
const LETTERS_A_SECOND = 13;
export const secondsFor = (line: string) => 2 + line.length / LETTERS_A_SECOND;

/** The next turn as guidance saw it last. */
let nextTurn = { at: 0, seconds: Infinity };
let movedAt = -Infinity;
/** Who has stood for so long may be parked, and a turn cuts in if they aren't. */
const PARKED_MS = 20_000;
const isParked = () => Date.now() - movedAt > PARKED_MS;
const secondsToTurn = () => (kt2().routeGet?.()?.active && !isParked() ? nextTurn.seconds - (Date.now() - nextTurn.at) / 1000 : Infinity);

function onGuidance({ distanceToManeuverM, speedMph }: GuidanceTick): void {
  if (speedMph >= 1) movedAt = Date.now();
  nextTurn = { at: Date.now(), seconds: distanceToManeuverM / Math.max(speedMph / MPH_PER_MPS, SLOWEST_MPS) };
}

/** A turn is called before the line would end. */
export const isTurnBefore = (line: string) => secondsToTurn() < secondsFor(line) + TURN_CALL_S;

export const watchTurns = (): void => window.addEventListener('kt:guidance:tick', ({ detail }) => onGuidance(detail));
