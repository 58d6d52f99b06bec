const WAKE_WORDS = [/\bkorvel\s+eye\b/g, /\bhey korvel\b/g, /\bkorvel\b/g, /\bplease\b/g];

/** What the driver wants, in lower case, without how they called for it. */
export const withoutWakeWords = (said: string) =>
  WAKE_WORDS.reduce((text, words) => text.replace(words, ''), said.toLowerCase()).trim();

/** Whoever begins with its name wants something of the Eye, whatever was being asked. */
export const callsEye = (said: string): boolean => /^\W*(?:hey )?korvel\b/i.test(said);
