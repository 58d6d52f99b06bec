import './question-card.css';
import { html, nothing, render } from 'lit-html';
import { kt2 } from '../browser/kt2.ts';
import { type Answers, askDriver, VITAL_MS } from './question.ts';
import { unshow } from './shown.ts';

const SHOWN_MS = 18_000;

interface Asked extends Pick<Answers, 'isVital' | 'isForEye' | 'read'> {
  /** What is asked aloud. */
  question: string;
  /** The same for the eye, where it is shorter. */
  title?: string;
  text?: string;
  agree?: string;
  decline?: string;
  yes: () => void;
  no: () => void;
}

/** Asks aloud and with a card, for what can't be taken back: a word or a tap answers, and the drive goes on meanwhile. */
export function askWithCard({ question, title, text = question, agree = '✓ OK', decline = '✕ Cancel', yes, no, ...how }: Asked): void {
  const card = document.createElement('section');
  card.className = 'kt-question-card';
  const closing = (then: () => void) => () => {
    takeBack();
    card.remove();
    then();
  };
  const answers = { yes: closing(yes), no: closing(no) };
  render(
    html`${title ? html`<h2>${title}</h2>` : nothing}
      <p>${text}</p>
      <button data-no @click=${answers.no}>${decline}</button>
      <button data-yes @click=${answers.yes}>${agree}</button>`,
    card,
  );
  // Among the instruments, where the page has a place for questions, it covers none of them.
  const place = !how.isVital && kt2().routeGet?.()?.active && document.querySelector('.kt-screen.active #kt-hud-notes');
  if (place) place.prepend(card);
  else document.body.append(card);
  setTimeout(() => card.remove(), how.isVital ? VITAL_MS : SHOWN_MS);
  const takeBack = askDriver(question, { ...answers, ...how, isFinal: true });
  // The card says it.
  unshow(question);
}
