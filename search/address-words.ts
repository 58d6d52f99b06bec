import { homeRegion } from './home-region.ts';

const ABBREVIATIONS: Array<[RegExp, string]> = [
  [/\bst\.?\b/gi, 'Street'],
  [/\brd\.?\b/gi, 'Road'],
  [/\bave\.?\b/gi, 'Avenue'],
  [/\bblvd\.?\b/gi, 'Boulevard'],
  [/\bdr\.?\b/gi, 'Drive'],
  [/\bln\.?\b/gi, 'Lane'],
];

const STREET_WORDS = ['st', 'street', 'rd', 'road', 'ave', 'avenue', 'drive', 'dr', 'lane', 'ln'];

/** Matches any of the words as a whole word; nothing when there are none. */
function anyWord(words: string[], flags = 'i'): RegExp {
  const escaped = words.map((word) => word.replace(/[^\w\s]/g, String.raw`\$&`));
  return new RegExp(words.length ? String.raw`\b(?:${escaped.join('|')})\b` : '(?!)', flags);
}

const names = (states: typeof homeRegion.states) => states.flatMap(({ name, short }) => [name, short]);
const { states, neighbourStates, towns } = homeRegion;
const ADDRESS_WORD = anyWord([...STREET_WORDS, 'blvd', ...names(states), ...towns]);
const EXACT_ADDRESS_WORD = anyWord([...STREET_WORDS, ...names(states), ...names(neighbourStates)]);

/** Place services know streets and states by their full names. */
export function spellOut(query: string): string {
  let text = query.trim();
  for (const [short, full] of ABBREVIATIONS) text = text.replace(short, full);
  for (const { name, short } of states) text = text.replace(anyWord([short], 'gi'), name);
  return text.replace(/\s+/g, ' ').trim();
}

/** How far around the driver to look, in metres: an address may well be in another town. */
export function typedRadius(query: string, mode: string): number {
  const text = query.trim();
  if (/^\d+\s/.test(text) || ADDRESS_WORD.test(text)) return 160_000;
  if (mode === 'business' || /^[a-z\d&'. -]{3,}$/i.test(text)) return 120_000;
  return 50_000;
}

/** A house number with a street or state. */
export function isExactAddress(query: string): boolean {
  return /^\s*\d+\s/.test(query) && EXACT_ADDRESS_WORD.test(query);
}
