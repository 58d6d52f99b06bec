/*
 * Asks the driver for a destination and hands the place, in lower case, to the navigation. The
 * reply is read first for a no, then for a place, which is kept until the yes handler uses it.
 */
import { readReply } from '../../lib/speech/answers.ts';
import { placeOf, readSentence } from '../../lib/speech/sentence.ts';
import { withoutCall } from '../../lib/speech/wake-words.ts';
import { app } from '../app.ts';
import { askDriver } from '../question.ts';

const NO_NAME = /\b(?:it|this|that|me|you)\b/i;

/** Whoever has been asked for a place says no more than its name. */
function placeIn(answer: string): string | null {
  const said = withoutCall(answer);
  const { route, clauses } = readSentence(said);
  if (route) return placeOf(route);
  const [clause, ...others] = clauses;
  // Only a single clause without a pronoun, and no command to the Eye, can be a bare name; "to the
  // airport" is then read again as "take me to the airport".
  if (!clause || others.length || !/wants|tells/.test(clause.act) || NO_NAME.test(said) || app().isEyeCommand?.(said)) return null;
  const named = readSentence(`take me to ${clause.words.replace(/^to /i, '')}`).route;
  return named && placeOf(named);
}

export function askWhereTo(): void {
  let place: string | null = null;
  askDriver('Tell me where you want to go.', {
    yes: () => void app().eyeNavigateTo?.(place!.toLowerCase()),
    read(said) {
      if (readReply(said) === 'no') return 'no';
      place = placeIn(said);
      return place ? 'yes' : null;
    },
  });
}
