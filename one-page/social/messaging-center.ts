/*
 * Keeps the message list behind a passphrase, which is created at first and afterwards spoken or
 * typed. Opening the center empties the list and chooses the first step: create and then confirm,
 * hear, or type. Each step puts up its overlay through begin, which raises the shared step number.
 * Whatever waits on a timer, the recognition or a passphrase check remembers the number it started
 * with and gives up once that has changed. Messages are drawn only by open, and both closing and
 * opening anew take them away.
 */
import './passphrase-overlay.css';
import { html, render, type TemplateResult } from 'lit-html';
import { plainAddress } from '../../browser/page/addresses.ts';
import { byId } from '../../browser/dom.ts';
import { kt2, provide } from '../../browser/kt2.ts';
import { hasPassphrase, isPassphrase, setPassphrase } from '../../browser/message-passphrase.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { say } from '../../browser/voice/page-voice.ts';
import { canListen, listen, type Listener } from '../../browser/voice/recognition.ts';
import { isSpeaking } from '../../browser/voice/speech.ts';

const OVERLAY = 'kt-msg-auth-overlay';
const LEAST_LETTERS = 3;
const LISTEN_FOR_MS = 9000;
const LOOK_AGAIN_MS = 150;
const TYPE_AFTER_MS = 900;
const FOCUS_MS = 80;

const VOICE_TRIGGERS = [
  'open messaging center',
  'open message center',
  'open messages',
  'show messaging center',
  'show message center',
  'messaging center',
];
const NOT_RECOGNISED = 'Voice not recognized. Enter your passphrase.';

/** Each step and each closing counts on; what an earlier one still brings is nobody's. */
let step = 0;
let listener: Listener | null = null;

const toast = (text: string) => kt2().hudShowToast?.(text);

/** Behind what guides the driver. */
const speak = (line: string) => say(line, ['ktSpeakOnce', 'voiceSpeak', 'eyeSpeak']);

/** Begins a step, with its own overlay in place of the one before. */
function begin(content?: (mine: number) => TemplateResult): number {
  // The number goes up before the old listener is stopped, so an onEnd which that brings about
  // already finds itself outdated and can't start another step.
  step += 1;
  listener?.stop();
  listener = null;
  byId(OVERLAY)?.remove();
  // Without content only the old overlay goes, which is how open and close end the asking.
  if (content) {
    const overlay = Object.assign(document.createElement('section'), { id: OVERLAY, className: 'kt-pass-overlay' });
    render(content(step), overlay);
    document.body.append(overlay);
  }
  return step;
}

const field = () => byId(OVERLAY)?.querySelector('input') ?? null;

function fieldStep(
  heading: string,
  lines: string[],
  input: { hint: string; fill: string },
  next: { text: string; act: () => unknown },
  back: { text: string; act: () => void },
): void {
  begin(
    () => html`
      <h2>${heading}</h2>
      ${lines.map((line) => html`<p>${line}</p>`)}
      <input
        type="password"
        placeholder=${input.hint}
        autocomplete=${input.fill}
        @keydown=${({ key }: KeyboardEvent) => key === 'Enter' && next.act()}
      />
      <button class="kt-button" @click=${next.act}>${next.text}</button>
      <button class="kt-button quiet" data-back @click=${back.act}>${back.text}</button>
    `,
  );
  // The field is looked up when the time has passed, not before, so an overlay closed in the
  // meantime is no trouble.
  setTimeout(() => field()?.focus(), FOCUS_MS);
}

function create(): void {
  const next = () => {
    // Measured after trimming, so "ab " counts as two letters and is refused.
    const chosen = field()?.value.trim() ?? '';
    if (chosen.length < LEAST_LETTERS) toast('Passphrase too short');
    else confirm(chosen);
  };
  const lines = ['Choose a passphrase — a word, phrase, or sentence.', "You'll speak or type it every time you open this center."];
  fieldStep(
    'Create Messaging Password',
    lines,
    { hint: 'Enter passphrase', fill: 'new-password' },
    { text: 'Continue', act: next },
    { text: 'Cancel', act: close },
  );
}

/**
 * The first entry lives only in this closure until it is confirmed; going back to create forgets
 * it.
 */
function confirm(chosen: string): void {
  const next = async () => {
    if (field()?.value.trim() !== chosen) {
      toast('Passphrases do not match');
      return;
    }
    // Taken before the wait. If the driver goes back or closes while the passphrase is being
    // stored, the number differs afterwards, and the center isn't opened over their choice.
    const mine = step;
    const isKept = await setPassphrase(chosen);
    if (mine !== step) return;
    if (!isKept) {
      toast("Your phone couldn't save the passphrase.");
      return;
    }
    open();
    speak('Password set. Welcome to your Messaging Center.');
  };
  const lines = ['Enter your passphrase one more time to confirm.'];
  fieldStep(
    'Confirm Passphrase',
    lines,
    { hint: 'Confirm passphrase', fill: 'new-password' },
    { text: 'Set Password', act: next },
    { text: 'Back', act: create },
  );
}

