import { kt2 } from '../../browser/kt2.ts';
import { say } from '../../browser/voice/page-voice.ts';
import { isQuiet, isSpeaking, onLineEnd, saidLately } from '../../browser/voice/speech.ts';
import { isCalled, isOverheard } from '../../browser/voice/hearing.ts';
import { isFalseAlarm, readHelpReply } from '../../lib/speech/answers.ts';
import { LISTENS } from '../../lib/speech/echo.ts';
import { readOverheardReply } from '../../lib/speech/overheard.ts';
import { isHeard, listenForAnswer } from '../microphone.ts';
import { dropQuestion } from '../question.ts';
import { askWithCard } from '../question-card.ts';
import type { Share } from '../request.ts';
import { isSosStarting, sosCancelButton } from '../shown.ts';
import { dropWaiting } from '../voice.ts';
import { giveUpWay } from './navigate-to.ts';

/**
 * The answer is its last word but one: whoever says it at once is neither taken for the echo nor says it before anybody
 * listens.
 */
const STARTED = 'Starting an SOS. To stop it, say cancel aloud.';
/** Some phones never tell of the end of a line. */
const CHARACTER_MS = 80;
const BEGINS_WITHIN_MS = 500;
const timeToSay = (line = '') => CHARACTER_MS * line.length;

let noteSaid = () => {};

/** Help comes before everything: whatever is under way ends, and the next word is about that. */
function makeWay(): void {
  dropQuestion();
  dropWaiting();
  giveUpWay();
  window.KTEye?.stopReading?.(true);
}

/** Whoever may need it is asked; what else they wanted is done once they need none. */
export function offerHelp(share: Share, otherwise?: () => void): void {
  makeWay();
  const isForOthers = isOverheard();
  const read = (said: string) => (isForOthers && !isCalled() ? readOverheardReply : readHelpReply)(said);
  if (isQuiet() || !isHeard()) {
    // Where nobody else must hear the phone, or the phone can't hear them, they read it.
    askWithCard({ question: 'Do you need help? Should I start an SOS?', agree: '✓ SOS', decline: '✕ No', yes: startSos, no: () => otherwise?.(), read, isVital: true, isForEye: !isForOthers });
    share.finish();
    return;
  }
  share.ask(`Do you need help? Should I start an SOS? ${LISTENS}`, startSos, { no: otherwise, read, isVital: true, isForEye: !isForOthers });
}

/** Who watches the road learns of it, also from a muted Eye, and has all the seconds after that to stop it. */
export function startSos(): void {
  if (!kt2().sosTrigger) return;
  makeWay();
  // A turn may be called before it.
  const before = isSpeaking() ? timeToSay(saidLately.at(-1)) : 0;
  const isSaid = new Promise<void>((resolve) => {
    noteSaid = resolve;
    setTimeout(resolve, before + BEGINS_WITHIN_MS + timeToSay(STARTED));
  });
  void kt2().sosTrigger!(isSaid);
  if (!say(STARTED, ['ktSpeakOnce', 'voiceSpeak', 'eyeSpeak'], { isUrgent: true })) noteSaid();
}

/** While it counts down, is tried again, or is out. Gives what the driver is to hear. */
export function cancelSos(): string {
  const button = sosCancelButton();
  button?.click();
  return (!button && kt2().sosGiveUp?.()) || 'SOS cancelled.';
}

export function installSpokenSos(): void {
  onLineEnd((line) => {
    if (line !== STARTED) return;
    noteSaid();
    if (isSosStarting()) listenForAnswer(isSosStarting, isFalseAlarm);
  });
}
