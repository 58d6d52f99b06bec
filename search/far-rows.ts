const EVERY_MS = 700;
const AFTER_INPUT_MS = 250;
const FAR_MILES = 150;
const ROWS = '[data-lat][data-lng], .kt-search-result, .search-result, li';

/** Whoever names one of these means a place far away. */
const FAR_WORDS =
  /\b(canada|mexico|edmonton|bradford|clarksville|california|florida|texas|new york|chicago|miami|los angeles)\b/i;

declare global {
  interface Window {
    __KT_SEARCH_LOCAL_FILTER_V84__?: boolean;
  }
}

/** The distance that a row shows, in miles. */
export function shownMiles(text: string): number | null {
  const shown = /(\d+(?:\.\d+)?)\s*mi\b/i.exec(text.replace(/\s+/g, ' '));
  return shown && Number(shown[1]);
}

export const namesFarPlace = (query: string): boolean => FAR_WORDS.test(query);

/** Hides rows of host pages that lie far away by mistake. What is hidden stays so. */
function hideFarRows(): void {
  if (namesFarPlace(document.querySelector('input')?.value ?? '')) return;
  for (const row of document.querySelectorAll<HTMLElement>(ROWS)) {
    if ((shownMiles(row.textContent ?? '') ?? 0) <= FAR_MILES) continue;
    row.hidden = true;
    row.dataset['v84HiddenFar'] = '1';
  }
}

export function installFarRowSweep(): void {
  if (window.__KT_SEARCH_LOCAL_FILTER_V84__) return;
  window.__KT_SEARCH_LOCAL_FILTER_V84__ = true;
  const sweepSoon = () => void setTimeout(hideFarRows, AFTER_INPUT_MS);
  document.addEventListener('input', sweepSoon, true);
  document.addEventListener('click', sweepSoon, true);
  setInterval(hideFarRows, EVERY_MS);
  console.log('[V84] search local filter active');
}