function type(hint = 'Enter your Messaging Center passphrase.'): void {
  const next = async () => {
    const mine = step;
    const isRight = await isPassphrase(field()?.value ?? '');
    if (mine !== step) return;
    if (isRight) {
      open();
      toast('✓ Messaging Center unlocked');
      return;
    }
    toast('Incorrect password');
    // A wrong answer begins no new step; the same overlay is emptied and takes the next try.
    const input = field();
    if (input) input.value = '';
    input?.focus();
  };
  fieldStep(
    'Enter Password',
    [hint],
    { hint: 'Passphrase', fill: 'current-password' },
    { text: 'Unlock', act: next },
    { text: 'Cancel', act: close },
  );
}

/** The prompt itself is no answer, so the Eye listens once it has ended. */
function hear(): void {
  const mine = begin(
    () => html`
      <span class="kt-pass-mic" aria-hidden="true">🎙️</span>
      <h2>Say Your Password</h2>
      <p>Listening…</p>
      <button class="kt-button" @click=${() => type()}>Type instead</button>
      <button class="kt-button quiet" data-back @click=${close}>Cancel</button>
    `,
  );
  speak('Please say your messaging password.');
  // Serves as the end of recognition, the time limit and the failed start. Whichever comes first
  // leads to typing, whose begin raises the number, so the others then do nothing.
  const fail = () => mine === step && type(NOT_RECOGNISED);
  const start = () => {
    // Start calls itself until the voice is silent; choosing to type or cancelling changes the
    // number and ends that loop too.
    if (mine !== step) return;
    if (isSpeaking()) {
      setTimeout(start, LOOK_AGAIN_MS);
      return;
    }
    // The time runs from the start of listening, so a long prompt takes nothing away from it.
    setTimeout(fail, LISTEN_FOR_MS);
    try {
      listener = listen({ onWords: (words) => words && void verify(words, mine), onEnd: fail });
    } catch (error) {
      console.warn('[MsgCenter] recognition failed to start', error);
      fail();
    }
  };
  setTimeout(start, LOOK_AGAIN_MS);
}

async function verify(words: string, heardIn: number): Promise<void> {
  if (heardIn !== step) return;
  // One answer is enough; what comes late would be taken for a second try.
  const mine = (step += 1);
  // The raised number has already outdated the time limit and the onEnd that stopping may bring,
  // so neither replaces the overlay while the words are checked.
  listener?.stop();
  const isRight = await isPassphrase(words);
  if (mine !== step) return;
  if (isRight) {
    open();
    speak('Password accepted. Welcome to your Messaging Center.');
    return;
  }
  speak('Password not recognized.');
  // Leaves a moment for the spoken refusal before the typing step appears, unless the driver has
  // cancelled by then.
  setTimeout(() => mine === step && type(NOT_RECOGNISED), TYPE_AFTER_MS);
}

function open(): void {
  begin();
  const list = byId('kt-message-list');
  if (!list) return;
  // A fresh element for each opening, handed to messagesShow, which keeps what is put there apart
  // from the hint and link drawn around it.
  const messages = document.createElement('div');
  render(
    html`
      ${messages}
      <p>Try: <em>"Korvel Eye, read my messages"</em></p>
      <a class="kt-button quiet" href=${plainAddress('messages')}>Contacts and requests</a>
    `,
    list,
  );
  kt2().messagesShow?.(messages);
}

function lock(): void {
  kt2().messagesHide?.();
  const list = byId('kt-message-list');
  if (list) render(html``, list);
}

function msgCenterOpen(): void {
  byId('kt-message-center')?.classList.add('active');
  // Emptied before anything is asked, so opening the center while messages are showing hides them
  // until the passphrase is given again.
  lock();
  // With no passphrase stored there is nothing to compare with, so this case comes before the
  // choice between speaking and typing.
  if (!hasPassphrase()) create();
  else if (canListen() && !kt2().trafficStopIsActive?.()) hear();
  else type('Speech recognition unavailable on this device.');
}

function close(): void {
  // Comes before the emptying, and outdates a check still under way, so that its answer can't fill
  // the list again after closing.
  begin();
  lock();
  byId('kt-message-center')?.classList.remove('active');
}

/** Messages behind a passphrase of the driver's own, asked for at every opening. */
export function installMessagingCenter(): void {
  provide({
    msgCenterOpen,
    messageCenterOpen: msgCenterOpen,
    msgCenterClose: close,
    // Tells the caller whether the words were meant for the center. "Please show message center
    // now" contains a trigger, so it opens and gives true; an empty transcript gives false.
    msgCenterHandleVoice(transcript = '') {
      const said = transcript.toLowerCase().trim();
      const isMeant = VOICE_TRIGGERS.some((words) => said.includes(words));
      if (isMeant) msgCenterOpen();
      return isMeant;
    },
  });
  whenReady(() => {
    byId('kt-message-center')
      ?.querySelector('[data-action="message-center-close"]')
      ?.addEventListener('click', (event) => {
        // Keeps the click from bubbling on to listeners on the elements above.
        event.stopPropagation();
        close();
      });
  });
  console.log('[MsgCenter] Controller loaded');
}
