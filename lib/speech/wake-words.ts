const WAKE_WORDS = [/\bkorvel\s+eye\b/g, /\bhey korvel\b/g, /\bkorvel\b/g, /\bplease\b/g];

/** What the driver wants, in lower case, without how they called for it. */
export const withoutWakeWords = (said: string) =>
  WAKE_WORDS.reduce((text, words) => text.replace(words, ''), said.toLowerCase()).trim();

const CALL = /^\W*(?:(?:hey|hi|hello|ok|okay|oh|um|uh|yes|no|please|excuse me)\W+)*korvel\b(?: eye\b)?\W*/i;

/** Whoever begins with its name wants something of the Eye, whatever was being asked. */
export const callsEye = (said: string): boolean => CALL.test(said);
export const withoutCall = (said: string): string => said.replace(CALL, '');
