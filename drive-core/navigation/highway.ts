/*
 * Reads exits, merges, highways, their numbers and sides out of a step's text, and words the
 * spoken line from them. `readHighway` makes the record that the other functions take.
 * `coachSpeech` chooses a sentence by phase and passes each step through `rememberLane`, which
 * keeps the side of an exit or merge in the shared guidance state for 45 s. That lets a later
 * highway step without a side still name the lane.
 */
import { drive, type LaneMemory, own } from '../state/drive.ts';

const REMEMBERED_MS = 45_000;

/** What a step's text says of exits, merges and highways. */
export interface HighwayMeta {
  kind: 'exit' | 'merge' | 'highway' | 'road';
  /** True for exits and merges, too. */
  isHighway: boolean;
  isExit: boolean;
  isMerge: boolean;
  exitNumber: string;
  /** "I-95", "US-1". */
  routeShield: string;
  side: 'left' | 'right' | null;
  raw: string;
  oneway?: boolean | string;
  direction?: string;
}

/**
 * A ramp makes an exit when "take" comes before it. "Take the ramp" fits `MERGE` as well, and
 * `kind` then settles for `exit`.
 */
const EXIT = /\bexit\b|\btake\b.*\b(exit|ramp)\b|\boff-ramp\b/i;
const MERGE = /\bmerge\b|\bkeep\s+(left|right)\b|\bramp\b/i;
const HIGHWAY = /\b(I|US|SR)[- ]?\d+\b|\broute\s+\d+\b|\b(interstate|highway|freeway|parkway|turnpike)\b/i;
const EXIT_NUMBERS = [/\bexit\s+(\d+[a-z]?|[a-z])\b/i, /\b(\d+[a-z]?)\s+exit\b/i];
/**
 * Tried in this order, wherever they stand in the text: "US 1 toward I-95" gives I-95.
 */
const SHIELDS = [/\bI[- ]?(\d+)/i, /\binterstate\s+(\d+)/i, /\bUS[- ]?(\d+)/i, /\broute\s+(\d+)/i];

const firstMatch = (patterns: RegExp[], text: string) => patterns.map((pattern) => pattern.exec(text)).find(Boolean);

function shieldIn(text: string): string {
  const found = firstMatch(SHIELDS, text);
  // "Route 9" becomes "US-9" and "Interstate 95" becomes "I-95".
  return found ? `${/\b(us|route)/i.test(found[0]) ? 'US' : 'I'}-${found[1]}` : '';
}

export function readHighway(text?: string, street?: string): HighwayMeta {
  const whole = `${text ?? ''} ${street ?? ''}`;
  const isExit = EXIT.test(whole);
  const isMerge = MERGE.test(whole);
  const isHighway = isExit || isMerge || HIGHWAY.test(whole);
  const side = /\bright\b/i.test(whole) ? 'right' : /\bleft\b/i.test(whole) ? 'left' : null;
  return {
    kind: isExit ? 'exit' : isMerge ? 'merge' : isHighway ? 'highway' : 'road',
    isHighway,
    isExit,
    isMerge,
    exitNumber: firstMatch(EXIT_NUMBERS, whole)?.[1] ?? '',
    routeShield: shieldIn(whole),
    side,
    raw: text ?? '',
  };
}

type Meta = HighwayMeta | null | undefined;

export function hudLabel(meta: Meta): string {
  if (meta?.isExit) return meta.exitNumber ? `Exit ${meta.exitNumber}` : 'Exit ahead';
  if (meta?.isMerge) return `Merge ${meta.side ?? 'ahead'}`;
  return meta?.routeShield || (meta?.isHighway ? 'Highway' : 'Maneuver ahead');
}

const leadsOff = (meta: Meta): meta is HighwayMeta => Boolean(meta?.isExit || meta?.isMerge);

/**
 * The side counts for exits and merges alone; "Turn left" onto a highway falls through to
 * `fallback`, then to `center`.
 */
export const laneAdvice = (meta: Meta, fallback?: string | null): string => (leadsOff(meta) && meta.side) || fallback || 'center';

const guidance = () => own('guidance').guidance;

/** Keeps the side of an exit or merge in mind for a while, over the steps that say nothing of lanes. */
export function rememberLane(meta: Meta, advice: string | null | undefined, phase: string): LaneMemory | null {
  const now = Date.now();
  const mine = guidance();
  // `center` never replaces a remembered side. Each further call with a side starts the 45 s anew.
  if (leadsOff(meta) && advice && advice !== 'center') {
    const { exitNumber, routeShield, isExit } = meta;
    const kind = isExit ? 'exit' : 'merge';
    mine.laneMemory = { side: advice, kind, exitNumber, routeShield, phase, updatedAt: now, expiresAt: now + REMEMBERED_MS };
  } else if (mine.laneMemory && mine.laneMemory.expiresAt <= now) {
    mine.laneMemory = null;
  }
  return drive.guidance.laneMemory ?? null;
}

interface SentenceParts {
  isExit: boolean;
  side: string;
  exit: string;
  toward: string;
  distance: string;
}

/** What to say of an exit or merge in each phase. */
const SENTENCES: Record<string, (parts: SentenceParts) => string> = {
  // Reuses the next phase's sentence with a longer opening: "In 0.5 mi, prepare to keep right for
  // Exit 12 toward I-95."
  preview: (parts) => SENTENCES['prepare']!({ ...parts, distance: `${parts.distance}prepare to ` }),
  prepare: ({ isExit, side, exit, toward, distance }) => {
    if (!isExit) return `${distance}merge${side && ` ${side}`}${toward}.`;
    return `${distance}${side ? `keep ${side} for` : 'take'}${exit}${toward}.`;
  },
  commit: ({ isExit, side, exit }) => {
    if (!isExit) return `${side && `Stay ${side}. `}Merge ahead.`;
    // `exit` carries a leading space for the other sentences, which has to go at the start of this
    // one.
    return `${side && `Stay in the ${side} lane. `}${exit.trim() || 'Exit'} is ahead.`;
  },
  execute: ({ isExit, side, exit, toward }) => {
    if (!isExit) return `Merge${side && ` ${side}`}${toward}.`;
    return `${side && `Keep ${side}. `}Take${exit}${toward}.`;
  },
};

/** Words a highway maneuver for its phase; others keep their plain sentence. */
export function coachSpeech(base: string | undefined, meta: Meta, phase: string, distanceText: string, advice: string | null): string {
  const plain = base?.trim() || 'Continue';
  // Called before the early returns, so that plain steps also clear a memory that has run out.
  const memory = rememberLane(meta, advice, phase);
  if (!meta?.isHighway) return plain;
  if (!leadsOff(meta)) return phase === 'commit' && memory?.side ? `Stay in the ${memory.side} lane.` : plain;
  const words = SENTENCES[phase];
  // `cruise` has no sentence of its own and keeps the plain one.
  if (!words) return plain;
  // Each part brings its own space or comma and is empty when unknown, so the sentences can join
  // them without gaps.
  return words({
    isExit: meta.isExit,
    side: meta.side ?? advice ?? '',
    exit: meta.exitNumber && ` Exit ${meta.exitNumber}`,
    toward: meta.routeShield && ` toward ${meta.routeShield}`,
    distance: distanceText && `In ${distanceText}, `,
  });
}

const highwayIntel = { parse: readHighway, hudLabel, laneAdvice, rememberLane, coachSpeech };
export type HighwayIntel = typeof highwayIntel;

export function installHighwayIntel(): void {
  window.KTHighwayIntel = highwayIntel;
}
