import type { Filter } from './place-filters.ts';

let selected: Filter = 'all';

export const selectedFilter = (): Filter => selected;

export function selectFilter(filter: Filter): void {
  selected = filter;
  for (const chip of document.querySelectorAll<HTMLElement>('.kt-filter')) {
    const isSelected = chip.dataset['mode'] === filter;
    chip.classList.toggle('active', isSelected);
    chip.setAttribute('aria-pressed', String(isSelected));
  }
}
