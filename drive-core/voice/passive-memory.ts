/*
 * Keeps one thing the driver mentioned as a candidate and stores it only when they agree.
 * `maybeNotice` fills `pending`, `maybeOffer` asks about it, and `confirm` or `dismiss` empties it
 * again. The candidate lives in memory alone until `confirm` adds it to the list on the device.
 * `lastOfferAt` serves both to space the offers and to limit how long an answer counts.
 */
import { deviceStore } from '../../browser/storage.ts';
import { eyeState } from '../eye/eye-state.ts';
import { isCallDue } from '../navigation/nav-tick.ts';
import { speech } from '../navigation/speech.ts';
import { note } from '../state/diagnostics.ts';

const KEY = 'ktConfirmedMemories';
const MOST_KEPT = 50;
const SHORTEST = 12;
const LONGEST = 220;
const OFFERED_EVERY_MS = 90_000;
const LISTENS_MS = 14_000;
const ANSWERED_WITHIN_MS = 24_000;
/** So long the offer takes. */
const OFFER_S = 10;

const SENSITIVE =
  /\b(?:suicide|kill myself|medical|doctor|lawyer|lawsuit|court|therapy|therapist|diagnosed|medication|bank|password|social security)\b/i;
const USEFUL = /\b(?:remind me|appointment|meeting|dentist|birthday|anniversary|pick up|drop off|idea|project|remember)\b/i;

const say = (text: string) => speech.eye(text, { isAsked: true });

interface Memory {
  text: string;
  savedAt: number;
  source: string;
}

/** Offers to remember what a driver mentions, and keeps it on the phone only after a yes. Touchy subjects are let be. */
export const passiveMemory = {
  pending: null as { text: string; createdAt: number; source: 'passive_ambient' } | null,
  lastOfferAt: 0,

  maybeNotice(heard: string): boolean {
    const text = heard.trim();
    if (text.length < SHORTEST) return false;
    // Tested before the useful words, so "remind me of my doctor's appointment" is dropped
    // although it matches both. The note leaves out what was said.
    if (SENSITIVE.test(text)) {
      note('MEMORY', 'Passive memory skipped sensitive content');
      return false;
    }
    if (!USEFUL.test(text)) return false;
    // A newer mention replaces the one still waiting.
    passiveMemory.pending = { text: text.slice(0, LONGEST), createdAt: Date.now(), source: 'passive_ambient' };
    note('MEMORY', 'Passive memory candidate created', passiveMemory.pending);
    return true;
  },
  /** Whether the driver may still be answering. */
  isOffered: (): boolean => passiveMemory.pending !== null && Date.now() - passiveMemory.lastOfferAt < ANSWERED_WITHIN_MS,
  maybeOffer(): boolean {
    const now = Date.now();
    if (!passiveMemory.pending || now - passiveMemory.lastOfferAt < OFFERED_EVERY_MS || isCallDue(OFFER_S)) return false;
    // Starts two clocks: a yes after 20 seconds still belongs to this offer, one after 24 no
    // longer does, and the next offer waits 90.
    passiveMemory.lastOfferAt = now;
    say('I heard you mention something earlier. I know you were not necessarily talking to me, but I can remember it for later if you want.');
    eyeState.listen(LISTENS_MS);
    return true;
  },
  confirm(): true {
    const { pending } = passiveMemory;
    if (!pending) {
      say('I do not have anything pending to remember right now.');
      return true;
    }
    const stored = deviceStore.readText(KEY);
    const kept: unknown = stored ? JSON.parse(stored) : [];
    if (!Array.isArray(kept)) throw new Error('the stored memories are no list');
    const memory: Memory = { text: pending.text, savedAt: Date.now(), source: pending.source };
    // Cutting from the end keeps the newest: with 50 stored, the new one pushes out the oldest.
    if (!deviceStore.writeJson(KEY, [...kept, memory].slice(-MOST_KEPT))) throw new Error('the device has no room for a memory');
    // Emptied only after the write succeeded, so a failed one leaves the candidate waiting.
    passiveMemory.pending = null;
    say('Okay. I will remember that.');
    return true;
  },
  dismiss(): true {
    passiveMemory.pending = null;
    say('No problem. I will not remember it.');
    return true;
  },
};

export function installPassiveMemory(): void {
  window.KTPassiveMemory = passiveMemory;
}
