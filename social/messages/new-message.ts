/*
 * Runs the sheet that sends a first message to a chosen contact. Opening it clears the choice and
 * the text, then fetches the contacts, which are drawn as buttons with the selected one marked. A
 * successful send closes the sheet before it calls `onSent`; a failed one leaves it open with its
 * text, and remembers the try for a repeat.
 */
import { html, render } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { randomDigits } from '../../lib/random-digits.ts';
import { emptyText } from '../../ui/empty-text.ts';
import { openSheet } from '../../ui/sheet.ts';
import { type ConnectedDriver, fetchContacts, getMyId, sendDirect } from './service.ts';

/** The sheet in which a driver chooses whom to write to. */
export function newMessageSheet(onSent: () => void) {
  const sheet = byId<HTMLDialogElement>('composeSheet')!;
  const picker = byId('composeContacts')!;
  const text = byId<HTMLTextAreaElement>('composeText')!;
  const button = byId<HTMLButtonElement>('composeSend')!;

  let contacts: ConnectedDriver[] = [];
  /** What stands in place of contacts while there are none. */
  let notice: unknown = '';
  let selected: ConnectedDriver | null = null;
  let failed = { key: '', clientId: '' };

  const draw = () =>
    render(
      contacts.length
        ? contacts.map(
            (contact) => html`<button
              type="button"
              class="kt-pill ${contact.deviceId === selected?.deviceId ? 'active' : ''}"
              aria-pressed=${contact.deviceId === selected?.deviceId}
              @click=${() => selectContact(contact.deviceId)}
            >
              ${contact.displayName}
            </button>`,
          )
        : notice,
      picker,
    );

  function selectContact(deviceId: string): void {
    selected = contacts.find((contact) => contact.deviceId === deviceId) ?? null;
    draw();
  }

  async function loadContacts(): Promise<void> {
    notice = emptyText('Loading contacts...');
    draw();
    try {
      contacts = await fetchContacts();
      notice = emptyText('No contacts yet. Connect with drivers in the Feed first.');
    } catch {
      // Shown only while `contacts` is empty: after a failed reload, those from an earlier opening
      // stay and can be chosen.
      notice = html`<button type="button" class="msg-failed" @click=${loadContacts}>Could not load contacts. Tap to try again.</button>`;
    }
    draw();
  }

  async function openCompose(): Promise<void> {
    selected = null;
    if (!getMyId()) return alert('Please sign in to send messages.');
    text.value = '';
    openSheet(sheet, { keepsBar: true });
    await loadContacts();
  }

  async function sendMessage(): Promise<void> {
    const body = text.value.trim();
    if (!selected) return alert('Please select a contact.');
    if (!body) return alert('Please write a message.');
    // The disabled button is also the lock against sending twice, since `sendMessage` can be
    // called without a click.
    if (button.disabled) return;
    button.disabled = true;
    button.textContent = 'Sending...';
    // Taken before the wait, because closing the sheet meanwhile clears `selected`. As JSON, the
    // id and the text can't run into each other.
    const key = JSON.stringify([selected.deviceId, body]);
    // A repeat of the failed try keeps its id: if "Hi" fails, "Hi" to the same contact goes out
    // under the same `clientId`, while "Hi!" gets a new one. Success clears the memory, so the
    // same words later count as a new message.
    const clientId = failed.key === key ? failed.clientId : `message_${Date.now()}_${randomDigits(5)}`;
    try {
      await sendDirect({ id: selected.deviceId, name: selected.displayName }, body, clientId);
      failed = { key: '', clientId: '' };
      closeCompose();
      onSent();
    } catch (error) {
      failed = { key, clientId };
      alert((error as Error).cause ? 'Network error. Try again.' : 'Failed to send. Try again.');
    } finally {
      button.disabled = false;
      button.textContent = 'Send';
    }
  }

  const closeCompose = () => sheet.close();
  // Listens to the dialog itself, so that ways of closing it that bypass `closeCompose` clear the
  // choice too.
  sheet.addEventListener('close', () => (selected = null));
  // A tap on the dimmed ground beside it.
  sheet.addEventListener('click', ({ target }) => target === sheet && closeCompose());
  button.addEventListener('click', () => void sendMessage());
  return { openCompose, closeCompose, selectContact, sendMessage };
}
