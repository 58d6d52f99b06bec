const STATES = ['New Hampshire', 'Massachusetts', 'Rhode Island'];

/** An address as people write it, from how they say it. */
export function writtenAddress(said: string): string {
  const halves = said
    .trim()
    .replace(/(\d+)(?:\s+and)?(?:\s+a)?(?:\s+one)?\s+half\b/gi, '$1 1/2')
    .replace(/(\d+)½/g, '$1 1/2');
  return STATES.reduce((text, state) => text.replace(new RegExp(`\\b${state}\\b`, 'gi'), state), halves);
}

const NEAREST = /^(?:the\s+)?(?:nearest|closest)\s+/i;

/** What to search for, and whether any will do as long as it is near. */
export function readDestination(text: string): { query: string; isNearest: boolean } {
  return { query: text.replace(NEAREST, ''), isNearest: NEAREST.test(text) };
}
