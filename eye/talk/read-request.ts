import { isCalled } from '../../browser/voice/hearing.ts';
import { readSentence, type Sentence } from '../../lib/speech/sentence.ts';
import { COMMANDS } from './command-table.ts';

const OWN = COMMANDS.filter(({ isWay }) => !isWay);

/** What somebody says to the Eye. What the app does or answers by itself is never a place, however it was heard. */
export function readRequest(said: string): Sentence {
  const sentence = readSentence(said, isCalled() || undefined);
  const isOwn = () =>
    sentence.clauses.every((clause) => OWN.some(({ hear }) => hear({ ...sentence, clauses: [clause], route: null }, clause.words)));
  return sentence.route && isOwn() ? { ...sentence, route: null } : sentence;
}
