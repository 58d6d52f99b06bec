const GREETED = 'hey|hi|hello|yo|there|ok|okay|all? ?right|right|so|well|now|oh|um|uh|please|excuse me|listen';
const NAME = 'korvel\\b(?:\\s+eye\\b)?[\\s,.:;!?-]*';
const CALL = new RegExp(`^\\W*(?:(?:${GREETED})\\W+)*${NAME}`, 'i');
const ANSWERED_CALL = new RegExp(`^\\W*(?:(?:${GREETED}|yes|yeah|no|wait|stop)\\W+)*${NAME}`, 'i');

/** "Okay Korvel", "no, Korvel": whoever begins so talks to the Eye and to nobody else, whatever was being asked. */
export const callsEye = (said: string): boolean => ANSWERED_CALL.test(said);

/** What they want of it; empty when they only call. */
export const withoutCall = (said: string): string => said.replace(CALL, '').trim();

/** Whoever says its name among other words may mean it, too. */
export const namesEye = (said: string): boolean => /\bkorvel\b/i.test(said);

const ASIDE = [/\bkorvel\s+eye\b/g, /\bhey korvel\b/g, /\bkorvel\b/g, /\bplease\b/g];

/** What was said in lower case, without the name wherever it stands. */
export const withoutWakeWords = (said: string) => ASIDE.reduce((text, words) => text.replace(words, ''), said.toLowerCase()).trim();
