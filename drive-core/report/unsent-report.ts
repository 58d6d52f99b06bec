import './unsent-report.css';
import { html, render } from 'lit-html';

/** Keeps a report that wasn't taken on the screen, beside the road, until the driver sends it again or gives it up. */
export function keepUnsent(label: string, reason: string, sendAgain: () => void): void {
  const card = Object.assign(document.createElement('div'), { className: 'kt-unsent-report', role: 'alert' });
  const retry = () => {
    card.remove();
    sendAgain();
  };
  render(
    html`<p><strong>${label} not reported yet:</strong> ${reason}</p>
      <button type="button" class="kt-button" @click=${retry}>Send again</button>
      <button type="button" aria-label="Discard this report" @click=${() => card.remove()}>✕</button>`,
    card,
  );
  document.body.append(card);
}
