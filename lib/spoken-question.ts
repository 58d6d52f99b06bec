import { withoutWakeWords } from './wake-words.ts';

const OPENING = /^(?:\W+|(?:hey|ok|okay|so|and|well)\b)+/;
const ASKING =
  /^(?:is|isn't|are|aren't|was|were|am|do|does|did|has|have|can|could|would|will|should|how|what|where|when|why|which|who|any|anything|anybody|anyone)\b|\b(?:if|whether) there\b|\?$/;
/** In the words of a question, but it wants something done. */
const WISH =
  /^(?:(?:can|could|would|will) you (?!see|tell|hear|know|say|describe|explain|look|check)|(?:(?:can|could) (?:we|i) |let's |help me )?(?:report|record|capture|mark|take|make|create|post|publish|go|drive|get|navigate|route)\b)/;

/** Whoever asks for something on the road knows no more of it than the Eye does, and has nothing to report. */
export function isQuestion(said: string): boolean {
  const text = withoutWakeWords(said).replaceAll('’', "'").replace(OPENING, '').replace(/\s+/g, ' ');
  return ASKING.test(text) && !WISH.test(text);
}
