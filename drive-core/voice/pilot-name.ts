import { keepPilotName } from './wake-phrase.ts';

const BEFORE_NAME = /^(?:my name is|i am|i'm|call me)\s+/i;

/** Keeps the driver's name where it was asked for. With it the first talk begins: what the co-pilot is told; null otherwise. */
export function takeAwaitedName(text: string): string | null {
  if (!window.__KT_WAITING_FOR_NAME__ || text.length < 2) return null;
  const name = text.replace(BEFORE_NAME, '').replace(/[.,!?]/g, '').trim();
  if (!name) return null;
  keepPilotName(name);
  window.__KT_WAITING_FOR_NAME__ = false;
  return `My name is ${name}. Korvel Eye should start a natural first conversation with me now. Keep it brief, friendly, unscripted, and conversational. Do not interrogate me. Casually begin learning how I like to communicate and what I may want from my travel companion over time.`;
}
