import { outside } from '../browser/addresses.ts';

/** Whose map it is: the embedded backend draws one of its own. */
export function installMapCredit(): void {
  const isInvented = outside.mapStyle.startsWith('/');
  const text = isInvented ? 'Streets and places on the map are invented' : 'Map data © OpenStreetMap contributors';
  for (const line of document.querySelectorAll('[data-map-credit]')) line.textContent = text;
}
