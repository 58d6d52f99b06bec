import { state } from './state.ts';

/** What builds a screen anew each time it is shown. */
export const renderers: Partial<Record<string, () => void>> = {};

export function showScreen(name: string): void {
  state.previousScreen = state.currentScreen;
  state.currentScreen = name;
  for (const screen of document.querySelectorAll('.screen')) screen.classList.toggle('active', screen.id === `screen-${name}`);
  for (const button of document.querySelectorAll<HTMLElement>('.nav-btn')) button.classList.toggle('active', button.dataset.screen === name);
  renderers[name]?.();
  scrollTo(0, 0);
}

/** One step only: a second one returns to where the first left. */
export function goBack(): void {
  showScreen(state.previousScreen ?? 'gardens');
}
