import { byId } from '../../browser/dom.ts';
import { fetchInTime } from '../../browser/fetch-in-time.ts';

/** Shows a script's text, or what the server answers in its place. */
export async function installRecover(): Promise<void> {
  const out = byId('out')!;
  try {
    const text = await (await fetchInTime('korvel-tambo-map-v10?v=1781709608')).text();
    out.textContent = text;
    document.title = String(text.length);
  } catch (error) {
    out.textContent = `Error: ${error}`;
  }
}
