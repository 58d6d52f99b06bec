import { html, render } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { METRES_PER_MILE } from '../../lib/units.ts';
import { drive } from '../state/drive.ts';
import type { RouteFeature } from '../state/route.ts';

const TITLES = ['Recommended', 'Alternate'];

const panel = () => byId('routeOptions')!;

/** The field for the destination, with the ✕ that also closes the cards above it. */
export function showSearchBar(isShown: boolean): void {
  byId('ktSearchBar')?.classList.toggle('kt-open', isShown);
  document.body.classList.toggle('kt-searching', isShown);
}

export const areCardsOpen = () => panel().style.display === 'flex';

/** Over a drive the cards have a ✕ of their own, and leave its End and the microphone in reach. */
export function fitCards(): void {
  byId('ktBtnChoiceClose')!.hidden = !drive.navigating;
  if (!drive.navigating) showSearchBar(true);
}

function show(cards: unknown): void {
  fitCards();
  panel().style.display = 'flex';
  render(cards, panel());
}

/** Names the place that the cards below it lead to. */
export function nameFoundPlace(name: string): void {
  const heading = byId('ktFoundPlace');
  if (heading) heading.textContent = name;
}

/** Says one thing in place of the ways to choose from. */
export function showCard(title: string, line: string): void {
  show(html`<div class="route-card"><b>${title}</b><span>${line}</span></div>`);
}

function lineOf({ properties }: RouteFeature): string {
  const { distance = 0, duration = 0 } = properties?.summary ?? {};
  return `${(distance / METRES_PER_MILE).toFixed(1)} miles · ETA ${Math.max(1, Math.round(duration / 60))} min`;
}

export function showRoutes(options: readonly RouteFeature[], choose: (index: number) => void): void {
  window.KTHandsFree?.offerChoice();
  show(
    options.map(
      (option, i) => html`<button type="button" class="route-card" data-route=${i} @click=${() => choose(i)}>
        <b>${TITLES[i] ?? 'Korvel Route'}</b><span>${lineOf(option)}</span>
      </button>`,
    ),
  );
}

export function hideCards(): void {
  if (window.KTHandsFree) window.KTHandsFree.pendingRouteChoice = false;
  panel().style.display = 'none';
  byId('ktBtnChoiceClose')!.hidden = true;
  nameFoundPlace('');
}
