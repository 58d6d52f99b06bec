import { askAsDriver } from '../../browser/driver-requests.ts';
import { kt2 } from '../../browser/kt2.ts';
import { heardSince, noteHeard } from '../../browser/records/heard-messages.ts';
import { sendSoon } from '../../browser/records/send-outbox.ts';
import { tell } from '../../browser/voice/page-voice.ts';
import { canListen, isListening, listen, listenings, type Listener } from '../../browser/voice/recognition.ts';
import { areLinesHeld, cancelSpeech, holdLines, isSpeaking, onLineEnd, onLineStart, saidLately, silenceSpeech } from '../../browser/voice/speech.ts';
import { deviceStore } from '../../browser/storage.ts';
import { randomDigits } from '../../lib/random-digits.ts';
import type { GuidanceTick } from '../../lib/guidance/guidance-packet.ts';
import { isPlainYes, readAnswer } from '../../lib/speech/answers.ts';
import { dictated, isDoubtful } from '../../lib/speech/dictation.ts';
import { whoSpoke } from '../../lib/speech/echo.ts';
import { answersTo, mayNeedHelp } from '../../lib/speech/overheard.ts';
import { readSentence } from '../../lib/speech/sentence.ts';
import { cleanSpokenDistance } from '../../lib/speech/spoken-distance.ts';
import { callsEye } from '../../lib/speech/wake-words.ts';
import { MPH_PER_MPS } from '../../lib/units.ts';
import { installReadAloudButtons } from './read-aloud-buttons.ts';

const ANNOUNCED_KEY = 'kt_announced_messages_v1';
const MOST_REMEMBERED = 200;
const ASK_EVERY_MS = 30_000;
const MOST_TRIES = 3;
const DRIVING_MPH = 5;
const LOOK_AGAIN_MS = 500;
const ANSWER_MS = 6000;
const DICTATION_MS = 10_000;
/** So long after a message, "skip it" is about that. */
const JUST_HEARD_MS = 10_000;
/** Who looks at the road in the middle of a sentence goes on after it. */
const BREATH_MS = 2500;
const SENT_WITHIN_MS = 30_000;
/** A message may have arrived though its answer is lost: it goes out once more as the same one. */
const SEND_AGAIN_MS = 3000;
/** So long after it was sent, "don't send that" is about the message. */
const REGRETS_WITHIN_MS = 15_000;
/** After being told to, an engine needs a moment to make up its mind. */
const LAST_WORDS_MS = 1500;

/** What is said about a turn begins so long before it. */
const TURN_CALL_S = 14;
/** Who waits at a red light may go on at any moment. */
const SLOWEST_MPS = 10;
const LETTERS_A_SECOND = 13;
const secondsFor = (line: string) => 2 + line.length / LETTERS_A_SECOND;
/** Nobody listens to more while driving. */
const LONGEST_TEXT = 240;

export interface UnreadMessage {
  _id: string;
  senderId: string;
  senderName?: string;
  text: string;
}

const pause = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));
/** "Mute" and "quiet" are meant for everything that can wait. */
const isMuted = () => Boolean(kt2()._eyeMuted);
const isDriving = () => Number(kt2().currentSpeedMph) > DRIVING_MPH;

/** The next turn as guidance saw it last. */
let nextTurn = { at: 0, seconds: Infinity };
let movedAt = -Infinity;
/** Who has stood for so long may be parked, and a turn cuts in if they aren't. */
const PARKED_MS = 20_000;
const isParked = () => Date.now() - movedAt > PARKED_MS;
const secondsToTurn = () => (kt2().routeGet?.()?.active && !isParked() ? nextTurn.seconds - (Date.now() - nextTurn.at) / 1000 : Infinity);

function onGuidance({ distanceToManeuverM, speedMph }: GuidanceTick): void {
  if (speedMph >= 1) movedAt = Date.now();
  nextTurn = { at: Date.now(), seconds: distanceToManeuverM / Math.max(speedMph / MPH_PER_MPS, SLOWEST_MPS) };
}

const isLong = ({ text }: UnreadMessage) => text.length > LONGEST_TEXT;

/** A long message is cut between two words. */
function lineFor(message: UnreadMessage): string {
  const { senderName, text } = message;
  const said = isLong(message) ? `${text.slice(0, LONGEST_TEXT).replace(/\s+\S*$/, '')}… The rest is in your messages.` : text;
  return `Message from ${senderName || 'someone'}. ${said}`;
}

/** A voice that fails or sleeps ends its lines, too. */
interface Said {
  isOver: boolean;
  isHeard: boolean;
}

/** The driver wants no more of it, not even the offer to reply. */
let isEnough = false;
let toldAt = -Infinity;

let saying: { start: string; hasBegun: boolean; end: (said: Said) => void } | null = null;

