import { deviceStore } from '../../browser/storage.ts';

const NAME_KEY = 'ktPilotName';
const ARMED_MS = 8500;

/** What the Eye calls the driver. */
export const pilotName = (): string | null => deviceStore.readText(NAME_KEY) || null;
export const keepPilotName = (name: string): boolean => deviceStore.writeText(NAME_KEY, name);
export const forgetPilotName = (): void => deviceStore.remove(NAME_KEY);

export function greeting(): string {
  const name = pilotName();
  return `I'm here${name ? `, ${name}` : ''}.`;
}

/** Shows for a while that the Eye attends to the driver. */
export function showAttention(): void {
  document.body.classList.add('eye-armed');
  setTimeout(() => document.body.classList.remove('eye-armed'), ARMED_MS);
}

/** The words alone: what writes speech down adds commas and full stops that nobody has spoken. */
export const spokenWords = (text: string): string =>
  text
    .replaceAll('’', "'")
    .replace(/[.,!?;:]+(?=\s|$)/g, '')
    .replace(/\s+/g, ' ')
    .trim();

/** Whether one of the phrases stands in a text as whole words. */
export const says = (text: string, phrases: readonly string[]): boolean =>
  phrases.some((phrase) => new RegExp(String.raw`\b${phrase}\b`, 'i').test(text));
