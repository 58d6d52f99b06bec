/*
 * Puts a small form on the page and passes the trimmed text on once. The form is gone before the
 * words are taken, and empty input just closes it.
 */
import './typed-question.css';
import { html, render } from 'lit-html';

/**
 * The latest form's holder, so that asking again replaces it instead of stacking a second.
 */
let place: HTMLElement | undefined;

/** For phones that can't hear: the driver types what they would have said. */
export function askInWriting(take: (words: string) => void): void {
  place?.remove();
  const holder = (place = document.body.appendChild(document.createElement('div')));
  const close = () => holder.remove();
  const send = (event: SubmitEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    const words = holder.querySelector('input')!.value.trim();
    close();
    if (words) take(words);
  };
  render(
    html`<form id="ktTypedQuestion" @submit=${send}>
      <input aria-label="Ask Korvel" placeholder="Ask Korvel" autocomplete="off" enterkeyhint="send" />
      <button>Ask</button>
      <button type="button" data-back aria-label="Close" @click=${close}>✕</button>
    </form>`,
    holder,
  );
  holder.querySelector('input')?.focus();
}
