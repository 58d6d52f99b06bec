import { askAsDriver } from '../../browser/driver-requests.ts';
import { kt2 } from '../../browser/kt2.ts';
import { heardSince, noteHeard } from '../../browser/records/heard-messages.ts';
import { sendSoon } from '../../browser/records/send-outbox.ts';
import { tell } from '../../browser/voice/page-voice.ts';
import { isListening } from '../../browser/voice/recognition.ts';
import { areLinesHeld, cancelSpeech, isSpeaking, onLineEnd } from '../../browser/voice/speech.ts';
import { deviceStore } from '../../browser/storage.ts';
import { pause } from '../../lib/pause.ts';
import { cleanSpokenDistance } from '../../lib/speech/spoken-distance.ts';
import { installReadAloudButtons } from './read-aloud-buttons.ts';
import { endLine, isBeingHeard, speak, wasHeardWithin, watchLines } from './spoken-lines.ts';
import { isTurnBefore, watchTurns } from './turn-ahead.ts';
import { hasJustSent, offerReply } from './voice-reply.ts';

const ANNOUNCED_KEY = 'kt_announced_messages_v1';
const MOST_REMEMBERED = 200;
const ASK_EVERY_MS = 30_000;
const MOST_TRIES = 3;
const DRIVING_MPH = 5;
const LOOK_AGAIN_MS = 500;
/** So long after a message, "skip it" is about that. */
const JUST_HEARD_MS = 10_000;
/** Whoever has more new ones hears so many of the latest first. */
const LATEST = 20;
/** Nobody listens to more while driving. */
const LONGEST_TEXT = 240;

export interface UnreadMessage {
  _id: string;
  senderId: string;
  senderName?: string;
  text: string;
}

/** "Mute" and "quiet" are meant for everything that can wait. */
const isMuted = () => Boolean(kt2()._eyeMuted);
const isDriving = () => Number(kt2().currentSpeedMph) > DRIVING_MPH;

const isLong = ({ text }: UnreadMessage) => text.length > LONGEST_TEXT;

const latestFirst = (messages: UnreadMessage[]) => [...messages.slice(-LATEST), ...messages.slice(0, -LATEST)];

/** A long message is cut between two words. */
function lineFor(message: UnreadMessage): string {
  const { senderName, text } = message;
  const said = isLong(message) ? `${text.slice(0, LONGEST_TEXT).replace(/\s+\S*$/, '')}… The rest is in your messages.` : text;
  return `Message from ${senderName || 'someone'}. ${said}`;
}

/**
 * Messages by the lines that hold them whole, until they are heard: a voice that was asleep may say them long after their
 * turn. The page's voice rounds distances.
 */
const unheard = new Map<string, Set<string>>();

function expectToHear(line: string, message: UnreadMessage): void {
  const said = cleanSpokenDistance(line);
  if (!isLong(message)) unheard.set(said, new Set(unheard.get(said)).add(message._id));
}

function noteLineHeard(line: string): void {
  const said = cleanSpokenDistance(line);
  const messages = unheard.get(said);
  if (!messages) return;
  unheard.delete(said);
  noteHeard([...messages]);
  sendSoon('heard message');
}

/** It counts down, or says that nobody was told. */
const isAboutSos = () => document.querySelector('.kt-sos') !== null;

/** Nobody talks or listens, and the line ends before a turn is called. */
async function momentFor(line: string): Promise<void> {
  while (isSpeaking() || isAboutSos() || areLinesHeld() || isListening() || isTurnBefore(line)) await pause(LOOK_AGAIN_MS);
}

