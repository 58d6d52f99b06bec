import { deviceStore } from '../storage.ts';

/** There until the backend has the name that the driver gave on the one-page app: its time and the name. */
const KEY = 'kt_profile_name_unsent';
const TIMED = /^(\d{13}) (.+)$/s;

export const markNameUnsent = (name: string) => deviceStore.writeText(KEY, `${Date.now()} ${name}`);

export function unsentName(): { name: string; time: number } | null {
  const text = deviceStore.readText(KEY);
  if (!text) return null;
  // Earlier versions kept the name alone.
  const [, time, name] = TIMED.exec(text) ?? [];
  return name ? { name, time: Number(time) } : { name: text, time: Date.now() };
}

export function markNameSent(name: string): void {
  if (unsentName()?.name === name) deviceStore.remove(KEY);
}
