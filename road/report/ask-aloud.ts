import { showBubble, tell } from '../../browser/voice/page-voice.ts';
import { canListen, listen, type Listener } from '../../browser/voice/recognition.ts';
import { isSpeaking } from '../../browser/voice/speech.ts';

const START_AFTER_MS = 850;
const ANSWER_LIMIT_MS = 14_000;
const SILENCE_MS = 2400;
const BUBBLE_MS = 5500;
const LAST_WORDS_MS = 1000;
const END_PHRASES = /\b(?:that'?s it|send it|confirm it|done|submit it)\b/gi;

/** Some phones repeat all they have heard with every new word. */
const add = (words: string, more: string) => (more.startsWith(words) ? more : `${words} ${more}`.trim());

/** Asks the driver and hands on what they say; without speech recognition they type it. */
export function listenOpen(question: string, answer: (words: string) => void): void {
  const askInWriting = () => answer(prompt(question) ?? '');
  tell(question);
  showBubble(question, BUBBLE_MS);
  if (!canListen()) {
    askInWriting();
    return;
  }
  setTimeout(() => {
    let words = '';
    let unsure = '';
    let isDone = false;
    let silence: ReturnType<typeof setTimeout>;
    let listener: Listener | undefined;
    const end = () => {
      isDone = true;
      clearInterval(asking);
      clearTimeout(limit);
      clearTimeout(silence);
      listener?.stop();
    };
    const finish = () => {
      if (isDone) return;
      end();
      answer(words);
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
    // The driver's silence counts from the end of the question.
    const asking = setInterval(() => isSpeaking() && waitForMore(), 200);
    const limit = setTimeout(conclude, ANSWER_LIMIT_MS);
    waitForMore();
    try {
      listener = listen({
        interim: true,
        onWords: (heard, stillUnsure) => {
          waitForMore();
          words = add(words, heard);
          unsure = stillUnsure;
          const all = add(words, unsure);
          if (all.search(END_PHRASES) < 0) return;
          words = all.replace(END_PHRASES, '').trim();
          finish();
        },
        onEnd: finish,
      });
    } catch {
      end();
      askInWriting();
    }
  }, START_AFTER_MS);
}
