import { PLACES } from './words/places.ts';
import { ROAD } from './words/road.ts';
import { SPEAKING } from './words/speaking.ts';
import { TRAFFIC_STOP } from './words/traffic-stop.ts';
import { TROUBLE } from './words/trouble.ts';

/** Words by what they are. A row may name others: {we}. */
const KINDS = { ...SPEAKING, ...PLACES, ...ROAD, ...TROUBLE, ...TRAFFIC_STOP };
export type Kind = keyof typeof KINDS;
export const listed = (words: string): string[] => words.trim().split(/,\s+/);

/** Phrases of one kind, and how many words the longest has. */
interface List {
  phrases: Set<string>;
  /** How they begin: most of what is said is none of them. */
  firsts: Set<string>;
  longest: number;
}
/** Places between the words of a text, as bits: it may be read in several ways. */
type Reach = number;

const known = new Map<string, List>();

function listOf(name: string, spellOut: () => string[]): List {
  let list = known.get(name);
  if (!list) {
    const phrases = new Set(spellOut());
    const each = Array.from(phrases, (phrase) => phrase.split(' '));
    list = { phrases, firsts: new Set(each.map(([first]) => first!)), longest: Math.max(0, ...each.map(({ length }) => length)) };
    known.set(name, list);
  }
  return list;
}

function phrasesOf(kind: string): string[] {
  const phrases = listed(KINDS[kind as Kind]).flatMap(spelledOut);
  return kind === 'place' ? [...phrases, ...phrases.map(pluralOf)] : phrases;
}

const pluralOf = (words: string) => words.replace(/y$/, 'ie').replace(/(?<=s|x|ch|sh)$/, 'e') + 's';

/** A phrase with each word of the kinds that it names. */
export function spelledOut(phrase: string): string[] {
  const [named, kind] = /\{(\w+)\}/.exec(phrase) ?? [];
  if (!kind) return [phrase];
  return listed(KINDS[kind as Kind]).flatMap((words) => spelledOut(phrase.replace(named!, words)));
}

interface Words {
  /** The first of them; nobody says more in one breath that is meant for the Eye. */
  each: string[];
  /** Whether they are all that is said. */
  isAll: boolean;
  /** What is said from one word on: one word, two, and so forth. */
  said: string[][];
}
const MOST_WORDS = 30;
/** A reader goes to and fro between the parts of a sentence. */
const MOST_KEPT = 64;
const kept = new Map<string, Words>();

/** Commas within a clause mean nothing here. */
const WORD = /[^\s,]+/g;

/** Reads no further than it needs to: whoever takes one word after the other from a long text does this for each. */
function wordsOf(text: string): Words {
  let words = kept.get(text);
  if (!words) {
    words = { each: [], isAll: true, said: [] };
    for (const [word] of text.matchAll(WORD)) {
      words.isAll = words.each.length < MOST_WORDS;
      if (!words.isAll) break;
      words.each.push(word.toLowerCase());
    }
    if (kept.size === MOST_KEPT) kept.clear();
    kept.set(text, words);
  }
  return words;
}

/** What follows so many words. */
function behind(text: string, count: number): string {
  let passed = 0;
  for (const { index } of text.matchAll(WORD)) if (passed++ === count) return text.slice(index);
  return '';
}

/** As much of a text as phrases are looked for in: what reads the rest again at each word would take longer and longer. */
export function inOneBreath(text: string): string {
  const rest = behind(text, MOST_WORDS);
  return rest ? text.slice(0, text.length - rest.length).trimEnd() : text;
}

/** The words from one on, as far as there are so many. */
function saidFrom({ each, said }: Words, from: number, count: number): string | undefined {
  const parts = (said[from] ??= []);
  while (parts.length < count && from + parts.length < each.length) {
    const word = each[from + parts.length]!;
    parts.push(parts.length ? `${parts.at(-1)} ${word}` : word);
  }
  return parts[count - 1];
}

interface Step {
  lists: List[];
  /** Any word will do. */
  isOpen: boolean;
  isOptional: boolean;
  isRepeated: boolean;
}

