import type { Map as MapInstance } from 'maplibre-gl';
import './map-credit.css';

/** Whose map the page shows, in the words that its makers ask for; none on a map that nobody else has made. */
function creditOf(map: MapInstance): string {
  const makers = Object.keys(map.getStyle()?.sources ?? {}).map((source) => map.getSource(source)?.attribution ?? '').join();
  if (!/openstreetmap/i.test(makers)) return '';
  return `${/mapbox/i.test(makers) ? '© Mapbox ' : ''}© OpenStreetMap contributors`;
}

/** Keeps the credit on a map, whichever style it gets. */
export function showCredit(map: MapInstance): void {
  const credit = document.createElement('div');
  credit.className = 'kt-map-credit';
  map.getContainer().append(credit);
  map.on('sourcedata', ({ sourceDataType }) => {
    if (sourceDataType === 'metadata') credit.textContent = creditOf(map);
  });
  map.on('style.load', () => {
    credit.textContent = creditOf(map);
    const { 'kt:dark': isDark = false } = (map.getStyle().metadata ?? {}) as { 'kt:dark'?: boolean };
    credit.classList.toggle('dark', isDark);
  });
}
