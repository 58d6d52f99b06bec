import { kt2 } from '../browser/kt2.ts';
import { heardAs, isCalled } from '../browser/voice/hearing.ts';
import { isListening } from '../browser/voice/recognition.ts';
import { isQuiet, isSpeaking } from '../browser/voice/speech.ts';
import { endAnswer, listenForAnswer } from './microphone.ts';
import { isSosStarting, show } from './shown.ts';
import { speak } from './voice.ts';
import { isCry, readAnswer, readReply } from '../lib/speech/answers.ts';
import { answersTo } from '../lib/speech/overheard.ts';
import { isQuestion, placeNamed, readSentence } from '../lib/speech/sentence.ts';
import { asksAgain, asksHowFarThat } from '../lib/speech/way-questions.ts';

const OPEN_MS = 20_000;
/** Whoever holds somebody's hand answers late. */
export const VITAL_MS = 60_000;
/** A microphone closes after some seconds of silence. */
const LISTEN_AGAIN_MS = 2000;

export interface Answers {
  yes: () => void;
  no?: (said: string) => void;
  /** They name another place: "no, to work". */
  elsewhere?: (place: string) => void;
  /** They want to know first how far it is. */
  howFar?: (isOpen: () => boolean) => void;
  /** What a yes does can't be taken back. */
  isFinal?: boolean;
  /** Somebody may be in danger: a muted Eye asks aloud. */
  isVital?: boolean;
  /** The Eye's own idea, which nobody who may need help wants to hear of. */
  isUnasked?: boolean;
  /** What else answers this question. */
  read?: (said: string) => ReturnType<typeof readReply> | 'unclear';
  /** They were talking to the Eye when it asked: what they order instead is for it, too. */
  isForEye?: boolean;
  /** It stays the same question when it is asked again. */
  token?: object;
  /** Whoever doesn't answer it plainly isn't asked a third time, but listened to. */
  isRepeated?: boolean;
}

let open: (Answers & { until: number; question: string }) | null = null;
/** Until they have heard it, it has no end. */
const isHelpOffered = () => Boolean(open?.isVital) && (!open!.until || Date.now() < open!.until);

/**
 * Asks something that one word answers. The Eye listens by itself then; a later yes or no counts too, for some seconds.
 * Gives what takes the question back, for when it was answered in another way.
 */
export function askDriver(question: string, answers: Answers, say = speak): () => void {
  if (!answers.isVital && (isSosStarting() || (answers.isUnasked && isHelpOffered()))) return () => {};
  // A question that another line pushed aside was never heard, and nobody's yes means it.
  const asked = { token: {}, ...answers, question, until: kt2()._eyeMuted && !answers.isVital ? Date.now() + OPEN_MS : 0 };
  const isOpen = () => open === asked;
  const keepOpen = () => void (asked.until = Date.now() + (answers.isVital ? VITAL_MS : OPEN_MS));
  const isAnswer = answersTo({ ...answers, read: (said) => replyTo(answers, said) });
  const listenOn = () => {
    if (!isOpen() || Date.now() > asked.until) return;
    if (!isSpeaking() && !isListening() && !isQuiet()) listenForAnswer(isOpen, isAnswer);
    setTimeout(listenOn, LISTEN_AGAIN_MS);
  };
  open = asked;
  show(question, OPEN_MS);
  // Where nobody must hear the phone they read it, and a "yes" is said to the others.
  if (answers.isVital && isQuiet()) keepOpen();
  else
    say(question, {
      isVital: answers.isVital,
      isWanted: isOpen,
      onBegin() {
        // Also where the phone has no voice, and they read it.
        if (answers.isVital && !asked.until) setTimeout(listenOn, LISTEN_AGAIN_MS);
        keepOpen();
      },
      onSaid() {
        if (!isOpen()) return;
        keepOpen();
        listenForAnswer(isOpen, isAnswer);
      },
    });
  return () => {
    if (open?.token !== asked.token) return;
    open = null;
    endAnswer();
  };
}

/** Something more important has begun, and the next yes or no is about that. */
export function dropQuestion(): void {
  open = null;
  endAnswer();
}

/** What somebody says to a question, which may be a question, too. */
function replyTo({ read = readReply, elsewhere, howFar }: Answers, said: string): 'yes' | 'no' | 'unclear' | 'elsewhere' | 'how far' | 'again' | null {
  const sentence = readSentence(said);
  if (howFar && asksHowFarThat(sentence)) return 'how far';
  if (elsewhere && !readAnswer(said) && placeNamed(said) !== null) return 'elsewhere';
  const answer = read(said);
  return (!answer || answer === 'unclear') && asksAgain(sentence) ? 'again' : answer;
}

/** "No, take me to work" wants something else instead; "no, just take me there" what was asked for. */
function wantsMore(said: string): boolean {
  if (readAnswer(said) || /\bthere$/i.test(said)) return false;
  const sentence = readSentence(said);
  return sentence.route?.isPlain || sentence.route?.isSearch || isQuestion(sentence) || Boolean(kt2().isEyeCommand?.(said));
}

/** Orders that people also give each other: "wake up", "back off" */
const TO_ANYBODY = /^\W*(?:no\W+)*(?:hello|hi|hey|wake up|back off|are you there|(?:can|do|did) you hear me|stop (?:talking|speaking|playing)|turn (?:it|that) off)\b/i;

/** They want nothing but what the Eye can do: "stop it, get off me" is no order to the music. */
function isOrder(said: string): boolean {
  const { help, route, clauses } = readSentence(said);
  if (help || [said, ...clauses.map(({ words }) => words)].some((part) => isCry(part) || TO_ANYBODY.test(part))) return false;
  return Boolean(route?.isPlain || route?.isSearch) || (clauses.length > 0 && clauses.every(({ act, isWish, words }) => act === 'wants' && !isWish && kt2().isEyeCommand?.(words)));
}

/** What they want instead of an answer. Once nobody has asked for a while, it may be said to others. */
function doInstead({ isForEye, isRepeated }: Answers, said: string): boolean {
  if (!isForEye || isRepeated) return false;
  open = null;
  return Boolean(heardAs('called', () => kt2().eyeCommand?.(said)));
}

/** Takes what is said to the last question; false for anything else. */
export function answerQuestion(said: string): boolean {
  if (!open || Date.now() > open.until) return false;
  const asked = open;
  const reply = replyTo(asked, said);
  if (!reply) return false;
  if (reply === 'again') askDriver(asked.question, asked);
  else if (reply === 'unclear') {
    if (isOrder(said)) return doInstead(asked, said);
    // Who has tapped to ask something else gets their answer, too.
    if (asked.isRepeated) return !(isCalled() && isQuestion(readSentence(said)));
    askDriver(asked.question, { ...asked, isRepeated: true });
  }
  else if (reply === 'how far') asked.howFar!(() => open === asked);
  else {
    open = null;
    if (reply === 'elsewhere') asked.elsewhere!(placeNamed(said)!);
    else if (reply === 'yes') asked.yes();
    else if (wantsMore(said)) return doInstead(asked, said);
    else asked.no?.(said);
  }
  return true;
}
