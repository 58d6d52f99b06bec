import { plainWords } from '../../lib/speech/plain-words.ts';
import type { Clause, Sentence } from '../../lib/speech/sentence.ts';
import { phrases, without } from '../../lib/speech/phrases.ts';
import { isBeingStopped } from '../../lib/speech/traffic-stop.ts';

/** Kinds of everyday remark, each answered with an offer. The first that matches wins. */
const FAMILIES = [
  {
    name: 'food',
    keys: ['hungry', 'starving', 'eat', 'food', 'restaurant', 'burger', 'pizza', 'sandwich', 'lunch', 'dinner', 'breakfast', 'grab a bite', 'snack', 'i am hungry', 'need to eat', 'want to eat'],
    reply: 'Want me to find somewhere to eat nearby?',
  },
  {
    name: 'stress',
    keys: ['stressed', 'stress', 'overwhelmed', 'anxious', 'anxiety', 'tense', 'frustrated', 'rough day', 'rough night', 'rough week', 'need to clear', 'need to relax', 'need to decompress', 'too much', 'burned out', 'burnt out', 'wearing on me', 'getting to me', 'need a break', 'need air', 'need to breathe', 'need quiet', 'need calm', 'relax', 'relaxing drive', 'just drive', 'clear my head', 'calm down', 'chill out', 'unwind'],
    reply: 'Want to take a scenic drive to clear your head?',
  },
  {
    name: 'gas',
    keys: ['gas', 'fuel', 'filling up', 'fill up', 'running low', 'almost empty', 'empty tank', 'low on gas', 'need gas', 'gas station', 'petrol'],
    reply: 'Want me to find the nearest gas station?',
  },
  {
    name: 'bathroom',
    keys: ['bathroom', 'restroom', 'rest stop', 'pit stop', 'gotta go', 'need to pee', 'need to stop', 'nature call'],
    reply: 'Want me to find a rest stop nearby?',
  },
  {
    name: 'coffee',
    keys: ['coffee', 'caffeine', 'dunkin', 'starbucks', 'tim hortons', 'need a coffee', 'need coffee', 'grab a coffee', 'wake up'],
    reply: 'Want me to find coffee nearby?',
  },
  {
    name: 'police',
    keys: ['cop', 'cops', 'police', 'officer', 'trooper', 'state police', 'statey', 'speed trap', 'radar', 'laser', 'hiding', 'pulling people', 'pulled someone', 'law enforcement', 'traffic stop'],
    reply: 'Want me to report that?',
  },
  {
    name: 'courthouse',
    keys: ['courthouse', 'court house', 'dmv', 'registry', 'town hall', 'district court', 'superior court', 'probate', 'court building'],
    reply: 'Want me to find the nearest courthouse?',
  },
  {
    name: 'traffic',
    keys: ['traffic', 'backed up', 'backup', 'jam', 'gridlock', 'bumper to bumper', 'stop and go', 'slow', 'congestion', 'standstill'],
    reply: 'Traffic looks rough. Want me to check an alternate route?',
  },
  {
    name: 'tired',
    keys: ['tired', 'exhausted', 'sleepy', 'drowsy', 'falling asleep', 'need sleep', 'need rest', 'fatigue', 'so tired', 'worn out'],
    reply: 'You should take a break when you can. Want me to find a rest stop?',
  },
] as const;

/** It has no words of its own: one rule tells who is being stopped. */
const TRAFFIC_STOP = { name: 'traffic_stop', reply: 'Safety mode activating. Stay calm.' } as const;

export type Family = (typeof FAMILIES)[number] | typeof TRAFFIC_STOP;

/** Whole words, in any form: great weather is no wish to eat, and a traffic light no jam. */
const WORDS = FAMILIES.map((family) => ({
  family,
  words: new RegExp(`\\b(?:${family.keys.map(plainWords).toSorted((one, other) => other.length - one.length).join('|')})(?:s|(?<=s|x|ch|sh)es|ed|ing|ful)?\\b(?!(?<!gas|fuel) (?:light|signal|sign|cone|circle|ticket)s?\\b)`, 'gi'),
}));
const REMARK = phrases('{remark}');

/** "I have to eat" is as good as "I need to eat". */
const inFull = ({ words, isWish }: Clause) => (isWish ? `need to ${words}` : words);

const familyOf = (remark: string) => WORDS.find(({ words }) => remark.search(words) >= 0 && remark.split(words).every((rest) => !without(rest.trim(), REMARK)))?.family;

const TO_DRIVER = /^slow down\b/i;

const ORDERS = phrases('{order}');
/** "Help me relax" */
const ASKS_FOR_IT = phrases('help|let|give {me}');
const REFUSES = phrases('{we} am|are not {also}* hungry|thirsty|tired|sleepy|exhausted|stressed|anxious', '{we} {also}* hate', 'never mind');
const isRemark = ({ act, words, isWish }: Clause) =>
  !REFUSES.test(words) && !TO_DRIVER.test(words) && (isWish || act === 'tells' || (act === 'wants' && (!ORDERS.test(words) || ASKS_FOR_IT.test(words))));
/** "No coffee for me" */
const NONE = /^no (?:more )?$/i;

/** What is told to the Eye itself is worth an offer by any of the words, whatever is said around them. */
export function familyAmong(said: string, { clauses }: Sentence): Family | undefined {
  const told = clauses.filter(isRemark);
  const texts = told.length === clauses.length ? [plainWords(said)] : told.map(inFull);
  const isNamed = (words: RegExp) => (text: string) => text.search(words) >= 0 && !NONE.test(text.slice(0, text.search(words)));
  return WORDS.find(({ words }) => texts.some(isNamed(words)))?.family;
}

/** The kind of remark that a driver makes who says nothing else: "I like pizza" is none. */
export function familyIn(sentence: Sentence): Family | undefined {
  if (isBeingStopped(sentence)) return TRAFFIC_STOP;
  const { clauses, isCompany } = sentence;
  const found = clauses.map((clause) => (clause.act === 'forbids' || TO_DRIVER.test(clause.words) || REFUSES.test(clause.words) ? undefined : familyOf(inFull(clause))));
  return !isCompany && found.every(Boolean) ? found[0] : undefined;
}
