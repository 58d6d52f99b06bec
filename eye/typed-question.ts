import './typed-question.css';
import { html, nothing, render } from 'lit-html';

let holder: HTMLElement | undefined;

/** For phones that can't hear: the driver types what they would have said. */
export function askInWriting(take: (words: string) => void): void {
  const place = (holder ??= document.body.appendChild(document.createElement('div')));
  const close = () => render(nothing, place);
  const send = (event: SubmitEvent) => {
    event.preventDefault();
    const words = place.querySelector('input')!.value.trim();
    close();
    if (words) take(words);
  };
  render(
    html`<form id="ktTypedQuestion" @submit=${send}>
      <input aria-label="Ask Korvel" placeholder="Ask Korvel" autocomplete="off" enterkeyhint="send" />
      <button>Ask</button>
      <button type="button" aria-label="Close" @click=${close}>✕</button>
    </form>`,
    place,
  );
  place.querySelector('input')?.focus();
}