/** Says a line in its turn. Where there is no voice at all, whoever is in the car reads what is asked. */
function speak(line: string): Promise<Said> {
  if (!('speechSynthesis' in window)) return Promise.resolve({ isOver: true, isHeard: true });
  return new Promise((resolve) => {
    const end = (said: Said) => {
      clearTimeout(limit);
      saying = null;
      toldAt = Date.now();
      resolve(said);
    };
    // The page's voice may drop a line, and some engines forget to report its end.
    const limit = setTimeout(() => end({ isOver: false, isHeard: false }), 2 * secondsFor(line) * 1000);
    // The page's voice may round distances in a line, so the first sentence has to tell which it is.
    saying = { start: line.split(/[.?]/)[0]!, hasBegun: false, end };
    tell(line);
  });
}
const isBeingSaid = (line: string) => saying !== null && line.startsWith(saying.start);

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

/** A turn is called before the line would end. */
const isTurnBefore = (line: string) => secondsToTurn() < secondsFor(line) + TURN_CALL_S;

/** It counts down, or says that nobody was told. */
const isAboutSos = () => document.querySelector('.kt-sos') !== null;

/** Nobody talks or listens, and the line ends before a turn is called. */
async function momentFor(line: string): Promise<void> {
  while (isSpeaking() || isAboutSos() || areLinesHeld() || isListening() || isTurnBefore(line)) await pause(LOOK_AGAIN_MS);
}

type Take<T> = (words: string, giveMore: (ms: number) => void) => T | undefined;

/**
 * Listens for some ms, or until the words are enough: then it gives what is made of them. Whoever takes them may give the
 * driver so many ms more. The microphone button takes the recogniser away at any time.
 */
async function hear<T>(ms: number, take: Take<T>, takeDrowned: Take<T>): Promise<T | undefined> {
  if (isListening()) return undefined;
  const letOthersSpeak = holdLines();
  let listener: Listener | undefined;
  let ending: ReturnType<typeof setTimeout> | undefined;
  try {
    return await new Promise((resolve) => {
      const endIn = (left: number) => {
        clearTimeout(ending);
        ending = setTimeout(() => {
          listener?.conclude();
          ending = setTimeout(() => resolve(undefined), LAST_WORDS_MS);
        }, left);
      };
      const taking = (by: Take<T>) => (words: string) => {
        const taken = words ? by(words, endIn) : undefined;
        if (taken !== undefined) resolve(taken);
      };
      listener = listen({ onWords: taking(take), onDrowned: taking(takeDrowned), onEnd: () => resolve(undefined) });
      endIn(ms);
    });
  } catch {
    return undefined;
  } finally {
    clearTimeout(ending);
    listener?.stop();
    letOthersSpeak();
  }
}

const tellEye = (words: string) => void kt2().eyeCommand?.(words);
/** Whoever calls the Eye by its name wants something else than to write. */
const isForEye = (words: string, text = '') => callsEye(words) && readAnswer(words) === null && !dictated(text, words).isOver;

/** "Yes, tell her we're almost there" */
const YES_AND_MORE = /^(?:yes|yeah|yep|sure)\W+(?:please )?(?:tell|write|text|say|answer|reply|respond)\b/i;
const wantsToReply = (words: string) => isPlainYes(words) || YES_AND_MORE.test(words);

/**
 * The others in the car may talk on meanwhile. Who hasn't heard the question doesn't answer it, and who talks to the Eye
 * while it is asked waits for that answer.
 */
async function agreesTo(question: string, isAgreed = isPlainYes): Promise<boolean> {
  const before = listenings();
  if (!(await speak(question)).isHeard || listenings() !== before) return false;
  const isAnswer = answersTo({ isFinal: true });
  const concernsEye = (words: string) => isForEye(words) || mayNeedHelp(words);
  const said = await hear(
    ANSWER_MS,
    (words) => (concernsEye(words) || isAnswer(words, Date.now()) || isAgreed(words) ? words : undefined),
    // Who answers at once may do so into the echo of the question.
    (words) => (concernsEye(words) || isAgreed(words) ? words : undefined),
  );
  if (said && concernsEye(said)) tellEye(said);
  return said !== undefined && isAgreed(said);
}

type Dictation = { text: string } | 'nothing' | 'dropped' | 'drowned' | { forEye: string };

async function takeDictation(): Promise<Dictation> {
  let text = '';
  const take: Take<Dictation> = (words, giveMore) => {
    // Of an accident one also tells a friend.
    if (isForEye(words, text) || readSentence(words).help === 'called') return { forEye: words };
    const next = dictated(text, words);
    if (callsEye(words) && !next.isOver) return undefined;
    text = next.text;
    giveMore(text ? BREATH_MS : DICTATION_MS);
    if (!next.isOver) return undefined;
    return text ? { text } : 'dropped';
  };
  const takeDrowned: Take<Dictation> = (words, giveMore) => {
    if (whoSpoke(words, saidLately) === 'page') return undefined;
    // With a turn among its words nobody knows what the message was.
    const isMixed = words.split(/\s+/).some((word) => whoSpoke(word, saidLately.slice(-1)) === 'page');
    return take(words, giveMore) ?? (isMixed ? 'drowned' : undefined);
  };
  return (await hear(DICTATION_MS, take, takeDrowned)) ?? (text ? { text } : 'nothing');
}

