/*
 * Switches between the sources of music and draws the mood tiles. A tab and its view belong
 * together only through equal values of `data-source` and `data-view`. Choosing a mood redraws the
 * tiles and shows a toast, and starts no playback.
 */
import { html, render } from 'lit-html';
import { byId } from '../browser/dom.ts';
import { showToast } from '../ui/toast.ts';

const MOODS = [
  { icon: '🐻', name: 'Calm Ride', label: 'Relaxing' },
  { icon: '🌄', name: 'Scenic Journey', label: 'Cinematic' },
  { icon: '🌙', name: 'Night Cruise', label: 'Smooth R&B' },
  { icon: '⚡', name: 'High Energy', label: 'Upbeat' },
  { icon: '🎯', name: 'Focus Drive', label: 'Minimal' },
];

/** Shows one of the places that music comes from, and hides the others. */
export function showSource(source: string): void {
  for (const tab of document.querySelectorAll<HTMLElement>('[data-source]')) {
    const isShown = tab.dataset['source'] === source;
    tab.classList.toggle('active', isShown);
    tab.setAttribute('aria-selected', String(isShown));
  }
  // A source that no view is named after hides them all, so a new tab needs a view of the same
  // name.
  for (const view of document.querySelectorAll<HTMLElement>('[data-view]')) view.hidden = view.dataset['view'] !== source;
}

export function installSources(): void {
  for (const tab of document.querySelectorAll<HTMLElement>('[data-source]')) {
    tab.addEventListener('click', () => showSource(tab.dataset['source']!));
  }
  byId('appleConnect')!.addEventListener('click', () => showToast('Apple Music integration coming soon — Phase 5', { ms: 2500 }));
  // The first mood is marked from the start, without a toast, since only a tap goes through
  // `choose`.
  renderMoods(MOODS[0]!.name);
}

/**
 * The choice is stored nowhere but in the drawing: each tap calls this again with the new name,
 * and lit-html updates the tiles in place.
 */
function renderMoods(chosen: string): void {
  const choose = (name: string) => {
    renderMoods(name);
    showToast(`Korvel Eye DJ: ${name} mix selected`, { ms: 2500 });
  };
  const cards = MOODS.map(
    ({ icon, name, label }) =>
      html`<button class="kt-tile kt-mood ${name === chosen ? 'active' : ''}" aria-pressed=${name === chosen} @click=${() => choose(name)}>
        <span aria-hidden="true">${icon}</span><strong>${name}</strong>${label}
      </button>`,
  );
  render(cards, byId('driveMoods')!);
}
