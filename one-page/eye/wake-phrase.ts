import { namesEye, withoutCall } from '../../lib/speech/wake-words.ts';

/** What a driver asks of the Eye: an empty text when they only call it, null when they talk to somebody else. */
export const wokenCommand = (said: string): string | null => (namesEye(said) ? withoutCall(said) : null);

export function greeting(name: string, hour: number, chance: number): string {
  const period = hour < 12 ? 'morning' : hour < 17 ? 'afternoon' : 'evening';
  const lines = name
    ? [`Good ${period}, ${name}.`, `Hey ${name}, I'm ready.`, `Welcome back, ${name}.`, `Good ${period}, ${name}. I'm listening.`]
    : [`Good ${period}. I'm ready.`, "Welcome back. I'm listening."];
  return lines[Math.floor(chance * lines.length)]!;
}
