import { isGivenUp } from './answers.ts';

const SEND = /^(?:(?:korvel|okay|ok|now|and|please)[ ,]+)*send (?:it|that|this|the message)(?:[ ,]+(?:now|please))*\W*$/i;
const SENTENCE = /[^.!?]+[.!?]*\s*/g;

export interface Dictated {
  text: string;
  /** They have said that it may go, or that it may not: then there is no text. */
  isOver: boolean;
}

/** What was dictated so far with the next words, as they come when somebody draws breath. */
export function dictated(before: string, words: string): Dictated {
  const sentences = words.match(SENTENCE) ?? [];
  const last = sentences.at(-1) ?? '';
  if (isGivenUp(words) || isGivenUp(last)) return { text: '', isOver: true };
  const isOver = SEND.test(last.trim());
  const said = isOver ? sentences.slice(0, -1).join('') : words;
  return { text: `${before} ${said}`.trim(), isOver };
}
