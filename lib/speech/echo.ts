/** From this share of foreign words on, somebody else has spoken. */
const OWN_WORDS = 0.6;

const wordsOf = (text: string) => text.toLowerCase().match(/[\w']+/g) ?? [];

/** Whether a microphone heard the page's own lines, somebody else, or both at once. */
export function whoSpoke(heard: string, lines: string[]): 'page' | 'driver' | 'both' {
  const words = wordsOf(heard);
  const said = new Set(wordsOf(lines.join(' ')));
  const foreign = words.filter((word) => !said.has(word)).length;
  if (!foreign) return 'page';
  return foreign / words.length >= OWN_WORDS ? 'driver' : 'both';
}
