/*
 * Turns a remark that sounds like danger into the offer of a report, at most once in 30 seconds.
 * The time of the last offer lives on the shared page object. With `hazardSubmit` the question is
 * spoken and the call follows by itself; with `hazardOpen` alone it waits for a yes.
 */
import { kt2 } from '../../browser/kt2.ts';
import { readSentence } from '../../lib/speech/sentence.ts';
import { tellsOfDanger } from '../../lib/speech/sightings.ts';
import { isBeingStopped } from '../../lib/speech/traffic-stop.ts';
import { askDriver } from '../question.ts';
import { speakNext } from '../voice.ts';

const PAUSE_MS = 30_000;
const SUBMIT_AFTER_MS = 1400;

/** Offers a report when what the driver said sounded like a hazard. */
export function eyePassiveHazardCheck(transcript: unknown): void {
  const said = typeof transcript === 'string' ? transcript.trim() : '';
  const { hazardSubmit, hazardOpen } = kt2();
  const sentence = readSentence(said);
  if (said.length < 4 || !tellsOfDanger(sentence) || isBeingStopped(sentence) || !(hazardSubmit ?? hazardOpen)) return;
  if (Date.now() - (kt2()._lastPassiveHazardPrompt ?? 0) < PAUSE_MS) return;
  kt2()._lastPassiveHazardPrompt = Date.now();
  // An empty type also becomes 'hazard'. A type such as 'speed_trap' would be read out as 'speed
  // trap'.
  const type = kt2().classifyHazardText?.(said.toLowerCase()) || 'hazard';
  kt2().captureEvidence?.();
  const question = `I heard something. Want to report a ${type.replaceAll('_', ' ')}?`;
  if (!hazardSubmit) {
    askDriver(question, { yes: () => kt2().hazardOpen?.(), isUnasked: true }, speakNext);
    return;
  }
  // There the report asks for itself.
  speakNext(question);
  setTimeout(() => kt2().hazardSubmit?.(type), SUBMIT_AFTER_MS);
}
