/*
 * Picks the most urgent of the threats handed to it and calls it out in one word. A threat's free
 * text is first mapped to a type, then scored by that type's priority, the confidence, the
 * distance and whether it is coming into the way. The alert handler remembers the type and time of
 * its last call; it drops what follows too soon, and otherwise cuts running speech, speaks and
 * announces an event.
 */
import { announce } from '../../browser/events.ts';
import { cancelSpeech, sayLine } from '../../browser/voice/speech.ts';

/** For moments in which a sentence would come too late: one word, at once. The first row with one of its words in the text wins. */
const TYPES = [
  { words: /child|kid/, type: 'child', priority: 100, phrase: 'CHILD!' },
  { words: /pedestrian|person|people|walker/, type: 'person', priority: 95, phrase: 'PERSON!' },
  { words: /deer/, type: 'deer', priority: 90, phrase: 'DEER!' },
  { words: /dog|cat|animal|wildlife|moose|bear/, type: 'animal', priority: 85, phrase: 'ANIMAL!' },
  { words: /motorcycle|motorbike/, type: 'motorcycle', priority: 80, phrase: 'MOTORCYCLE!' },
  { words: /bike|bicycle|cyclist/, type: 'bike', priority: 82, phrase: 'BIKE!' },
  { words: /truck|bus|van/, type: 'truck', priority: 72, phrase: 'TRUCK!' },
  { words: /car|vehicle|auto/, type: 'car', priority: 72, phrase: 'CAR!' },
  { words: /object|debris|cone|barrel|branch|tree/, type: 'object', priority: 70, phrase: 'OBJECT!' },
  { words: /brake/, type: 'brake', priority: 100, phrase: 'BRAKE!' },
  { words: /stop/, type: 'stop', priority: 100, phrase: 'STOP!' },
];
/**
 * Serves types without a row, since an unknown word is kept as its own type.
 */
const OTHER = { priority: 50, phrase: 'LOOK!' };

const SAME_TYPE_MS = 2500;
const ANY_MS = 650;
/** Passes the gap after another alert. */
const PRESSING = 95;
/**
 * The first row that fits wins, so the distances must rise: 8 m earns 40, 20 m earns 25, and
 * beyond 50 m nothing is added.
 */
const NEAR: Array<[withinM: number, bonus: number]> = [
  [12, 40],
  [25, 25],
  [50, 10],
];
const CLOSING = 35;

export interface Threat {
  type?: string;
  label?: string;
  class?: string;
  name?: string;
  confidence?: number;
  score?: number;
  distanceM?: unknown;
  distanceMeters?: unknown;
  distance?: unknown;
  closing?: unknown;
  enteringRoad?: unknown;
  inPath?: unknown;
}

export interface ChosenThreat {
  type: string;
  score: number;
  raw: Threat;
}

export function normalizeType(text: unknown): string {
  // Missing or empty text ends as "object" with priority 70, while an unknown word such as "sign"
  // stays "sign" and gets the lower priority of OTHER.
  const kind = String(text ?? '').toLowerCase().replace(/[^a-z0-9_ -]/g, '');
  return TYPES.find(({ words }) => words.test(kind))?.type ?? (kind || 'object');
}

const ruleOf = (type: string) => TYPES.find((known) => known.type === type) ?? OTHER;

function scoreOf(threat: Threat, type: string): number {
  const { confidence = threat.score ?? 1, distanceM, distanceMeters, distance, closing, enteringRoad, inPath } = threat;
  // With no distance given this is NaN, which fails every comparison below and so earns no bonus.
  const metres = Number(distanceM ?? distanceMeters ?? distance ?? Number.NaN);
  const bonus = NEAR.find(([withinM]) => metres <= withinM)?.[1] ?? 0;
  const isClosing = [closing, enteringRoad, inPath].includes(true);
  // A pedestrian of confidence 0.5, 20 m away and in the path, scores 95 × 0.5 + 25 + 35 = 107.5.
  // The clamp keeps a faint sighting at a fifth of its priority and stops a confidence above 1
  // from raising it.
  return ruleOf(type).priority * Math.min(1, Math.max(0.2, confidence)) + bonus + (isClosing ? CLOSING : 0);
}

/** The most urgent; of equals the first. */
export function chooseThreat(given: Threat | Array<Threat | null | undefined> | null | undefined): ChosenThreat | null {
  let best: ChosenThreat | null = null;
  for (const raw of Array.isArray(given) ? given : [given]) {
    if (!raw) continue;
    const type = normalizeType(raw.type || raw.label || raw.class || raw.name);
    const score = scoreOf(raw, type);
    if (!best || score > best.score) best = { type, score, raw };
  }
  return best;
}

export function installReflexVoice(): void {
  if (window.KTReflexVoice) return;
  let last = { type: '', at: 0 };

  const alert = (given: Parameters<typeof chooseThreat>[0], options: { phrase?: string } = {}): boolean => {
    const threat = chooseThreat(given);
    const now = Date.now();
    // The same type again stays silent for 2.5 seconds however high it scores; the test for
    // pressing threats comes after this one.
    if (!threat || (threat.type === last.type && now - last.at < SAME_TYPE_MS)) return false;
    if (now - last.at < ANY_MS && threat.score < PRESSING) return false;
    // Set only when a call goes out, so dropped threats don't prolong the silence.
    last = { type: threat.type, at: now };
    const phrase = options.phrase || ruleOf(threat.type).phrase;
    cancelSpeech();
    if (window.ktSpeakUrgent) window.ktSpeakUrgent(phrase);
    else if (window.ktSpeakOnce) window.ktSpeakOnce(phrase, { isUrgent: true });
    else sayLine(phrase, { rate: 1.18 });
    announce('kt:reflex-alert', { phrase, ...threat, ts: now });
    return true;
  };
  window.KTReflexVoice = { alert, chooseThreat, normalizeType };
  console.log('[KTReflexVoice] loaded');
}
