import { showBubble, tell } from '../../browser/voice/page-voice.ts';
import { canListen, isListening, listen, type Listener } from '../../browser/voice/recognition.ts';
import { isSpeaking } from '../../browser/voice/speech.ts';

const START_AFTER_MS = 850;
const ANSWER_LIMIT_MS = 14_000;
const SILENCE_MS = 2400;
const BUBBLE_MS = 5500;
const LAST_WORDS_MS = 1000;
const LISTEN_AGAIN_MS = 250;
const END_PHRASES = /\b(?:that'?s it|send it|confirm it|done|submit it)\b/gi;

/** Some phones repeat all they have heard with every new word. */
const add = (words: string, more: string) => (more.startsWith(words) ? more : `${words} ${more}`.trim());

/** For what the driver says after their answer has been taken. */
interface Afterwards {
  /** What they have said since the last silence. */
  take: (words: string) => void;
  /** The next silence ends it. */
  isEnough: () => boolean;
  isOpen: () => boolean;
}

/** Asks the driver and hands on what they say; without speech recognition they type it. */
export function listenOpen(question: string, answer: (words: string) => Afterwards | undefined): void {
  const askInWriting = () => void answer(prompt(question) ?? '');
  tell(question);
  showBubble(question, BUBBLE_MS);
  if (!canListen()) {
    askInWriting();
    return;
  }
  setTimeout(() => {
    let words = '';
    let unsure = '';
    let isAnswered = false;
    let afterwards: Afterwards | undefined;
    let isDone = false;
    let silence: ReturnType<typeof setTimeout>;
    let limit: ReturnType<typeof setTimeout>;
    let listener: Listener | undefined;
    const end = () => {
      isDone = true;
      clearInterval(watching);
      clearTimeout(limit);
      clearTimeout(silence);
      listener?.stop();
    };
    const finish = () => {
      if (isDone) return;
      if (!isAnswered) {
        isAnswered = true;
        afterwards = answer(words);
      }
      if (!afterwards || afterwards.isEnough()) end();
    };
    /** Many engines settle on what they heard only when they are stopped. */
    const conclude = () => {
      if (!unsure) return finish();
      listener?.conclude();
      setTimeout(finish, LAST_WORDS_MS);
    };
    const waitForMore = () => {
      clearTimeout(silence);
      silence = setTimeout(conclude, SILENCE_MS);
    };
    const startLimit = () => {
      clearTimeout(limit);
      limit = setTimeout(() => (isAnswered ? end() : conclude()), ANSWER_LIMIT_MS);
    };
    const hear = () => {
      listener = listen({
        interim: true,
        onWords: (heard, stillUnsure) => {
          waitForMore();
          const before = words;
          words = add(words, heard);
          unsure = stillUnsure;
          const all = add(words, unsure);
          afterwards?.take(all.slice(before.length).replace(END_PHRASES, '').trim());
          const isEnded = all.search(END_PHRASES) >= 0;
          if (isEnded) words = all.replace(END_PHRASES, '').trim();
          if (!isEnded) return;
          finish();
          end();
        },
        onEnd: (error) => {
          unsure = '';
          finish();
          // Whoever else listens now has taken the recogniser.
          if (error && error !== 'no-speech') end();
          else if (!isDone) setTimeout(hearAgain, LISTEN_AGAIN_MS);
        },
      });
    };
    const hearAgain = () => {
      if (isDone) return;
      if (isListening()) return end();
      try {
        hear();
      } catch {
        end();
      }
    };
    const watching = setInterval(() => {
      if (afterwards?.isOpen() === false) return end();
      if (isAnswered || !isSpeaking()) return;
      // The driver's time counts from the end of the question.
      waitForMore();
      startLimit();
    }, 200);
    startLimit();
    waitForMore();
    try {
      hear();
    } catch {
      end();
      askInWriting();
    }
  }, START_AFTER_MS);
}
