/**
 * A page that turns into another one takes its window and its document along. What it listens for there ends with it, by
 * this signal.
 */
const life = new AbortController();

export const { signal: whilePageLasts } = life;
export const endPage = () => life.abort();
