/*
 * Puts up an overlay for changing the Messaging Center's passphrase, or for creating one where
 * none is set. A click on its settings entry is caught at the document before it reaches the entry
 * itself. The typed fields are checked first, then the current passphrase, and only then is the
 * new one stored. Success removes the overlay, while a failure leaves it open with the reason in
 * its error line.
 */
import './passphrase-overlay.css';
import { html, nothing, render } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { kt2 } from '../../browser/kt2.ts';
import { hasPassphrase, isPassphrase, setPassphrase } from '../../browser/message-passphrase.ts';

const OVERLAY = 'kt-pass-reset-overlay';
const LEAST_LETTERS = 4;

function show(): void {
  byId(OVERLAY)?.remove();
  const overlay = Object.assign(document.createElement('section'), { id: OVERLAY, className: 'kt-pass-overlay' });
  // Read once for each overlay, so the field for the current passphrase is shown exactly when it
  // is also required.
  const isSet = hasPassphrase();
  const input = (name: string) => overlay.querySelector<HTMLInputElement>(`input[name="${name}"]`);
  const text = (name: string) => input(name)?.value.trim() ?? '';
  const tell = (error: string) => {
    const line = overlay.querySelector('.kt-pass-error');
    if (line) line.textContent = error;
  };

  const change = async () => {
    const chosen = text('new');
    // The first check that holds gives the message, so their order matters: "abc" with a different
    // repetition is told about its length, not about the mismatch.
    const checks: Array<[isWrong: boolean, error: string]> = [
      [!chosen, 'Enter a new password.'],
      [chosen.length < LEAST_LETTERS, 'Password must be at least 4 characters.'],
      [chosen !== text('again'), 'Passwords do not match.'],
      [isSet && !text('current'), 'Enter your current password.'],
    ];
    const wrong = checks.find(([isWrong]) => isWrong);
    // With nothing wrong this clears the message left by the try before.
    tell(wrong?.[1] ?? '');
    if (wrong) return;
    if (isSet && !(await isPassphrase(text('current')))) {
      tell('Current password is incorrect.');
      const current = input('current');
      if (current) current.value = '';
      current?.focus();
      return;
    }
    // The driver may cancel while the current passphrase is being checked; the overlay is then off
    // the page, and nothing must be stored.
    if (!overlay.isConnected) return;
    if (await setPassphrase(chosen)) {
      overlay.remove();
      kt2().hudShowToast?.('✓ Messaging password updated');
    } else {
      tell("Your phone couldn't save the password.");
    }
  };

  const field = (name: string, label: string, hint: string, fill: string) =>
    html`<label>${label}<input type="password" name=${name} placeholder=${hint} autocomplete=${fill} /></label>`;
  render(
    html`
      <h2>🔐 Reset Password</h2>
      <p>Messaging Center</p>
      ${isSet ? field('current', 'Current password', 'Enter current password', 'current-password') : html`<p>No password set — create one now.</p>`}
      ${field('new', 'New password', 'New password', 'new-password')}
      ${field('again', 'Confirm new password', 'Confirm new password', 'new-password')}
      <p class="kt-pass-error" role="alert">${nothing}</p>
      <button class="kt-button" @click=${change}>Set New Password</button>
      <button class="kt-button quiet" data-back @click=${() => overlay.remove()}>Cancel</button>
    `,
    overlay,
  );
  document.body.append(overlay);
}

/** Replaces the Messaging Center's passphrase for whoever knows the present one. */
export function installPassphraseReset(): void {
  document.addEventListener(
    'click',
    (event) => {
      // Looking upwards with closest lets a tap on an icon or text inside the entry count as well.
      if (!(event.target instanceof Element) || !event.target.closest('[data-action="setting-message-pass-reset"]')) return;
      // The click actions have an earlier answer that asks for nothing.
      event.preventDefault();
      // Together with listening in the capture phase, this ends the click here, before listeners
      // on the elements below get it.
      event.stopImmediatePropagation();
      show();
    },
    true,
  );
}