/** Reads new messages to a driver who drives, each once, and never over a turn. */
export function installReadAloud(): void {
  const queue: UnreadMessage[] = [];
  /** Handed over on this page, or heard on an earlier one. */
  const known = new Set(deviceStore.readJson<string[]>(ANNOUNCED_KEY) ?? []);
  const askedFor = new Set<string>();
  let isReading = false;
  let skipped = '';
  /** The driver wants no more of it, not even the offer to reply. */
  let isEnough = false;

  function remember(id: string): void {
    const heard = deviceStore.readJson<string[]>(ANNOUNCED_KEY) ?? [];
    deviceStore.writeJson(ANNOUNCED_KEY, [...heard.filter((one) => one !== id), id].slice(-MOST_REMEMBERED));
  }

  /** Answers whether all of it was said that the driver wants to hear. */
  async function readOut(message: UnreadMessage): Promise<boolean> {
    const line = lineFor(message);
    expectToHear(line, message);
    let isOver = false;
    // Something more urgent may cut it off.
    for (let tries = 0; !isOver && tries < MOST_TRIES; tries++) {
      await momentFor(line);
      // By the time that they want to hear it, another of their phones may have read it.
      if (isMuted() && !askedFor.has(message._id)) stopReading(true);
      if (queue[0] !== message) return false;
      if (skipped === message._id) return true;
      ({ isOver } = await speak(line));
    }
    return queue[0] === message;
  }

  async function readNext(): Promise<void> {
    const message = queue[0];
    if (isReading || !message) return;
    isReading = true;
    isEnough = false;
    skipped = '';
    if (await readOut(message)) {
      queue.shift();
      remember(message._id);
      // What the Eye has to answer goes before the next one.
      await pause(LOOK_AGAIN_MS);
      if (!queue.length && !isEnough && isDriving()) await offerReply(message, () => isEnough);
    }
    isReading = false;
    void readNext();
  }

  /** Who taps the microphone is listened to at once, and hears the message anew if they still want it. */
  function giveWay(): void {
    if (isBeingHeard()) cancelSpeech();
  }

  /** The phone goes on to the next, and what was not heard stays new. */
  function skipMessage(): void {
    isEnough = true;
    skipped = queue[0]?._id ?? '';
    endLine();
  }

  /** Leaves the rest new, for whoever asks for it; `isForNow` also for the next look at what is new. */
  function stopReading(isForNow = false): void {
    for (const { _id } of queue.splice(0)) {
      askedFor.delete(_id);
      if (isForNow) known.delete(_id);
      else remember(_id);
    }
    skipMessage();
  }

  function readMessage(message: UnreadMessage): void {
    if (!isDriving()) return;
    queue.push(message);
    void readNext();
  }

  async function unread(): Promise<UnreadMessage[]> {
    const askedAt = Date.now();
    const { ok, messages } = await askAsDriver<{ ok?: boolean; messages?: UnreadMessage[] }>('messages/unread', {
      timeoutMs: ASK_EVERY_MS,
      mustSucceed: true,
    });
    const heard = heardSince(askedAt);
    return ((ok && messages) || []).filter(({ _id }) => !heard.includes(_id));
  }

  /** Who asks for their messages hears them also at a stand, and again; gives how many there are. */
  async function readMessages(): Promise<number> {
    const messages = await unread();
    const waiting = queue.map(({ _id }) => _id);
    for (const { _id } of messages) {
      known.add(_id);
      askedFor.add(_id);
    }
    queue.push(...latestFirst(messages.filter(({ _id }) => !waiting.includes(_id))));
    // Silence would sound like a no.
    if (queue[0] && isTurnBefore(lineFor(queue[0]))) {
      tell(queue.length === 1 ? "You have a message. I'll read it after the turn." : `You have ${queue.length} messages. I'll read them after the turn.`);
    }
    void readNext();
    return messages.length;
  }

  async function checkNewMessages(): Promise<void> {
    if (!isDriving() || isMuted()) return;
    const added = (await unread()).filter(({ _id }) => !known.has(_id));
    // Who has stopped since hears them on the way on.
    if (!isDriving()) return;
    for (const message of latestFirst(added)) {
      known.add(message._id);
      window.KTEye?.readMessage(message);
    }
  }

  onLineEnd((line, _wasCut, wasHeard) => wasHeard && noteLineHeard(line));
  watchLines();
  watchTurns();
  // While a message waits for its moment, "next" and "cancel" are about something else.
  const isHeardNow = () => isReading && wasHeardWithin(JUST_HEARD_MS);
  window.KTEye = { ...window.KTEye, readMessage, readMessages, giveWay, skipMessage, stopReading, isReading: isHeardNow, hasJustSent };
  // The next time is early enough after a failure.
  setInterval(() => void checkNewMessages().catch(() => {}), ASK_EVERY_MS);
  installReadAloudButtons(tell);
  console.log('[KT Eye] message read-aloud ready');
}
