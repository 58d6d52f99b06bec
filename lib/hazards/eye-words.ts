import { CAMERA_QUESTIONS, HAZARD_KEYS, hazardLabel } from './kinds.ts';

/** What the Eye calls what it has no name for. */
export const EYE_OBSERVATION = { title: 'Korvel Eye Observation', description: 'Korvel Eye road observation' };

const OWN = new Set([
  ...Object.values(EYE_OBSERVATION),
  ...[...CAMERA_QUESTIONS.values()].map(({ description }) => description),
  ...HAZARD_KEYS.map(hazardLabel),
]);

/** Whether the Eye says such words by itself. Any phone can send a report in its name. */
export const isSaidByEye = (words: string): boolean => words === '' || OWN.has(words);
