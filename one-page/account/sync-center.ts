/*
 * Keeps a panel of sync cards in step with the device store, which holds each source's switch and
 * its last status as JSON. Taps and switch changes are heard on the whole document; they store the
 * switch, redraw, and start the source's worker, which writes a new status and draws again. The
 * worker for the Room asks the server, the one for contacts opens the phone's own picker. Signing
 * in to the Room leaves the page, so a mark is set on the way out and the sync goes on when the
 * page is shown again.
 */
import './sync-center.css';
import { html, nothing, render } from 'lit-html';
import { contactPicker } from '../../browser/contact-picker.ts';
import { byId } from '../../browser/dom.ts';
import { askAsDriver } from '../../browser/driver-requests.ts';
import { kt2, provide } from '../../browser/kt2.ts';
import { storeSyncedContacts, syncedContacts, type SyncedContact } from '../../browser/phone-contacts.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { leavePage, pageAsLeft } from '../../browser/records/left-page.ts';
import { deviceStore } from '../../browser/storage.ts';
import { clockTime, localDate } from '../../lib/figures.ts';
import { hopTo } from '../../ui/page-hop.ts';

const SOURCES_KEY = 'kt_sync_sources';
const STATUS_KEY = 'kt_sync_status';
const ANSWER_WITHIN_MS = 20_000;
const SIGNING_IN = 'signing in to the Room';

interface SourceStatus {
  connected: boolean;
  /** ISO text of the last time that something was really synced. */
  lastSync: string | null;
  providerUser: string | null;
  note?: string;
}

/**
 * Read afresh on each call, so nothing in memory can differ from the store. With nothing stored
 * yet it is an empty record, and a source that is missing there is neither on nor off:
 * noteContacts relies on that.
 */
const sources = () => deviceStore.readJson<Record<string, boolean>>(SOURCES_KEY) ?? {};
const statuses = () => deviceStore.readJson<Record<string, SourceStatus>>(STATUS_KEY) ?? {};
const statusOf = (source: string): SourceStatus => statuses()[source] ?? { connected: false, lastSync: null, providerUser: null };

/**
 * The record is written back whole with one entry replaced; writing the entry alone would lose the
 * other sources.
 */
const switchSource = (source: string, isOn: boolean) => void deviceStore.writeJson(SOURCES_KEY, { ...sources(), [source]: isOn });
/**
 * Merges into what is known, so a caller may pass just { lastSync } and leave connected,
 * providerUser and note as they were.
 */
const keepStatus = (source: string, status: Partial<SourceStatus>) =>
  void deviceStore.writeJson(STATUS_KEY, { ...statuses(), [source]: { ...statusOf(source), ...status } });

/** Without a session of the Room nothing else helps, also for a phone that was connected before. */
let isRoomSignedOut = false;

const toast = (text: string) => kt2().hudShowToast?.(text);
const boxes = () => document.querySelectorAll<HTMLInputElement>('.kt-sync-card input[data-sync-source]');

/**
 * Tells pagehide that the driver leaves in order to sign in. Any other way of leaving must not set
 * the mark, or the next visit would open the panel and sync unasked.
 */
let isSigningIn = false;

/** The card's own tap syncs. */
function openRoom(tap: Event): void {
  // The link's own address isn't followed, since hopTo makes the move.
  tap.preventDefault();
  tap.stopPropagation();
  isSigningIn = true;
  void hopTo('/login');
}

/** Whoever went to sign in comes back for this. */
function goOn(): void {
  // This runs each time the page is shown, so without the mark it must do nothing.
  if (!pageAsLeft(SIGNING_IN)) return;
  isSigningIn = false;
  // Takes the mark back before the sync starts, so that showing the page once more doesn't start
  // another.
  leavePage(SIGNING_IN, undefined);
  open();
  // The page must hold a card for the Room: syncCard searches inside it and can't work with null.
  syncCard(document.querySelector('.kt-sync-card:has([data-sync-source="korvel_room"])')!);
}

/**
 * Can be called at any time and as often as needed: it reads the store and brings switches and
 * pills into line with it.
 */
