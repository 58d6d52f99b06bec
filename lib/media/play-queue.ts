export type Repeat = 'none' | 'all' | 'one';

interface Place {
  /** Position in the queue. */
  index: number;
  length: number;
  shuffle: boolean;
}

/** From here on, Previous means the start of the song that plays. */
const RESTART_AFTER_S = 3;

const anywhere = (length: number) => Math.floor(Math.random() * length);

export const indexAfter = ({ index, length, shuffle }: Place) => (shuffle ? anywhere(length) : (index + 1) % length);

/** Where Previous leads, or null for the start of the same song. */
export function indexBefore({ index, length, shuffle }: Place, playedSeconds: number): number | null {
  if (playedSeconds > RESTART_AFTER_S) return null;
  return shuffle ? anywhere(length) : (index - 1 + length) % length;
}

export function afterEnd({ index, length }: Place, repeat: Repeat): 'again' | 'next' | 'stop' {
  if (repeat === 'one') return 'again';
  return repeat === 'all' || index < length - 1 ? 'next' : 'stop';
}
