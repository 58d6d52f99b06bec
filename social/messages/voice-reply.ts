import { askAsDriver } from '../../browser/driver-requests.ts';
import { kt2 } from '../../browser/kt2.ts';
import { tell } from '../../browser/voice/page-voice.ts';
import { canListen, isListening, listen, listenings, type Listener } from '../../browser/voice/recognition.ts';
import { holdLines, saidLately } from '../../browser/voice/speech.ts';
import { pause } from '../../lib/pause.ts';
import { randomDigits } from '../../lib/random-digits.ts';
import { isCalledOff, isPlainYes, readAnswer } from '../../lib/speech/answers.ts';
import { dictated, isDoubtful } from '../../lib/speech/dictation.ts';
import { whoSpoke } from '../../lib/speech/echo.ts';
import { answersTo, mayNeedHelp } from '../../lib/speech/overheard.ts';
import { readSentence } from '../../lib/speech/sentence.ts';
import { callsEye } from '../../lib/speech/wake-words.ts';
import { speak } from './spoken-lines.ts';
import { isTurnBefore } from './turn-ahead.ts';

const MOST_TRIES = 3;
const ANSWER_MS = 6000;
const DICTATION_MS = 10_000;
/** Who looks at the road in the middle of a sentence goes on after it. */
const BREATH_MS = 2500;
const SENT_WITHIN_MS = 30_000;
/** A message may have arrived though its answer is lost: it goes out once more as the same one. */
const SEND_AGAIN_MS = 3000;
/** So long after it was sent, "don't send that" is about the message. */
const REGRETS_WITHIN_MS = 15_000;
/** After being told to, an engine needs a moment to make up its mind. */
const LAST_WORDS_MS = 1500;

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
 * The others in the car may talk on meanwhile, and ask each other what a yes answers. Who hasn't heard the question doesn't
 * answer it, and who talks to the Eye while it is asked waits for that answer.
 */
async function agreesTo(question: string, isAgreed = isPlainYes): Promise<boolean> {
  const before = listenings();
  if (!(await speak(question)).isHeard || listenings() !== before) return false;
  const isAnswer = answersTo({ isSent: true, read: (words) => (isAgreed(words) ? 'yes' : isCalledOff(words) ? 'no' : null) });
  const concernsEye = (words: string) => isForEye(words) || mayNeedHelp(words);
  const take = (words: string) => (concernsEye(words) || isAnswer(words, Date.now()) ? words : undefined);
  // Who answers at once may do so into the echo of the question, which asks nobody else.
  const said = await hear(ANSWER_MS, take, (words) => (whoSpoke(words, [question]) === 'driver' || isAgreed(words) ? take(words) : undefined));
  if (said && concernsEye(said)) tellEye(said);
  return said !== undefined && isAgreed(said);
}

/** What was said after a pause may be part of the message, or meant for somebody in the car. */
type Dictation = { text: string; hasPause: boolean } | 'nothing' | 'dropped' | 'drowned' | { forEye: string };

async function takeDictation(): Promise<Dictation> {
  let text = '';
  let hasPause = false;
  const take: Take<Dictation> = (words, giveMore) => {
    // Of an accident one also tells a friend.
    if (isForEye(words, text) || readSentence(words).help === 'called') return { forEye: words };
    const next = dictated(text, words);
    if (callsEye(words) && !next.isOver) return undefined;
    hasPause ||= text !== '' && next.text !== text;
    text = next.text;
    giveMore(text ? BREATH_MS : DICTATION_MS);
    if (!next.isOver) return undefined;
    return text ? { text, hasPause } : 'dropped';
  };
  const takeDrowned: Take<Dictation> = (words, giveMore) => {
    if (whoSpoke(words, saidLately) === 'page') return undefined;
    // With a turn among its words nobody knows what the message was.
    const isMixed = words.split(/\s+/).some((word) => whoSpoke(word, saidLately.slice(-1)) === 'page');
    return take(words, giveMore) ?? (isMixed ? 'drowned' : undefined);
  };
  return (await hear(DICTATION_MS, take, takeDrowned)) ?? (text ? { text, hasPause } : 'nothing');
}

/** What the driver wants to have sent, and has heard again if some of it may have been meant for the phone. */
async function messageToSend(isEnough: () => boolean): Promise<string | undefined> {
  let dictation: Dictation = 'drowned';
  for (let tries = 0; dictation === 'drowned' && tries < MOST_TRIES; tries++) {
    const { isHeard } = await speak(tries ? 'I missed some of that. Say your message again, please.' : 'What would you like to say?');
    if (isEnough()) return undefined;
    // Until they know that the phone listens, they talk to somebody else.
    if (isHeard) dictation = await takeDictation();
  }
  if (isEnough() || dictation === 'nothing') return undefined;
  if (typeof dictation === 'object' && 'forEye' in dictation) return void tellEye(dictation.forEye);
  if (typeof dictation === 'object') {
    const { text, hasPause } = dictation;
    if (!hasPause && !isDoubtful(text)) return text;
    if (await agreesTo(`Your message: ${text}. Should I send it?`)) return text;
  }
  tell('Okay, nothing was sent.');
  return undefined;
}

let sentAt = -Infinity;
export const hasJustSent = () => Date.now() - sentAt < REGRETS_WITHIN_MS;

interface Sender {
  senderId: string;
  senderName?: string;
}

/** `isEnough` tells that the driver wants no more of it. */
export async function offerReply({ senderId, senderName }: Sender, isEnough: () => boolean): Promise<void> {
  // Messages of several friends may have been read.
  const toFriend = senderName ? ` to ${senderName}` : '';
  const offer = `Would you like to reply${toFriend}? Say yes to respond.`;
  if (!canListen() || kt2()._eyeMuted || isTurnBefore(offer)) return;
  if (!(await agreesTo(offer, wantsToReply))) return;
  const text = await messageToSend(isEnough);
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
    tell(`Message sent${toFriend}.`);
  } catch {
    tell('Could not send message.');
  }
}