function draw(): void {
  for (const box of boxes()) {
    const source = box.dataset['syncSource']!;
    // Only a stored true shows as on; a source without an entry shows as off.
    const isOn = sources()[source] === true;
    box.checked = isOn;
    const card = box.closest('.kt-sync-card')!;
    // The row is made on the first drawing and found by its class afterwards, so lit-html updates
    // the same element instead of adding a second row.
    let row = card.querySelector<HTMLElement>('.kt-sync-status');
    if (!row) {
      row = Object.assign(document.createElement('div'), { className: 'kt-sync-status' });
      (card.querySelector('.kt-sync-body') ?? card).append(row);
    }
    const { connected, lastSync } = statusOf(source);
    const pill = (text: string, mark = '') => html`<span class="kt-sync-pill ${mark}">${text}</span>`;
    render(
      html`
        ${isOn ? pill('Enabled', 'enabled') : pill('Disabled', 'disabled')}
        ${connected ? pill('Connected', 'enabled') : pill('Not connected', 'not-connected')}
        ${pill(`Last sync: ${lastSync ? `${localDate(lastSync)}, ${clockTime(lastSync)}` : 'Never'}`)}
        ${source === 'korvel_room' && (!connected || isRoomSignedOut)
          ? html`<a class="kt-sync-pill" href="/login" @click=${openRoom}>Sign in to Korvel Room</a>`
          : nothing}
      `,
      row,
    );
  }
}

async function connectRoom(): Promise<void> {
  toast('Connecting Korvel Room…');
  try {
    const reply = await askAsDriver<{ ok?: boolean; syncedAt?: string; error?: string }>('sync/korvel-room', {
      body: {},
      timeoutMs: ANSWER_WITHIN_MS,
      mustSucceed: true,
    });
    // A reply that isn't ok takes the same way out as a failed request. Its error text becomes the
    // message that is compared below.
    if (reply.ok !== true) throw new Error(reply.error);
    // The server's time counts; the phone's clock only stands in when the reply brings none.
    keepStatus('korvel_room', { connected: true, lastSync: reply.syncedAt ?? new Date().toISOString(), providerUser: 'Korvel Room' });
    isRoomSignedOut = false;
    toast('Korvel Room connected');
  } catch (error) {
    console.warn('[Sync]', error);
    // The stored status isn't touched by a failure, so a Room that was connected still shows as
    // connected. This flag is what brings the sign-in link back then; a failure of another kind
    // clears it.
    isRoomSignedOut = (error as Error).message === 'no_linked_account';
    toast(`Korvel Room sync failed: ${isRoomSignedOut ? 'no account is linked. Sign in there first.' : 'no answer. Try again later.'}`);
  }
  draw();
}

/**
 * Two contacts are the same if name, numbers and addresses match apart from capitals and outer
 * spaces. Ann Lee with the number 555 and no email gives "ann lee::555::". Numbers are compared as
 * written and in their order, so "5 55" would be another contact.
 */
export const syncKey = ({ name, tel, email }: SyncedContact) =>
  [name, tel.join('|'), email.join('|')].map((part) => part.toLowerCase().trim()).join('::');

/** Stored contacts stay as they are; those that are new come behind them. */
export function mergeContacts(stored: SyncedContact[], picked: SyncedContact[]): SyncedContact[] {
  const known = new Set(stored.map(syncKey));
  const news = picked.filter((contact) => {
    const key = syncKey(contact);
    const isNew = !known.has(key);
    // Adding each key while filtering also drops duplicates within the picked ones; the first of
    // them stays.
    known.add(key);
    // Four colons are the key of a contact with no name, number or email, which isn't worth
    // keeping.
    return isNew && key !== '::::';
  });
  return [...stored, ...news];
}

/** How many there are, and in which `manner`. */
function keepContacts(manner: string, lastSync = statusOf('contacts').lastSync): void {
  // Counts what is stored, not what was just picked, so new contacts have to be stored before this
  // is called.
  const count = syncedContacts().length;
  keepStatus('contacts', { connected: count > 0, lastSync, providerUser: 'Phone Contacts', note: `${count} ${manner}` });
}

