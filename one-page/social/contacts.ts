/*
 * Runs the contacts screen and the summary of trusted contacts, and offers both to other modules
 * through kt2. Contacts come from the browser's picker, go into device storage and are read from
 * there again at each drawing. Trusting and untrusting rewrite the stored entries through keep,
 * after which refresh draws the screen and the summary together. No contact is held in this
 * module, so after a change made elsewhere a call to contactsRefresh is enough.
 */
import './contacts.css';
import { html, nothing, render } from 'lit-html';
import { contactPicker } from '../../browser/contact-picker.ts';
import { byId } from '../../browser/dom.ts';
import { announce } from '../../browser/events.ts';
import { kt2, provide } from '../../browser/kt2.ts';
import {
  storeSyncedContacts,
  storeTrustedEntries,
  syncedContacts,
  type SyncedContact,
  trustedContacts,
  trustedEntries,
} from '../../browser/phone-contacts.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { contactKey } from '../../lib/trusted-contacts.ts';
import { contactNamed, formatPhone } from './contact-words.ts';

const MAX_TRUSTED = 3;

const toast = (text: string) => kt2().hudShowToast?.(text);

/** Contacts are kept as keys here and as whole records by others; both mean the same person. */
const keyOf = (entry: unknown): string => {
  if (typeof entry === 'string') return entry;
  const { name, tel } = (entry ?? {}) as Partial<SyncedContact>;
  // In a record, name and tel may each be one value or a list. The name ['Ann', 'Annie'] counts as
  // "Ann", the tel '617' becomes ['617'], and a null entry counts as one without a name.
  return contactKey({ name: String([name].flat()[0] ?? ''), tel: [tel].flat().map(String) });
};
const isTrusted = (contact: SyncedContact) => trustedEntries().some((entry) => keyOf(entry) === contactKey(contact));

function refresh(): void {
  refreshContactsPage();
  refreshTrustedSummary();
}

/**
 * Redraws whatever the outcome, so after a failed save the buttons still match what is stored.
 */
function keep(entries: unknown[], told: string): void {
  if (storeTrustedEntries(entries)) toast(told);
  else toast("Your phone couldn't save that.");
  refresh();
}

function trustContact(contact: SyncedContact): void {
  // Checked again at the tap, since the entries may have changed after the row was drawn.
  if (isTrusted(contact)) return;
  const entries = trustedEntries();
  // The limit counts every stored entry, including those added from the profile, which has no
  // limit. With four stored, two must go before another can be trusted here.
  if (entries.length >= MAX_TRUSTED) toast('Maximum 3 trusted contacts reached');
  else keep([...entries, contactKey(contact)], `✓ ${contact.name} trusted`);
}

function untrustContact(contact: SyncedContact): void {
  // Filters by key, so a person stored both as a key and as a record goes in one tap.
  keep(
    trustedEntries().filter((entry) => keyOf(entry) !== contactKey(contact)),
    `${contact.name} removed from trusted`,
  );
}

function contactRow(contact: SyncedContact) {
  const phone = formatPhone(contact.tel);
  const trusted = isTrusted(contact);
  // Trusted comes first, so a trusted contact can still be untrusted when the limit is reached;
  // only the others lose their button.
  const choice = trusted
    ? html`<button @click=${() => untrustContact(contact)}>Untrust</button>`
    : trustedEntries().length < MAX_TRUSTED
      ? html`<button @click=${() => trustContact(contact)}>Trust</button>`
      : html`<small>Max reached</small>`;
  return html`
    <div class="kt-contact-row" data-contact-key=${contactKey(contact)}>
      <span aria-hidden="true">${trusted ? '❤️' : '👤'}</span>
      <div>${contact.name || 'Unknown'}${phone ? html`<small>${phone}</small>` : nothing}</div>
      ${choice}
    </div>
  `;
}

function refreshContactsPage(): void {
  const box = byId('kt-contacts-list-container');
  if (!box) return;
  const contacts = syncedContacts();
  const empty = html`
    <p>No contacts synced yet.</p>
    <button class="kt-button" @click=${syncContactsNow}>Sync Contacts</button>
  `;
  render(contacts.length > 0 ? contacts.map(contactRow) : empty, box);
}

function refreshTrustedSummary(): void {
  const box = byId('kt-trusted-summary-list');
  if (!box) return;
  const trusted = trustedContacts();
  const row = ({ name, phones }: (typeof trusted)[number]) => html`
    <div class="kt-contact-row"><span aria-hidden="true">❤️</span><div>${name || 'Unknown'}<small>${formatPhone(phones)}</small></div></div>
  `;
  render(trusted.length > 0 ? trusted.map(row) : html`<p class="kt-profile-comms-meta">No trusted contacts selected yet.</p>`, box);
  const meta = byId('kt-contacts-summary-meta');
  // The synced contacts decide which text is shown: with none of them, the invitation stands even
  // if there are trusted contacts.
  const count = syncedContacts().length;
  if (meta) {
    meta.textContent = count
      ? `${count} contact${count === 1 ? '' : 's'} synced · ${trusted.length} trusted`
      : 'Tap to manage and trust contacts.';
  }
}

async function syncContactsNow(): Promise<void> {
  const picker = contactPicker();
  if (!picker) {
    toast('Contact sync not supported on this browser. Use Chrome on Android.');
    return;
  }
  toast('Opening contact picker…');
  try {
    // Browsers open the picker only in answer to a tap or key press, so nothing slow may be
    // awaited before this call.
    const picked = await picker.select(['name', 'tel', 'email'], { multiple: true });
    // An empty choice ends here, before anything is stored, so the contacts of an earlier sync
    // stay.
    if (!picked?.length) {
      toast('No contacts selected.');
      return;
    }
    // The picker gives a list for each property. The first name is taken, while numbers and
    // addresses stay lists, empty where the contact has none.
    const contacts = picked.map(({ name, tel = [], email = [] }) => ({ name: name?.[0] || 'Unknown', tel, email }));
    const isKept = storeSyncedContacts(contacts);
    // Noted whether or not the phone had room for the contacts, since the picker did hand them
    // over.
    window.KTPermissions?._set('contacts', 'granted');
    refresh();
    toast(isKept ? `✓ ${contacts.length} contacts synced` : "Your phone couldn't save the contacts.");
    announce('kt-contacts-synced', { contacts });
  } catch (error) {
    const { name, message } = error as Error;
    // Closing the picker is no refusal, so the permission keeps its earlier state; other errors
    // are noted as denied.
    if (name === 'AbortError') {
      toast('Contact sync cancelled.');
      return;
    }
    toast(`Contact sync failed: ${message}`);
    window.KTPermissions?._set('contacts', 'denied');
  }
}

/** The driver's contacts, and the few whom they trust. */
export function installContacts(): void {
  provide({
    contactsPageOpen() {
      refreshContactsPage();
      kt2().screenShow?.('contacts');
    },
    contactsRefresh: refresh,
    // Gives trusted contacts the shape of synced ones, so callers can treat both alike.
    getTrustedContacts: (): SyncedContact[] => trustedContacts().map(({ name, phones, emails }) => ({ name, tel: phones, email: emails })),
    syncContactsNow,
    findContactByName: (query?: string) => contactNamed(syncedContacts(), query),
  });
  // Only the summary is drawn at the start; the contacts screen is drawn when contactsPageOpen is
  // called.
  whenReady(refreshTrustedSummary);
  console.log('[Contacts] Controller loaded');
}
