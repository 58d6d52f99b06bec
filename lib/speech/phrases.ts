import { PLACES } from './words/places.ts';
import { ROAD } from './words/road.ts';
import { SPEAKING } from './words/speaking.ts';
import { TROUBLE } from './words/trouble.ts';

/** Words by what they are. A row may name others: {we}. */
const KINDS = { ...SPEAKING, ...PLACES, ...ROAD, ...TROUBLE };
export type Kind = keyof typeof KINDS;

const known = new Map<string, string>();

/** Any word of a kind, the longest first, as a part of a pattern. */
export function anyOf(kind: Kind): string {
  if (!known.has(kind)) {
    const words = KINDS[kind].trim().split(/,\s+/);
    known.set(kind, words.sort((one, other) => other.length - one.length).map(filled).join('|'));
  }
  return `(?:${known.get(kind)!})`;
}

const filled = (words: string): string => words.replace(/\{(\w+)\}/g, (_, kind) => anyOf(kind as Kind));

/** Commas within a clause mean nothing here. */
const END = String.raw`(?![\w'-])[\s,]*`;

const pattern = (row: string): string =>
  row
    .split(' ')
    .map((part) => {
      const [, words, times] = /^(.*?)([?*]?)$/.exec(part)!;
      return `(?:(?:${filled(words!)})${END})${times}`;
    })
    .join('');

/**
 * What a text may begin with. In a row {kind} stands for any word of that kind, and a question mark or an asterisk
 * behind a word says that it may be missing, or be there again and again.
 */
export const phrases = (...rows: string[]): RegExp => new RegExp(`^(?:${rows.map(pattern).join('|')})`, 'i');

/** The same for a text that says nothing else, but for words of one kind behind it. */
export const wholePhrases = (idle: Kind, ...rows: string[]): RegExp => new RegExp(`^(?:${rows.map(pattern).join('|')})${pattern(`{${idle}}*`)}$`, 'i');

/** For a text that is one or more of the phrases, and nothing else. */
export const onlyPhrases = (...rows: string[]): RegExp => new RegExp(`^(?:${rows.map(pattern).join('|')})+$`, 'i');

/** What follows one of the phrases; null when the text begins with none of them. */
export function after(text: string, begins: RegExp): string | null {
  const heard = begins.exec(text)?.[0];
  return heard ? text.slice(heard.length) : null;
}

/** What is left when one of the phrases after the other is taken from the beginning. */
export function without(text: string, begins: RegExp): string {
  const rest = after(text, begins);
  return rest === null ? text : without(rest, begins);
}
