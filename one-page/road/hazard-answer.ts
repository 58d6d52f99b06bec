import { isCalledOff, readAnswer } from '../../lib/speech/answers.ts';

const AGREES = /^\W*(?:(?:yes|yeah|yep|please|korvel)\W+)*(?:confirm|report|submit|send)(?: (?:it|that|this|the (?:report|hazard)))?(?:\W+(?:please|now))*\W*$/i;
const REFUSES = /^\W*(?:(?:no|please|korvel)\W+)*(?:dismiss|abort)\b/i;

/** Nobody says these to anybody else. */
export const namesReport = (heard: string): boolean => AGREES.test(heard) || REFUSES.test(heard);

/** Whether a driver wants a report sent. Others in the car talk on, so it has to be all that is said. */
export function hazardAnswer(heard: string): 'confirm' | 'dismiss' | null {
  const [first = ''] = heard.split(/[,.]/);
  if (REFUSES.test(heard) || isCalledOff(heard) || (isCalledOff(first) && first !== heard)) return 'dismiss';
  const answer = readAnswer(heard);
  if (answer) return answer === 'yes' ? 'confirm' : 'dismiss';
  return AGREES.test(heard) ? 'confirm' : null;
}

/** A driver who is asked what they see has thought better of it. */
export const isNothing = (heard: string) =>
  /^\W*(?:korvel\W+)?(?:(?:no|nope|nothing|cancel|never ?mind|stop|dismiss|forget)(?: (?:it|that|thanks))?\b\W*)+$/i.test(heard);
