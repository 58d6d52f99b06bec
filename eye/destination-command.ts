import { placeOf, readSentence } from '../lib/speech/sentence.ts';

/** The place that a spoken command names, or null for any other sentence. */
export function ktExtractDestinationCommand(text?: string | null): string | null {
  const { route } = readSentence(text ?? '');
  return route?.isPlain ? placeOf(route) : null;
}
