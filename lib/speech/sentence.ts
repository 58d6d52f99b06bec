import { type Clause, readClauses } from './clauses.ts';
import { placeSelling } from './errands.ts';
import { isGeneral, placeOf, spokenOf } from './place-name.ts';
import { LEADS_THERE, placeAlone, readPointing, readRoute, type RouteWish } from './route-wish.ts';
import { asksForRescue, helpIn, isFiction } from './trouble.ts';
import { inOneBreath, onlyPhrases, type Phrases, phrases, readAhead, without } from './phrases.ts';
import { callsEye } from './wake-words.ts';

export { placeOf };
export type { Clause, RouteWish };

export interface Sentence {
  clauses: Clause[];
  /** Somebody calls for help, or tells of something for which they may need it. */
  help: 'called' | 'likely' | null;
  /** Where they want to go. */
  route: RouteWish | null;
  /** They talk to somebody else, and no remark of theirs is worth an offer. */
  isCompany: boolean;
}

/** Who calls somebody by a name, for their pardon, or speaks of them, doesn't talk to the Eye. */
const ADDRESSED = onlyPhrases('{addressed}');
const isAddressed = (said: string) => /\bexcuse me\b/i.test(said) || said.split(/[,.!?]+/).some((part) => ADDRESSED.test(part));
/** Some call the Eye by what they sit in. */
const CALLS_CAR = /^\W*(?:(?:hey|hi|ok|okay) )?car\b/i;
const isCalling = (said: string) => callsEye(said) || CALLS_CAR.test(said);
const OF_YOU = /\b(?:you(?! (?:recommend|suggest|get to)\b)|yours?|yourself)\b|^(?:come|go|eat|walk|stay|dance)\b.* with (?:me|us)\b/i;

const UNNAMED = /^(?:the )?(?:places?|anywhere|somewhere)$/;

/** Who is in trouble tells of it in fewer letters; this is a story. */
const STORY = 140;

/** Nobody sets out now, or in this car, who speaks of it. */
const ANOTHER_DAY = phrases('…* {anotherDay}', '…* by bus|train|plane|boat');

function routeOf(said: Clause[], isCalled: boolean): RouteWish | null {
  const clauses = said.map((clause) => ({ ...clause, words: inOneBreath(clause.words) }));
  const wish = wishIn(clauses, isCalled);
  if (!wish) return null;
  const isSearch = wish.isSearch === true && !leadsThere(clauses);
  const shop = placeSelling(wish.name);
  return shop ? { ...wish, isSearch, name: shop, isNearest: true } : { ...wish, isSearch };
}

const leadsThere = (clauses: Clause[]) => clauses.some(({ act, words }) => act === 'wants' && LEADS_THERE.test(words));

function wishIn(clauses: Clause[], isCalled: boolean): RouteWish | null {
  const wishes = clauses.flatMap((clause) => readRoute(clause) ?? []);
  const wish = wishes.findLast(({ isPlain }) => isPlain) ?? wishes.at(-1) ?? readPointing(clauses) ?? (isCalled ? clauses : clauses.slice(0, 1)).map((clause) => placeAlone(clause, isCalled)).find(Boolean);
  if (!wish || (!wish.isPlain && clauses.some(({ words }) => ANOTHER_DAY.test(words)))) return null;
  if (!wish.isPlain && leadsThere(clauses)) return { ...wish, isPlain: true };
  if (!isGeneral(wish)) return wish;
  const more = wishes.find((one) => !isGeneral(one))?.name ?? clauses.map(({ words }) => spokenOf(words, true)).find(Boolean);
  if (more) return { ...wish, name: more };
  return UNNAMED.test(wish.name) ? null : wish;
}

const GOODS = onlyPhrases('{fine}|{the}', '{goods}', 'instead');
/** "Good", "the cheapest" */
const PRAISE = onlyPhrases('{fine}|{the}', 'instead');

/** What somebody names who was asked where to: "no, to work", "pizza". */
export function placeNamed(said: string): string | null {
  const { clauses, help } = readSentence(said, true);
  const [only, ...others] = clauses;
  if (help || !only || others.length || only.act === 'asks' || only.act === 'forbids') return null;
  const place = placeAlone(only, true);
  if (place) return placeOf(place);
  return GOODS.test(only.words) && !PRAISE.test(only.words) ? placeOf({ name: placeSelling(only.words) ?? only.words, isNearest: true }) : null;
}

/** They want to know something, not to be led somewhere or to have something done. */
export const isQuestion = ({ clauses }: Sentence): boolean => clauses.some(({ act, isWish }) => act === 'asks' && !isWish);

const IDLE = phrases('{idle}');

/** Between the words of a command they change nothing: "end this route", "open my contacts", "turn on Korvel Guide". */
const LITTLE = / (?:me|us|the|this|that|these|those|my|our|your|korvel)(?= )/gi;
/** "Turn the navigation off" turns off navigation. */
const TURNED = /\b(turn|switch) (.+?) ((?:back )?(?:on|off))$/i;

/** What a phrase finds in a clause, if that says nothing else: one word that occurs is no command. */
export function findWhole(words: string, phrase: RegExp, idle: Phrases = IDLE): RegExpExecArray | null {
  const bare = words.replace(LITTLE, '').replace(TURNED, '$1 $3 $2');
  return findAlone(words, phrase, idle) ?? (bare === words ? null : findAlone(bare, phrase, idle));
}

function findAlone(words: string, phrase: RegExp, idle: Phrases): RegExpExecArray | null {
  const heard = phrase.exec(words);
  const isWhole = heard && !without(words.slice(0, heard.index), idle) && !without(words.slice(heard.index + heard[0].length).trim(), idle);
  return isWhole ? heard : null;
}

/** Who has called the Eye, by a tap or its name, talks to nobody else. */
export function readSentence(said: string, isCalled = isCalling(said)): Sentence {
  const clauses = readClauses(said);
  const isCompany = !clauses.length || (!isCalled && (isAddressed(said) || clauses.some(({ words }) => OF_YOU.test(words))));
  const route = isCompany ? null : routeOf(clauses, isCalled);
  const isStory = () => said.length >= STORY || isFiction(clauses);
  const help = asksForRescue(said) ? 'called' : helpIn(clauses, route?.name);
  return {
    clauses,
    help: help === 'likely' && isStory() ? null : help,
    route,
    isCompany,
  };
}

const SAMPLES = ["I can't go on.", 'Where can I eat?', 'Take me home, it is near the bank.', "There's a tree on the road, watch out!", 'My friend and I were tired'];

/**
 * The first sentences take longer than all after them: this does their work in small pieces, while nobody has spoken yet.
 * False when it is done.
 */
export function prepareToRead(): boolean {
  if (readAhead()) return true;
  const sample = SAMPLES.pop();
  if (sample) readSentence(sample);
  return sample !== undefined;
}
