import { byId } from '../../browser/dom.ts';
import { say } from '../../browser/page-voice.ts';
import { onLineEnd } from '../../browser/speech.ts';
import { isFalseAlarm } from '../../lib/speech/answers.ts';
import { app } from '../app.ts';
import { listenForAnswer } from '../microphone.ts';
import { dropQuestion } from '../question.ts';
import { dropWaiting } from '../voice.ts';

const STARTED = 'Starting an SOS. Say cancel to stop it.';
/** A turn may be called before it, and a phone without a voice never tells of its end. */
const SAID_WITHIN_MS = 7000;

const cancelButton = () => byId('kt-sos-cancel');

let noteSaid = () => {};

/** Who watches the road learns of it, also from a muted Eye, and has all the seconds after that to stop it. */
export function startSos(): void {
  if (!app().sosTrigger) return;
  // The next word is about this.
  dropQuestion();
  dropWaiting();
  const isSaid = new Promise<void>((resolve) => {
    noteSaid = resolve;
    setTimeout(resolve, SAID_WITHIN_MS);
  });
  void app().sosTrigger!(isSaid);
  if (!say(STARTED, ['ktSpeakOnce', 'voiceSpeak', 'eyeSpeak'], { isUrgent: true })) noteSaid();
}

export const isSosStarting = (): boolean => cancelButton() !== null;

/** False when none is about to be sent. */
export function cancelSos(): boolean {
  const button = cancelButton();
  button?.click();
  return button !== null;
}

export function installSpokenSos(): void {
  onLineEnd((line) => {
    if (line !== STARTED) return;
    noteSaid();
    if (isSosStarting()) listenForAnswer(isSosStarting, isFalseAlarm);
  });
}
