let life = new AbortController();

/**
 * A page that turns into another one takes its window and its document along. What it listens for there ends with it, by
 * this signal.
 */
export const whilePageLasts = () => life.signal;

export function endPage(): void {
  life.abort();
  life = new AbortController();
}
