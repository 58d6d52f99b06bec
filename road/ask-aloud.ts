/*
 * Turns a question to the driver into one text answer. The question goes out by voice and as a
 * bubble; after a pause the recogniser collects words until an end phrase, silence, the time limit
 * or its own end. Without recognition, or when it fails to start, a prompt takes its place.
 */
import { canListen, listen } from '../browser/recognition.ts';
import { isSpeaking } from '../browser/speech.ts';
import { showBubble, tell } from './page-voice.ts';

const START_AFTER_MS = 850;
const ANSWER_LIMIT_MS = 14_000;
const SILENCE_MS = 2400;
const BUBBLE_MS = 5500;
const END_PHRASES = /\b(?:that'?s it|send it|confirm it|done|submit it)\b/gi;

/** Asks the driver and hands on what they say; without speech recognition they type it. */
export function listenOpen(question: string, answer: (words: string) => void): void {
  // Cancelling the prompt gives null, which becomes an empty answer.
  const askInWriting = () => answer(prompt(question) ?? '');
  tell(question);
  showBubble(question, BUBBLE_MS);
  if (!canListen()) {
    askInWriting();
    return;
  }
  setTimeout(() => {
    let words = '';
    let isDone = false;
    let silence: ReturnType<typeof setTimeout>;
    let stop = () => {};
    const end = () => {
      isDone = true;
      clearInterval(asking);
      clearTimeout(limit);
      clearTimeout(silence);
      stop();
    };
    const finish = () => {
      // Several timers and the recogniser's end all lead here; isDone keeps it to one answer.
      if (isDone) return;
      end();
      answer(words.trim());
    };
    const waitForMore = () => {
      clearTimeout(silence);
      silence = setTimeout(finish, SILENCE_MS);
    };
    // The driver's silence counts from the end of the question.
    const asking = setInterval(() => isSpeaking() && waitForMore(), 200);
    const limit = setTimeout(finish, ANSWER_LIMIT_MS);
    waitForMore();
    try {
      stop = listen({
        interim: true,
        onWords: (heard, isFinal) => {
          waitForMore();
          // Interim words are checked for an end phrase but not kept. "left lane" followed by
          // "send it" ends at once and answers "left lane".
          const all = `${words}${heard} `;
          if (isFinal) words = all;
          if (all.search(END_PHRASES) < 0) return;
          words = all.replace(END_PHRASES, '');
          finish();
        },
        onEnd: finish,
      });
    } catch {
      // Clears the timers first, or they would send a second, empty answer later.
      end();
      askInWriting();
    }
  }, START_AFTER_MS);
}