function stepOf(part: string): Step {
  const [, words, times] = /^(.*?)([?*]?)$/.exec(part)!;
  const named = words!.split('|');
  const own = named.filter((word) => !word.startsWith('{'));
  const kinds = named.filter((word) => word.startsWith('{')).map((word) => word.slice(1, -1));
  const lists = kinds.map((kind) => listOf(`{${kind}}`, () => phrasesOf(kind)));
  if (own.length) lists.push(listOf(own.join('|'), () => own));
  return { lists, isOpen: words === '…', isOptional: times !== '', isRepeated: times === '*' };
}

/** How far a step leads from one place. */
function stride({ lists, isOpen }: Step, words: Words, from: number): Reach {
  let reach = isOpen && from < words.each.length ? 1 << (from + 1) : 0;
  for (const { phrases, firsts, longest } of lists) {
    if (!firsts.has(words.each[from]!)) continue;
    for (let count = 1; count <= longest; count += 1) {
      const said = saidFrom(words, from, count);
      if (said === undefined) break;
      if (phrases.has(said)) reach |= 1 << (from + count);
    }
  }
  return reach;
}

function walk(steps: Step[], words: Words, begin: Reach): Reach {
  let reach = begin;
  for (const step of steps) {
    let fresh = reach;
    let passed = step.isOptional ? reach : 0;
    while (fresh) {
      let next = 0;
      for (let at = 0; at <= MOST_WORDS && fresh >> at; at += 1) if ((fresh >> at) & 1) next |= stride(step, words, at);
      fresh = step.isRepeated ? next & ~passed : 0;
      passed |= next;
    }
    reach = passed;
    if (!reach) break;
  }
  return reach;
}

const BEGIN: Reach = 1;
const isAtEnd = (reach: Reach, { each, isAll }: Words) => isAll && Boolean((reach >> each.length) & 1);

/** Rows that nobody has needed yet. */
const unread = new Set<() => void>();

/** Reads some of them ahead of the first sentence; false when there are none left. */
export function readAhead(): boolean {
  const [read] = unread;
  read?.();
  return read !== undefined;
}

/** Phrases by their rows, which are read into steps when they are first needed. */
function reader(rows: string[]): (words: Words, begin: Reach) => Reach {
  let steps: Step[][] = [];
  const read = () => {
    steps = rows.map((row) => row.split(' ').filter(Boolean).map(stepOf));
    unread.delete(read);
  };
  unread.add(read);
  return (words, begin) => {
    if (!steps.length) read();
    return steps.reduce((reach, row) => reach | walk(row, words, begin), 0);
  };
}

export interface Phrases {
  test(text: string): boolean;
  /** What follows the longest of them; null when the text begins with none. */
  after(text: string): string | null;
}

/**
 * What a text may begin with. In a row {kind} stands for any word of that kind, … for any word at all, and a question
 * mark or an asterisk behind them says that they may be missing, or be there again and again.
 */
export function phrases(...rows: string[]): Phrases {
  const read = reader(rows);
  const after = (text: string) => {
    const words = wordsOf(text);
    const reach = read(words, BEGIN);
    return reach ? behind(text, 31 - Math.clz32(reach)) : null;
  };
  return { after, test: (text) => read(wordsOf(text), BEGIN) !== 0 };
}

/** Whether a text is one of the phrases and nothing else, but for words of one kind behind it. */
export function wholePhrases(idle: Kind, ...rows: string[]): Pick<Phrases, 'test'> {
  const read = reader(rows.map((row) => `${row} {${idle}}*`));
  return {
    test(text) {
      const words = wordsOf(text);
      return isAtEnd(read(words, BEGIN), words);
    },
  };
}

/** Whether a text is one or more of the phrases, and nothing else. */
export function onlyPhrases(...rows: string[]): Pick<Phrases, 'test'> {
  const read = reader(rows);
  return {
    test(text) {
      const words = wordsOf(text);
      let reach = 0;
      for (let next = read(words, BEGIN); next & ~reach; next = read(words, reach)) reach |= next;
      return isAtEnd(reach, words);
    },
  };
}

/** What is left when one of the phrases after the other is taken from the beginning. */
export function without(text: string, begins: Phrases): string {
  const rest = begins.after(text);
  return rest === null || rest === text ? text : without(rest, begins);
}
