/*
 * Draws the profile's two lists: synced contacts with a button to trust them, and trusted entries
 * with a button to remove them. Either button changes the stored entries through keep, which
 * reports the outcome, refreshes the contacts screen and draws both lists again from storage. They
 * are also drawn when the page is ready, once more shortly after installing, and after each switch
 * to the profile. The installer wraps the screenShow it finds, so that function must already be in
 * place.
 */
import './contacts.css';
import { html, render } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { kt2 } from '../../browser/kt2.ts';
import { storeTrustedEntries, syncedContacts, type SyncedContact, trustedContact, trustedEntries } from '../../browser/phone-contacts.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { contactKey } from '../../lib/trusted-contacts.ts';

const AFTER_SWITCH_MS = 80;
const AGAIN_MS = 500;

const row = (name: string, meta: string, button: unknown) => html`
  <div class="kt-profile-comms-row kt-contact-row">
    <div><span class="kt-profile-comms-name">${name}</span><small class="kt-profile-comms-meta">${meta}</small></div>
    ${button}
  </div>
`;
const none = (text: string) => html`<p class="kt-profile-comms-meta">${text}</p>`;

/**
 * The lists are drawn again even when storing failed, so they show what the phone holds and not
 * what was asked for.
 */
function keep(entries: unknown[], told: string): void {
  kt2().hudShowToast?.(storeTrustedEntries(entries) ? told : "Your phone couldn't save that.");
  kt2().contactsRefresh?.();
  renderProfileComms();
}

function trust(contact: SyncedContact): void {
  const entries = trustedEntries();
  // The contacts screen keeps keys.
  const known = [JSON.stringify(contact), JSON.stringify(contactKey(contact))];
  // Entries are compared as JSON text, once as a record and once as a key. Trusting somebody
  // already known in either form changes nothing and shows no toast.
  if (!entries.some((entry) => known.includes(JSON.stringify(entry)))) keep([...entries, contact], 'Trusted contact added');
}

/** Whole records here, since emergency contacts have no limit and outlive the list that they came from. */
function renderProfileComms(): void {
  const contactList = byId('kt-profile-contact-list');
  const contacts = syncedContacts().map((contact, place) =>
    row(
      contact.name || 'Unnamed Contact',
      contact.tel[0] || contact.email[0] || 'No phone/email',
      html`<button class="kt-profile-comms-btn" data-contact-trust=${place} @click=${() => trust(contact)}>Trust</button>`,
    ),
  );
  if (contactList) render(contacts.length > 0 ? contacts : none('No synced contacts loaded yet.'), contactList);

  const trustedList = byId('kt-profile-trusted-list');
  // An entry is removed by its position, since it may be a key or a record. Positions shift, so
  // the redraw in keep matters: with the first of three gone, the others move from 1 and 2 to 0
  // and 1.
  const remove = (place: number) => () => keep(trustedEntries().toSpliced(place, 1), 'Trusted contact removed');
  const trusted = trustedEntries().map((entry, place) => {
    const contact = trustedContact(entry);
    const button = html`<button class="kt-profile-comms-btn" data-trusted-remove=${place} @click=${remove(place)}>Remove</button>`;
    return row(contact?.name || 'Trusted Contact', contact?.phones[0] || 'Emergency contact', button);
  });
  if (trustedList) render(trusted.length > 0 ? trusted : none('No trusted contacts selected yet.'), trustedList);
}

/** The profile's lists of contacts and of whom to tell in an emergency. */
export function installCommunications(): void {
  const shared = kt2();
  const show = shared.screenShow;
  shared.screenShow = (name, ...more) => {
    show?.(name, ...more);
    if (name === 'profile') setTimeout(renderProfileComms, AFTER_SWITCH_MS);
  };
  whenReady(renderProfileComms);
  setTimeout(renderProfileComms, AGAIN_MS);
}
