/** An urgent line goes before those that wait, and is never dropped. */
export type Speak = (line?: string, manner?: { isUrgent?: boolean }) => void;

/** The phone's speech engine. A web view may have none, and then every line is silently lost. */
const engine = () => window.speechSynthesis as SpeechSynthesis | undefined;

interface Voicing {
  rate?: number;
  volume?: number;
  onStart?: () => void;
  /** Once, when the line has been said, was cut off by another one, or failed. */
  onEnd?: (wasCut: boolean) => void;
}

/** Some web views forget to report the end of a line that nobody holds on to. */
const held = new Set<SpeechSynthesisUtterance>();
/** Nobody wants to hear these any more. */
const silenced = new WeakSet<SpeechSynthesisUtterance>();

/** Hands a line to the engine, behind those it already has. False when nothing will be heard. */
export function sayLine(line: string, { rate = 1, volume = 1, onStart, onEnd }: Voicing = {}): boolean {
  try {
    const utterance = new SpeechSynthesisUtterance(line);
    Object.assign(utterance, { rate, volume });
    const end = (event: Event) => {
      const wasCut = 'error' in event && (event.error === 'interrupted' || event.error === 'canceled');
      if (held.delete(utterance)) onEnd?.(wasCut && !silenced.has(utterance));
    };
    utterance.addEventListener('start', () => onStart?.());
    utterance.addEventListener('end', end);
    utterance.addEventListener('error', end);
    engine()!.speak(utterance);
    held.add(utterance);
    return true;
  } catch {
    return false;
  }
}

/** Silences the line being said and all that wait, whoever they came from. */
export const cancelSpeech = () => engine()?.cancel();
/** The same for good: nobody repeats what was cut off. */
export function silenceSpeech(): void {
  for (const utterance of held) silenced.add(utterance);
  cancelSpeech();
}
export const resumeSpeech = () => engine()?.resume();
export const isSpeaking = () => engine()?.speaking ?? false;

/** The first lines of a page come late or not at all unless the engine has been woken before. */
export function warmSpeech(): void {
  const wake = () => sayLine('', { volume: 0 });
  wake();
  const voices = engine();
  if (voices?.getVoices().length === 0) voices.addEventListener('voiceschanged', wake, { once: true });
}
