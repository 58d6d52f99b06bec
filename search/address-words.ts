import { homeRegion } from './home-region.ts';

const { states, neighbourStates, towns } = homeRegion;

const SHORT_FORMS = new Map([
  ['st', 'Street'],
  ['rd', 'Road'],
  ['ave', 'Avenue'],
  ['blvd', 'Boulevard'],
  ['dr', 'Drive'],
  ['ln', 'Lane'],
  ...states.map(({ name, short }) => [short.toLowerCase(), name] as const),
]);

const STREET_WORDS = ['st', 'street', 'rd', 'road', 'ave', 'avenue', 'drive', 'dr', 'lane', 'ln'];

/** What words are made of in any language: "Köln" holds no "ln". */
const LETTER = String.raw`[\p{L}\p{M}\p{N}_]`;
const WORD = new RegExp(`${LETTER}+`, 'gu');

/** Matches any of the words or names as a whole; nothing when there are none. */
function anyWord(words: string[]): RegExp {
  const escaped = words.map((word) => word.replace(/[\\^$.*+?()[\]{}|/]/g, String.raw`\$&`));
  return new RegExp(words.length ? `(?:^|(?!${LETTER}).)(?:${escaped.join('|')})(?!${LETTER})` : '(?!)', 'iu');
}

const names = (of: typeof homeRegion.states) => of.flatMap(({ name, short }) => [name, short]);
const ADDRESS_WORD = anyWord([...STREET_WORDS, 'blvd', ...names(states), ...towns]);
const EXACT_ADDRESS_WORD = anyWord([...STREET_WORDS, ...names(states), ...names(neighbourStates)]);

/** Place services know streets and states by their full names. */
export function spellOut(query: string): string {
  const spellWord = (word: string, at: number) => {
    const full = SHORT_FORMS.get(word.toLowerCase());
    // A query that begins with "St" means a saint: "St. Louis", "St Mary's Hospital".
    return full && !(at === 0 && full === 'Street') ? full : word;
  };
  return query.trim().replace(WORD, spellWord).replace(/\s+/g, ' ');
}

/** How far around the driver to look, in metres: an address may well be in another town. */
export function typedRadius(query: string, mode: string): number {
  const text = query.trim();
  if (/^\d+\s/.test(text) || ADDRESS_WORD.test(text)) return 160_000;
  if (mode === 'business' || /^[\p{L}\p{M}\d&'. -]{3,}$/u.test(text)) return 120_000;
  return 50_000;
}

/** A house number with a street or state. */
export function isExactAddress(query: string): boolean {
  return /^\s*\d+\s/.test(query) && EXACT_ADDRESS_WORD.test(query);
}
