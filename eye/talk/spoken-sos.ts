import { byId } from '../../browser/dom.ts';
import { say } from '../../browser/page-voice.ts';
import { onLineEnd } from '../../browser/speech.ts';
import { app } from '../app.ts';
import { listenForAnswer } from '../microphone.ts';

const STARTED = 'Starting an SOS. Say cancel to stop it.';

const cancelButton = () => byId('kt-sos-cancel');

/** Who watches the road learns of it while there is still time to stop it, also from a muted Eye. */
export function startSos(): void {
  if (!app().sosTrigger) return;
  void app().sosTrigger!();
  say(STARTED, ['ktSpeakOnce', 'voiceSpeak', 'eyeSpeak'], { isUrgent: true });
}

export const isSosStarting = (): boolean => cancelButton() !== null;

/** False when none is about to be sent. */
export function cancelSos(): boolean {
  const button = cancelButton();
  button?.click();
  return button !== null;
}

export function installSpokenSos(): void {
  onLineEnd((line) => line === STARTED && isSosStarting() && listenForAnswer(isSosStarting));
}
