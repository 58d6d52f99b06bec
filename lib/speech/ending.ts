import { type Clause, findWhole, type Sentence } from './sentence.ts';

/** "End my trip", "turn off the navigation" */
export const ENDS_DRIVE =
  /\b(?:stop|end|cancel|finish|exit|quit|turn off|switch off|stop giving) (?:nav|navigation|navigating|drive|driving|route|trip|directions)(?: home| to .+)?\b/i;

/** "I don't want to go there anymore" */
export const givesUp = ({ act, words }: Clause) =>
  (act === 'forbids' && /^(?:(?:go|drive|head) there|(?:the |any )?(?:directions|navigation|guidance))(?: anymore| any more| now| today)?$/i.test(words)) ||
  (act === 'wants' && /^(?:stop (?:taking|driving|leading|guiding|bringing|navigating) (?:me|us)\b.*|stop (?:the )?guidance|forget (?:about )?(?:the|this|my) (?:route|navigation|drive|trip))$/i.test(words));

/** Whether somebody wants the drive to end. Who has called nobody and only wishes it talks to others. */
export const endsDrive = ({ clauses, isCompany }: Sentence, isCalled: boolean): boolean =>
  !isCompany && clauses.some((clause) => (isCalled && givesUp(clause)) || ((clause.isWish ? isCalled : clause.act === 'wants') && findWhole(clause.words, ENDS_DRIVE)));