async function addContacts(): Promise<void> {
  const picker = contactPicker();
  if (!picker) {
    toast('Contacts unavailable in this browser');
    return;
  }
  toast('Select contacts to add…');
  try {
    // Browsers open the picker only in answer to a tap, so nothing may be awaited between the tap
    // and this call.
    const picked = await picker.select(['name', 'tel', 'email'], { multiple: true });
    if (!picked?.length) {
      toast('No contacts selected');
      return;
    }
    const syncedAt = new Date().toISOString();
    // The picker gives lists, and a name can have several entries: they are joined with spaces
    // into one text.
    const fresh = picked.map(({ name = [], tel = [], email = [] }) => ({ name: name.join(' '), tel, email, syncedAt }));
    const merged = mergeContacts(syncedContacts(), fresh);
    // Thrown before the status is written, so a failed save doesn't count as a sync.
    if (!storeSyncedContacts(merged)) throw new Error('no room');
    keepContacts('selected contact(s)', syncedAt);
    toast(`Contacts saved: ${merged.length}`);
    kt2().contactsRefresh?.();
  } catch (error) {
    console.warn('[Sync]', error);
    toast('Contacts sync cancelled');
  }
  draw();
}

/** Contacts may come from other screens, too. */
function noteContacts(): void {
  // Only a driver's explicit off is respected here. With contacts stored and no choice made yet,
  // the source is switched on.
  if (!syncedContacts().length || sources()['contacts'] === false) return;
  switchSource('contacts', true);
  keepContacts('selected contact(s)');
}

/**
 * A source without an entry has a switch that is remembered, but no work follows.
 */
const WORK: Record<string, () => Promise<void>> = { korvel_room: connectRoom, contacts: addContacts };

/** A tap beside the switch syncs, again if need be. */
function syncCard(card: Element): void {
  const source = card.querySelector<HTMLInputElement>('input[data-sync-source]')?.dataset['syncSource'] ?? '';
  const work = WORK[source];
  if (!work) return;
  // Stored and drawn before the work begins, so the switch answers at once; it stays on even if
  // the sync fails.
  switchSource(source, true);
  draw();
  void work();
}

function onChange({ target }: Event): void {
  if (!(target instanceof HTMLInputElement) || !target.dataset['syncSource']) return;
  const { syncSource: source } = target.dataset;
  const name = target.closest('.kt-sync-card')?.querySelector('.kt-sync-name')?.textContent?.trim() || 'Sync source';
  switchSource(source, target.checked);
  toast(`${target.checked ? 'Enabled' : 'Disabled'}: ${name}`);
  draw();
  // Switching off deletes nothing: the contacts stay stored, and only their note changes.
  if (target.checked) void WORK[source]?.();
  else if (source === 'contacts') keepContacts('saved contact(s), sync disabled');
}

function open(): void {
  const panel = byId('kt-sync-center');
  if (!panel) toast('Sync Center unavailable');
  panel?.classList.add('active');
  noteContacts();
  draw();
}

function close(): void {
  // Whoever closes the panel no longer waits to come back to it.
  isSigningIn = false;
  byId('kt-sync-center')?.classList.remove('active');
}

/** Which sources the driver's account takes part in, and when they were last synced. */
export function installSyncCenter(): void {
  provide({ openSyncCenter: open, closeSyncCenter: close });
  document.addEventListener('change', onChange, true);
  document.addEventListener(
    'click',
    (event) => {
      const tapped = (actions: string) => event.target instanceof Element && event.target.closest(actions);
      if (tapped('[data-action="sync-close"], #kt-sync-center [data-back]')) close();
      // A tap on the label flips the switch and arrives as a change event. Taking it here as well
      // would start the work twice.
      const card = tapped('.kt-sync-card label') ? null : tapped('.kt-sync-card');
      if (card) syncCard(card);
      if (!tapped('[data-action="setting-account"], [data-action="profile-account"]')) return;
      event.preventDefault();
      event.stopPropagation();
      open();
    },
    true,
  );
  window.addEventListener('kt-contacts-synced', () => keepStatus('contacts', { lastSync: new Date().toISOString() }));
  whenReady(draw);
  // Entries may still come into the phone's history until then.
  window.addEventListener('pagehide', () => isSigningIn && leavePage(SIGNING_IN, true));
  // The pageshow event also comes when the browser brings the page back from its back/forward
  // cache, where scripts don't run anew.
  window.addEventListener('pageshow', goOn);
}
