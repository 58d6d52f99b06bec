const WAKE = /\bkorvel\b/i;
const WAKE_STRIP = /^(?:korvel\s+eye|hey\s+korvel\s+eye|hey\s+korvel|korvel)\b[\s,.!?]*/i;

/** What a driver asks of the Eye: an empty text when they only call it, null when they talk to somebody else. */
export function wokenCommand(utterance: string): string | null {
  const said = utterance.trim();
  return WAKE.test(said) ? said.replace(WAKE_STRIP, '').trim() : null;
}

export function greeting(name: string, hour: number, chance: number): string {
  const period = hour < 12 ? 'morning' : hour < 17 ? 'afternoon' : 'evening';
  const lines = name
    ? [`Good ${period}, ${name}.`, `Hey ${name}, I'm ready.`, `Welcome back, ${name}.`, `Good ${period}, ${name}. I'm listening.`]
    : [`Good ${period}. I'm ready.`, "Welcome back. I'm listening."];
  return lines[Math.floor(chance * lines.length)]!;
}
