/** From this share of foreign words on, somebody else has spoken. */
const OWN_WORDS = 0.6;

/**
 * What a question ends in that a word of its own might answer: a late loudspeaker brings back no more than a line's last
 * words, and these are nobody's answer.
 */
export const LISTENS = "I'm listening.";

const wordsOf = (text: string) => text.toLowerCase().match(/[\w']+/g) ?? [];

/** What a microphone heard besides the page's own lines. */
export function besides(heard: string, lines: string[]): string {
  const said = new Set(wordsOf(lines.join(' ')));
  return wordsOf(heard)
    .filter((word) => !said.has(word))
    .join(' ');
}

/** What a microphone heard after the end of one of the page's lines: words of the line may also be the driver's answer to it. */
export function afterEcho(heard: string, lines: string[]): string {
  const words = wordsOf(heard);
  const isEnd = (count: number) => lines.some((line) => wordsOf(line).slice(-count).join(' ') === words.slice(0, count).join(' '));
  const echoed = words.findLastIndex((_, at) => isEnd(at + 1)) + 1;
  return echoed ? words.slice(echoed).join(' ') : heard;
}

/** Whether a microphone heard the page's own lines, somebody else, or both at once. */
export function whoSpoke(heard: string, lines: string[]): 'page' | 'driver' | 'both' {
  const words = wordsOf(heard);
  const foreign = wordsOf(besides(heard, lines)).length;
  if (!foreign) return 'page';
  return foreign / words.length >= OWN_WORDS ? 'driver' : 'both';
}
