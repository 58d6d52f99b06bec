import { PLACES } from './words/places.ts';
import { ROAD } from './words/road.ts';
import { SPEAKING } from './words/speaking.ts';
import { TROUBLE } from './words/trouble.ts';

/** Words by what they are. A row may name others: {we}. */
const KINDS = { ...SPEAKING, ...PLACES, ...ROAD, ...TROUBLE };
export type Kind = keyof typeof KINDS;

/** What may come next, word by word. */
interface Branch {
  next: Map<string, Branch>;
  isEnd: boolean;
}
/** Places between the words of a text, as bits: it may be read in several ways. */
type Reach = number;

const newBranch = (): Branch => ({ next: new Map(), isEnd: false });
const known = new Map<string, Branch>();

function treeOf(kind: string): Branch {
  let tree = known.get(kind);
  if (!tree) {
    tree = newBranch();
    known.set(kind, tree);
    for (const phrase of KINDS[kind as Kind].trim().split(/,\s+/)) {
      for (const words of spelledOut(phrase))
        for (const form of kind === 'place' ? [words, pluralOf(words)] : [words]) grow(tree, form.split(' '));
    }
  }
  return tree;
}

const pluralOf = (words: string) => words.replace(/y$/, 'ie').replace(/(?<=s|x|ch|sh)$/, 'e') + 's';

/** A phrase with each word of the kinds that it names. */
function spelledOut(phrase: string): string[] {
  const [named, kind] = /\{(\w+)\}/.exec(phrase) ?? [];
  if (!kind) return [phrase];
  return KINDS[kind as Kind]
    .trim()
    .split(/,\s+/)
    .flatMap((words) => spelledOut(phrase.replace(named!, words)));
}

function grow(tree: Branch, words: string[]): void {
  let branch = tree;
  for (const word of words) {
    if (!branch.next.has(word)) branch.next.set(word, newBranch());
    branch = branch.next.get(word)!;
  }
  branch.isEnd = true;
}

interface Words {
  text: string;
  /** The first of them; nobody says more in one breath that is meant for the Eye. */
  each: string[];
  /** Where each begins, and the end of the text. */
  starts: number[];
}
const MOST_WORDS = 30;
let latest: Words = { text: '', each: [], starts: [0] };

/** Commas within a clause mean nothing here. */
function wordsOf(text: string): Words {
  if (latest.text !== text) {
    const found = [...text.matchAll(/[^\s,]+/g)];
    latest = {
      text,
      each: found.slice(0, MOST_WORDS).map(([word]) => word.toLowerCase()),
      starts: [...found.map(({ index }) => index), text.length],
    };
  }
  return latest;
}

interface Step {
  trees: Branch[];
  /** Any word will do. */
  isOpen: boolean;
  isOptional: boolean;
  isRepeated: boolean;
}

function stepOf(part: string): Step {
  const [, words, times] = /^(.*?)([?*]?)$/.exec(part)!;
  const own = newBranch();
  const trees = [own];
  for (const word of words!.split('|')) {
    const kind = /^\{(\w+)\}$/.exec(word)?.[1];
    if (kind) trees.push(treeOf(kind));
    else grow(own, [word]);
  }
  return { trees, isOpen: words === '…', isOptional: times !== '', isRepeated: times === '*' };
}

/** How far a step leads from one place. */
function stride({ trees, isOpen }: Step, { each }: Words, from: number): Reach {
  let reach = isOpen && from < each.length ? 1 << (from + 1) : 0;
  for (const tree of trees) {
    let branch: Branch | undefined = tree;
    for (let at = from; (branch = branch.next.get(each[at]!)); at += 1) if (branch.isEnd) reach |= 1 << (at + 1);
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
const isAtEnd = (reach: Reach, { each, starts }: Words) => each.length === starts.length - 1 && Boolean((reach >> each.length) & 1);

/** Phrases by their rows, each of which is read into steps when it is first needed. */
function reader(rows: string[]): (words: Words, begin: Reach) => Reach {
  let steps: Step[][] | undefined;
  return (words, begin) => {
    steps ??= rows.map((row) => row.split(' ').filter(Boolean).map(stepOf));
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
    return reach ? text.slice(words.starts[31 - Math.clz32(reach)]) : null;
  };
  return { after, test: (text) => after(text) !== null };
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
