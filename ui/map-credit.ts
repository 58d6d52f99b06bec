import { outside } from '../browser/page/addresses.ts';
import { askJson } from '../browser/requests.ts';

interface Style {
  sources?: Record<string, { attribution?: string }>;
}

/** Whether our own backend draws the map: then its streets are invented. A map of real ones names its makers. */
async function isInvented(): Promise<boolean> {
  if (!outside.mapStyle.startsWith('/')) return false;
  const { sources = {} } = await askJson<Style>(outside.mapStyle, { mustSucceed: true });
  return !Object.values(sources).some(({ attribution }) => attribution);
}

/** Whose map it is, in words on a page without one. */
export async function installMapCredit(): Promise<void> {
  const lines = document.querySelectorAll('[data-map-credit]');
  // Nobody knows without a connection, and nothing is said then.
  const text = await isInvented().then(
    (isSo) => (isSo ? 'Streets and places on the map are invented' : 'Map data © OpenStreetMap contributors'),
    () => '',
  );
  for (const line of lines) line.textContent = text;
}
