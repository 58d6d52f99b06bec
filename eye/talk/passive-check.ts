import { readSentence } from '../../lib/speech/sentence.ts';
import { tellsOfDanger } from '../../lib/speech/sightings.ts';
import { app } from '../app.ts';
import { askDriver } from '../question.ts';
import { speakNext } from '../voice.ts';

const PAUSE_MS = 30_000;
const SUBMIT_AFTER_MS = 1400;

/** Offers a report when what the driver said sounded like a hazard. */
export function eyePassiveHazardCheck(transcript: unknown): void {
  const said = typeof transcript === 'string' ? transcript.trim() : '';
  const { hazardSubmit, hazardOpen } = app();
  if (said.length < 4 || !tellsOfDanger(readSentence(said)) || !(hazardSubmit ?? hazardOpen)) return;
  if (Date.now() - (app()._lastPassiveHazardPrompt ?? 0) < PAUSE_MS) return;
  app()._lastPassiveHazardPrompt = Date.now();
  const type = app().classifyHazardText?.(said.toLowerCase()) || 'hazard';
  app().captureEvidence?.();
  const question = `I heard something. Want to report a ${type.replaceAll('_', ' ')}?`;
  if (!hazardSubmit) {
    askDriver(question, { yes: () => app().hazardOpen?.(), isUnasked: true }, speakNext);
    return;
  }
  // There the report asks for itself.
  speakNext(question);
  setTimeout(() => app().hazardSubmit?.(type), SUBMIT_AFTER_MS);
}
