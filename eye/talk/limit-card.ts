import './limit-card.css';
import { html, render } from 'lit-html';
import { askDriver } from '../question.ts';
import { app } from '../app.ts';

const SHOWN_MS = 18_000;

/** Asks whether a limit that was only heard is right, aloud and with a card. */
export function confirmLimit(mph: number, transcript: string, answer: (line: string) => void): void {
  const card = document.createElement('section');
  card.className = 'kt-limit-card';
  const close = () => {
    takeBack();
    card.remove();
  };
  const yes = () => {
    close();
    if (!app().correctSpeedLimit) return answer('Speed limits can not be saved here.');
    const isKept = app().correctSpeedLimit!(mph, { sourceType: 'voice', transcript });
    answer(isKept === false ? 'The speed limit could not be saved.' : `Speed limit saved as ${mph} miles per hour.`);
  };
  const no = () => {
    close();
    answer('Speed limit correction cancelled.');
  };
  render(
    html`<h2>🚦 Speed Limit Correction</h2>
      <p>Save ${mph} MPH for this road?</p>
      <button id="kt-sl-dismiss" @click=${no}>✕ Cancel</button>
      <button id="kt-sl-confirm" @click=${yes}>✓ Save</button>`,
    card,
  );
  // Among the instruments, where the page has a place for questions, it covers none of them.
  const place = app().routeGet?.()?.active && document.querySelector('.kt-screen.active #kt-hud-notes');
  if (place) place.prepend(card);
  else document.body.append(card);
  setTimeout(() => card.remove(), SHOWN_MS);
  const takeBack = askDriver(`I heard ${mph} miles per hour. Should I save that correction?`, { yes, no, isFinal: true });
}
