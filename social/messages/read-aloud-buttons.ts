/**
 * Adds a read-aloud button to message cards, once shortly after installation and again whenever
 * the container's content changes. The text is taken from its element at the click.
 */
const CARDS = '.message-card, .msg-card, [data-msgid]';
const TEXT = '.msg-text, .message-text, p';
const CONTAINER = 'main, #messages, .messages-container';
const AFTER_LOADING_MS = 1000;

/** Gives each message card of a page a button that reads it aloud. */
export function installReadAloudButtons(read: (text: string) => void): void {
  const enhance = () => {
    for (const card of document.querySelectorAll(CARDS)) {
      const text = card.querySelector(TEXT);
      // Adding a button inside the container wakes the observer again; without this check that
      // would go on forever.
      if (!text || card.querySelector('.kt-read-aloud')) continue;
      const button = Object.assign(document.createElement('button'), { className: 'kt-read-aloud', title: 'Read aloud', textContent: '🔊' });
      button.addEventListener('click', () => read(text.textContent ?? ''));
      card.append(button);
    }
  };
  setTimeout(enhance, AFTER_LOADING_MS);
  const container = document.querySelector(CONTAINER);
  if (container) new MutationObserver(enhance).observe(container, { childList: true, subtree: true });
}
