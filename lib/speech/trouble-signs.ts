import { listed, spelledOut } from './phrases.ts';
import { TRAFFIC_STOP } from './words/traffic-stop.ts';
import { BETWEEN, FORMS, MARKS, TROUBLE } from './words/trouble.ts';

const KINDS = { ...TROUBLE, ...TRAFFIC_STOP };
const irregular = new Map(listed(FORMS).flatMap((row) => row.split(' ').map((form, _, [stem]) => [form, stem!] as const)));
const between = new Set(listed(BETWEEN));
const marksOf = new Map<string, string[]>();
for (const [mark, words] of Object.entries(MARKS)) for (const word of listed(words)) marksOf.set(word, [...(marksOf.get(word) ?? []), mark]);

/** What is left of a word is the same for "bleeds", "bled" and "bleeding". */
const stemOf = (word: string) =>
  irregular.get(word) ??
  word
    .replace(/(?<=..[^su])s$/, '')
    .replace(/(?<=...)(?:(?<!e)ed|ing|e)$/, '')
    .replace(/([^aeiou])\1$/, '$1')
    .replace(/y$/, 'i');

interface Span {
  from: number;
  to: number;
}

const NOWHERE: Span[] = [];

const JOINS = /^(?:and|but|then)$/;

/** The words that tell something, and what is found among them. */
class Words {
  readonly stems: string[] = [];
  /** Where something is joined on, of which the same may be the subject. */
  readonly joins: number[] = [];
  private readonly found = new Map<string, Span[]>();

  constructor(text: string) {
    for (const word of text.toLowerCase().replace(/'s\b/g, ' is').replace(/\bcan not\b/g, 'cannot').replace(/\bher$/, 'him').replace(/\bgetting(?= (?:up|out|off)\b)/g, 'get').match(/[a-z0-9']+/g) ?? []) {
      const at = this.stems.length;
      const marks = marksOf.get(word);
      if (JOINS.test(word)) this.joins.push(at);
      marks?.forEach((mark) => this.add(mark, at, at));
      if (marks || between.has(word)) continue;
      if (/..ing$/.test(word)) this.add('ongoing', at, at);
      this.stems.push(stemOf(word));
      this.add(this.stems[at]!, at, at + 1);
    }
  }

  add(name: string, from: number, to: number): void {
    if (!this.found.get(name)?.push({ from, to })) this.found.set(name, [{ from, to }]);
  }

  where(name: string): Span[] {
    return this.found.get(name) ?? NOWHERE;
  }
}

let known: Map<string, Set<string>> | undefined;

/** The kinds of each phrase, and none for what is only the beginning of one. They are read when they are first needed. */
function kindsByPhrase(): Map<string, Set<string>> {
  if (known) return known;
  known = new Map();
  for (const [kind, list] of Object.entries(KINDS)) {
    for (const phrase of listed(list).flatMap(spelledOut)) {
      const stems = phrase.split(' ').filter((word) => !marksOf.has(word) && !between.has(word)).map(stemOf);
      for (const [at] of stems.entries()) {
        const beginning = stems.slice(0, at + 1).join(' ');
        if (!known.has(beginning)) known.set(beginning, new Set());
      }
      known.get(stems.join(' '))?.add(`{${kind}}`);
    }
  }
  return known;
}

/**
 * Words that belong together, in their order: {kind} is any word of that kind, and | stands for "or". Unlike phrases() they
 * take any form of a word and others between them, wherever they are said, and know the kinds of trouble alone.
 */
export type Row = string[][];

function nameOf(part: string): string {
  if (!part.startsWith('{')) return part in MARKS ? part : stemOf(part);
  // Nobody would be heard who says a misspelt one.
  if (!(part.slice(1, -1) in KINDS)) throw new Error(`no kind of trouble: ${part}`);
  return part;
}
export const rows = (...texts: string[]): Row[] => texts.map((text) => text.split(' ').map((step) => step.split('|').map(nameOf)));

export interface Signs {
  /** Whether one of the rows is said, with little between its words and anything around them. */
  has(rows: Row[]): boolean;
  /** Whether nothing else is said. */
  areOnly(...parts: string[]): boolean;
}

const MOST_WORDS = 30;
/** So many other words may stand between two that belong together. */
const APART = 2;
const DENIALS = ['not', 'cannot'];

export function signsIn(text: string): Signs {
  const words = new Words(text);
  const { stems } = words;
  for (let from = 0; from < Math.min(stems.length, MOST_WORDS); from += 1) {
    let phrase = stems[from]!;
    for (let to = from + 1; kindsByPhrase().has(phrase); to += 1) {
      for (const kind of kindsByPhrase().get(phrase)!) words.add(kind, from, to);
      phrase += ` ${stems[to]}`;
    }
  }

  const denied = words.where('not').map(({ from }) => from);
  /** A row is said from one of its steps on, behind the words that were its beginning. */
  const goesOn = (row: Row, step: number, at: number, last = ''): boolean => {
    if (step === row.length) return true;
    const before = row[step - 1] ?? [];
    const isDenial = (names: string[]) => names.some((name) => DENIALS.includes(name));
    const apart = last in MARKS && !isDenial(before) ? 0 : APART;
    return row[step]!.some((name) =>
      words.where(name).some(({ from, to }) => {
        const isNear = from <= at + apart || (step === 1 && words.joins.some((join) => join > at && from >= join && from <= join + apart));
        if (step && (from < at || !isNear)) return false;
        // "I can't talk, I'm driving"
        if (isDenial(before) && stems.slice(at, from).includes('i')) return false;
        // "He is not hurt"
        if (!isDenial([name]) && !isDenial(before) && denied.some((not) => not >= (step ? at : from) && not <= from)) return false;
        return goesOn(row, step + 1, to, name);
      }),
    );
  };
  return {
    // Most rows have a word that isn't said.
    has: (all) => all.some((row) => row.every((names) => names.some((name) => words.where(name).length)) && goesOn(row, 0, 0)),
    areOnly: (...parts) => stems.every((_, at) => parts.some((part) => words.where(nameOf(part)).some(({ from, to }) => from <= at && at < to))),
  };
}
