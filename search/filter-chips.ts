/*
 * Keeps the chosen filter in a module variable and mirrors it on the `.kt-filter` chips, matched
 * by their `data-mode`. The variable is set first, so the choice holds even where no chip matches.
 */
import type { Filter } from './place-filters.ts';

let selected: Filter = 'all';

export const selectedFilter = (): Filter => selected;

/** Whether there is a chip for it. */
export const isFilter = (name: string | null): name is Filter =>
  [...document.querySelectorAll<HTMLElement>('.kt-filter')].some((chip) => chip.dataset['mode'] === name);

export function selectFilter(filter: Filter): void {
  selected = filter;
  for (const chip of document.querySelectorAll<HTMLElement>('.kt-filter')) {
    const isSelected = chip.dataset['mode'] === filter;
    chip.classList.toggle('active', isSelected);
    chip.setAttribute('aria-pressed', String(isSelected));
  }
}
