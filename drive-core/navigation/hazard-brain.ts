/*
 * Turns a hazard that the camera may have seen into a message for the driver, and keeps the
 * answer. `update` runs on each navigation pass and remembers what it last told; `confirm` without
 * an argument and `reject` refer to that memory.
 */
import { note } from '../state/diagnostics.ts';
import { drive, own } from '../state/drive.ts';
import { onNavPass } from './nav-tick.ts';

const { hazard } = own('hazard');
const SURE_FROM = 0.62;
const AGAIN_MS = 45_000;

const words = (name: string) => name.replaceAll('_', ' ');
const tell = (text: string) => window.KorvelEye?.bubble(text);

/** Asks the driver about hazards that the camera may have seen. */
export const hazardBrain = {
  update(): void {
    const scene = drive.vision.last;
    const candidate = scene?.communityEventCandidate;
    const hazards = (scene?.hazards ?? []).filter((name) => name && name !== 'none');
    if (!candidate?.type || candidate.type === 'none' || !hazards.length) return;
    // The candidate's own confidence counts first, the scene's stands in when it has none, and
    // without either it is 0. Exactly 0.62 is enough.
    if (Number(candidate.confidence ?? scene?.confidence ?? 0) < SURE_FROM) return;
    // The type has to come first, as `confirm` reads it back from before the colon.
    const key = `${candidate.type}:${hazards.join(',')}`;
    const now = Date.now();
    // The same key stays quiet for 45 s; another type or set of hazards is told at once.
    if (key === hazard.lastCandidate && now - hazard.lastAskedAt < AGAIN_MS) return;
    Object.assign(hazard, { lastCandidate: key, lastAskedAt: now });
    note('HAZARD', 'Candidate detected', { key, candidate });
    const isAsked = candidate.shouldRequireUserConfirmation;
    tell(isAsked ? `Possible ${words(candidate.type)} ahead. Confirm before reporting.` : `Caution: ${words(hazards[0]!)} ahead.`);
  },
  confirm(type = hazard.lastCandidate?.split(':')[0]): void {
    if (!type) return;
    // The position is copied, so later fixes do not move a confirmed hazard.
    const confirmation = { type, gps: { ...drive.gps }, time: Date.now(), source: 'driver_confirmed' } as const;
    hazard.confirmed.push(confirmation);
    note('HAZARD', 'Driver confirmed', confirmation);
    tell('Confirmed. I marked it for the road intelligence layer.');
  },
  reject(): void {
    note('HAZARD', 'Driver rejected', { candidate: hazard.lastCandidate });
    hazard.lastCandidate = null;
    tell('Got it. I will ignore that report.');
  },
};

export function installHazardBrain(): void {
  window.KTHazardBrain = hazardBrain;
  onNavPass(hazardBrain.update);
}