/** What the driver wants to have sent, and has heard again if some of it may have been meant for the phone. */
async function messageToSend(): Promise<string | undefined> {
  let dictation: Dictation = 'drowned';
  for (let tries = 0; dictation === 'drowned' && tries < MOST_TRIES; tries++) {
    const { isHeard } = await speak(tries ? 'I missed some of that. Say your message again, please.' : 'What would you like to say?');
    if (isEnough) return undefined;
    // Until they know that the phone listens, they talk to somebody else.
    if (isHeard) dictation = await takeDictation();
  }
  if (isEnough || dictation === 'nothing') return undefined;
  if (typeof dictation === 'object' && 'forEye' in dictation) return void tellEye(dictation.forEye);
  if (typeof dictation === 'object') {
    const { text } = dictation;
    if (!isDoubtful(text)) return text;
    if (await agreesTo(`Your message: ${text}. Should I send it?`)) return text;
  }
  tell('Okay, nothing was sent.');
  return undefined;
}

let sentAt = -Infinity;

async function offerReply({ senderId }: UnreadMessage): Promise<void> {
  const offer = 'Would you like to reply? Say yes to respond.';
  if (!canListen() || isMuted() || isTurnBefore(offer)) return;
  if (!(await agreesTo(offer, wantsToReply))) return;
  const text = await messageToSend();
  if (!text) return;
  // Whoever tells a friend of it may need help themselves.
  if (mayNeedHelp(text)) kt2().offerHelp?.();
  const clientId = `voice_${Date.now()}_${randomDigits(5)}`;
  try {
    const body = { recipientId: senderId, text, voiceReply: true, clientId };
    const send = () => askAsDriver<{ ok?: boolean }>('messages/send', { body, timeoutMs: SENT_WITHIN_MS });
    const { ok } = await send().catch(() => pause(SEND_AGAIN_MS).then(send));
    if (!ok) return;
    sentAt = Date.now();
    tell('Message sent.');
  } catch {
    tell('Could not send message.');
  }
}

/** Reads new messages to a driver who drives, each once, and never over a turn. */
export function installReadAloud(): void {
  const queue: UnreadMessage[] = [];
  /** Handed over on this page, or heard on an earlier one. */
  const known = new Set(deviceStore.readJson<string[]>(ANNOUNCED_KEY) ?? []);
  const askedFor = new Set<string>();
  let isReading = false;
  let skipped = '';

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
    if (await readOut(message)) {
      queue.shift();
      remember(message._id);
      // What the Eye has to answer goes before the next one.
      await pause(LOOK_AGAIN_MS);
      if (!queue.length && !isEnough && isDriving()) await offerReply(message);
    }
    isReading = false;
    void readNext();
  }

  const isHeardOut = () => isSpeaking() && isBeingSaid(saidLately.at(-1) ?? '');

  /** Who taps the microphone is listened to at once, and hears the message anew if they still want it. */
  function giveWay(): void {
    if (isHeardOut()) cancelSpeech();
  }

  /** The phone goes on to the next, and what was not heard stays new. */
  function skipMessage(): void {
    isEnough = true;
    skipped = queue[0]?._id ?? '';
    if (!isHeardOut()) return;
    saying!.end({ isOver: true, isHeard: false });
    silenceSpeech();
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
    queue.push(...messages.filter(({ _id }) => !waiting.includes(_id)));
    // Silence would sound like a no.
    if (queue[0] && isTurnBefore(lineFor(queue[0]))) {
      tell(queue.length === 1 ? "You have a message. I'll read it after the turn." : `You have ${queue.length} messages. I'll read them after the turn.`);
    }
    void readNext();
    return messages.length;
  }

  async function checkNewMessages(): Promise<void> {
    if (!isDriving() || isMuted()) return;
    for (const message of await unread()) {
      // Who has stopped since hears it on the way on.
      if (known.has(message._id) || !isDriving()) continue;
      known.add(message._id);
      window.KTEye?.readMessage(message);
    }
  }

  onLineEnd((line, wasCut, wasHeard) => {
    if (wasHeard) noteLineHeard(line);
    // Not every engine tells of both ends of a line.
    if (isBeingSaid(line)) saying!.end({ isOver: !wasCut, isHeard: wasHeard || (saying!.hasBegun && !wasCut) });
  });
  onLineStart((line) => {
    if (isBeingSaid(line)) saying!.hasBegun = true;
  });
  window.addEventListener('kt:guidance:tick', ({ detail }) => onGuidance(detail));
  // While a message waits for its moment, "next" and "cancel" are about something else.
  const isHeardNow = () => isReading && (saying !== null || Date.now() - toldAt < JUST_HEARD_MS);
  const hasJustSent = () => Date.now() - sentAt < REGRETS_WITHIN_MS;
  window.KTEye = { ...window.KTEye, readMessage, readMessages, giveWay, skipMessage, stopReading, isReading: isHeardNow, hasJustSent };
  // The next time is early enough after a failure.
  setInterval(() => void checkNewMessages().catch(() => {}), ASK_EVERY_MS);
  installReadAloudButtons(tell);
  console.log('[KT Eye] message read-aloud ready');
}
