/** The phone's speech engine. A web view may have none, and then every line is silently lost. */
const engine = () => window.speechSynthesis as SpeechSynthesis | undefined;

interface Voicing {
  rate?: number;
  volume?: number;
  onStart?: () => void;
  /** Once, when the line has been said, was cut off or failed. */
  onEnd?: () => void;
}

/** Some web views forget to report the end of a line that nobody holds on to. */
const held = new Set<SpeechSynthesisUtterance>();

/** Hands a line to the engine, behind those it already has. False when nothing will be heard. */
export function sayLine(line: string, { rate = 1, volume = 1, onStart, onEnd }: Voicing = {}): boolean {
  try {
    const utterance = new SpeechSynthesisUtterance(line);
    Object.assign(utterance, { rate, volume });
    const end = () => {
      if (held.delete(utterance)) onEnd?.();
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
export const resumeSpeech = () => engine()?.resume();
export const isSpeaking = () => engine()?.speaking ?? false;

/** The first lines of a page come late or not at all unless the engine has been woken before. */
export function warmSpeech(): void {
  const wake = () => sayLine('', { volume: 0 });
  wake();
  const voices = engine();
  if (voices?.getVoices().length === 0) voices.addEventListener('voiceschanged', wake, { once: true });
}
