/*
 * Puts a wrapper around each of four speech functions, which passes the line through the distance
 * rounding before the original speaks it. A mark on the wrapper lets the same round run again
 * later without wrapping twice.
 */
import { kt2 } from '../browser/kt2.ts';
import { cleanSpokenDistance, feetPhrase } from '../lib/speech/spoken-distance.ts';

/** Speech functions that later modules put in place or replace are caught by installing again. */
const AGAIN_AFTER_MS = [1000, 3000, 7000];

type Speech = ((...values: never[]) => unknown) & { __ktDistanceRoundedV85A?: true; __ktOriginalSpeechV85A?: Speech };

function rounded(original: Speech): Speech {
  // The caller's own this, the further values and the result pass through unchanged.
  function speak(this: unknown, line?: string, ...rest: never[]): unknown {
    return Reflect.apply(original, this, [cleanSpokenDistance(line), ...rest]);
  }
  return Object.assign(speak, { __ktDistanceRoundedV85A: true as const, __ktOriginalSpeechV85A: original });
}

function wrap<Owner extends object>(owner: Owner, name: keyof Owner & string): void {
  const members = owner as Record<string, Speech | undefined>;
  try {
    // A name without a function is left for a later round. A function put in place of a wrapper
    // lacks the mark, so it's wrapped in its turn.
    const speech = members[name];
    if (typeof speech === 'function' && !speech.__ktDistanceRoundedV85A) members[name] = rounded(speech);
  } catch (error) {
    console.warn('[V85A] speech wrap failed', name, error);
  }
}

function wrapAll(): void {
  const shared = kt2();
  wrap(window, 'ktSpeakOnce');
  wrap(window, 'ktSpeak');
  wrap(shared, 'voiceSpeak');
  wrap(shared, 'eyeSpeak');
  shared.cleanSpokenDistanceV85A = cleanSpokenDistance;
  shared.formatFeetForSpeechV85A = feetPhrase;
}

/** Rounds the distances in every line that the page speaks, whoever speaks it. Installed last. */
export function installSpokenDistanceRounding(): void {
  // The flag is on the window, so a second call starts no more timers.
  if (window.__KT_SPOKEN_DISTANCE_ROUNDING_V85A__) return;
  window.__KT_SPOKEN_DISTANCE_ROUNDING_V85A__ = true;
  wrapAll();
  for (const ms of AGAIN_AFTER_MS) setTimeout(wrapAll, ms);
  const samples = ['In 18 17 ft turn left', 'In 1817 ft turn left', 'In 2500 ft turn right'];
  console.log('[V85A] spoken distance rounding loaded', samples.map(cleanSpokenDistance));
}
