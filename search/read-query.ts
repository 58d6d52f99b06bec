import { CATEGORIES, type Category } from './category-words.ts';

interface Query {
  /** What the place service is asked for. */
  words: string;
  /** Set when the whole query is a word for a category. */
  category: Category | null;
}

const aliases = (Object.keys(CATEGORIES) as Category[]).map(
  (category) => [category, new Set<string>(CATEGORIES[category].aliases.split(','))] as const,
);

/** Letters and digits of any language stay: an accent is part of a name. */
const PUNCTUATION = /[^\p{L}\p{M}\p{N}_\s#&'.-]/gu;

export function readQuery(typed: string): Query {
  const raw = typed.trim();
  const clean = raw
    .toLowerCase()
    .replace(/[‘’]/g, "'")
    .replace(PUNCTUATION, ' ')
    .replace(/\s+/g, ' ')
    .trim();
  const joined = clean.replaceAll(' ', '');
  const category = aliases.find(([, words]) => words.has(clean) || words.has(joined))?.[0] ?? null;
  const words = category ? CATEGORIES[category].query : clean || raw.replace(/\s*,\s*/g, ', ').replace(/\s+/g, ' ').trim();
  return { words, category };
}
