import { phrases } from './phrases.ts';
import { plainWords } from './plain-words.ts';
import { type Clause, findWhole, type Sentence } from './sentence.ts';

/** "End my trip", "turn off the navigation" */
export const ENDS_DRIVE =
  /\b(?:stop|end|cancel|finish|exit|quit|turn off|switch off|stop giving) (?:nav|navigation|navigating|drive|driving|route|trip|directions)(?: home| to (.+))?\b/i;

/** "I don't want to go there anymore" */
export const givesUp = ({ act, words }: Clause) =>
  (act === 'forbids' && /^(?:(?:go|drive|head) there|(?:the |any )?(?:directions|navigation|guidance))(?: anymore| any more| now| today)?$/i.test(words)) ||
  (act === 'wants' && /^(?:stop (?:taking|driving|leading|guiding|bringing|navigating) (?:me|us)\b.*|stop (?:the )?guidance|forget (?:about )?(?:the|this|my) (?:route|navigation|drive|trip))$/i.test(words));

/** Beside an order it changes nothing; "so fast" makes "stop driving" another one. */
const IDLE = phrases('{the}|{also}|{greeting}|today|immediately|asap', 'right now', 'as soon as possible');

/** "Cancel our trip to Florida" is about another one, "stop driving to the left" about none. */
function isBoundFor(place: string, destination = ''): boolean {
  const [named, end, all] = [place, destination.split(',')[0]!, destination].map((name) => ` ${plainWords(name).toLowerCase().replace(/,|^(?:(?:the|an?|my|our) )+/g, '')} `);
  return end!.trim() !== '' && (all!.includes(named!) || named!.includes(end!));
}

/** Whether somebody orders the drive to its destination to end, and doesn't only think of it: "we should cancel the trip". */
export const endsDrive = ({ clauses, isCompany }: Sentence, destination?: string | null): boolean =>
  !isCompany &&
  clauses.some(({ act, isWish, words }) => {
    const heard = act === 'wants' && !isWish && findWhole(words, ENDS_DRIVE, IDLE);
    return heard && (!heard[1] || isBoundFor(heard[1], destination ?? ''));
  });

/** Whether somebody who has called the Eye may want it to end, and is to be asked. */
export const mayEndDrive = ({ clauses, isCompany }: Sentence): boolean =>
  !isCompany && clauses.some((clause) => givesUp(clause) || ((clause.isWish || clause.act === 'wants') && findWhole(clause.words, ENDS_DRIVE)));
