const WAKE_WORDS = [/\bkorvel\s+eye\b/g, /\bhey korvel\b/g, /\bkorvel\b/g, /\bplease\b/g];

/** What the driver wants, in lower case, without how they called for it. */
export const withoutWakeWords = (said: string) =>
  WAKE_WORDS.reduce((text, words) => text.replace(words, ''), said.toLowerCase()).trim();
