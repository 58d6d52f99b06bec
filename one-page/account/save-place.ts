/*
 * Lets the driver add, correct or remove a saved place in an overlay drawn over the page. Saving
 * goes to the phone's store first; the position is then looked up in the background, and the
 * driver is asked if the result isn't certain. The same list can be read and replaced as a whole
 * through the KT2 object.
 */
import '../social/passphrase-overlay.css';
import './save-place.css';
import { html, render } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { findAddress } from '../../browser/find-address.ts';
import { kt2 } from '../../browser/kt2.ts';
import type { SavedPlace } from '../../browser/records/one-page-lists.ts';
import { askWhich, keepPosition } from '../../browser/records/place-position.ts';
import { driverPlace } from '../../browser/weak-signal.ts';
import { own } from '../../lib/own.ts';
import { lacksAddress, whereItWas, wordsFor } from '../../lib/places/saved-address.ts';

const OVERLAY = 'kt-save-place-overlay';
const ICONS = ['🏠', '💼', '⭐', '📍', '🏋️', '🛒', '🏥', '🏫', '🍕', '⛽'];
/** A driver has one Home and one Work, and the Eye finds them by their type. */
const TYPES: Record<string, 'saveHome' | 'saveWork'> = { home: 'saveHome', work: 'saveWork' };

const read = () => kt2().store?.getPlaces() ?? [];

function clear(): void {
  for (const { id } of read()) kt2().store?.removePlace(id);
}

/** The first of the list is the newest. */
function write(places: unknown): void {
  clear();
  // Saved from last to first, so that of [A, B] the place A is saved last and is again the newest.
  if (Array.isArray(places)) for (const place of places.toReversed()) kt2().store?.savePlace(place);
}

/** What is put in place of another stands where that stood, unless it is of another kind. */
function keep(fields: Pick<SavedPlace, 'name' | 'address' | 'icon'>, old?: SavedPlace): boolean {
  const { store } = kt2();
  // The name alone decides: "HOME" becomes "home" and goes to saveHome, whatever icon was chosen.
  const fixed = own(TYPES, fields.name.toLowerCase());
  const isSameKind = old && !fixed && !Object.hasOwn(TYPES, old.type);
  // Only a place of the same kind inherits the old fields, its id among them. The position is
  // cleared before whereItWas can put it back, so a changed address doesn't keep old coordinates
  // by accident.
  const place = store?.[fixed ?? 'savePlace']({ ...(isSameKind && old), lat: null, lng: null, ...whereItWas(fields, old) });
  // Renaming Gym to Work saves a new place, so the old one must go. This waits for the save to
  // succeed; a failure leaves the old place untouched.
  if (place && old && place.id !== old.id) store?.removePlace(old.id);
  // Not awaited: the overlay can close while the search is still running.
  if (place && !place.lat && !lacksAddress(place)) void locate(place);
  return Boolean(place);
}

/** From now on it leads there from anywhere. Without a connection the driver is asked when they go there. */
async function locate(place: SavedPlace): Promise<void> {
  const from = driverPlace();
  // With no position to search from, or a failed search, the list is empty and askWhich gets no
  // suggestions.
  const found = from?.lat ? await findAddress(wordsFor(place), from).catch(() => []) : [];
  if (found[0]?.isSure) await keepPosition(place, found[0]);
  else askWhich(place, found.filter(({ isNamed }) => isNamed));
}

/** To correct or remove a place, or to add one. */
export function openPlace(old?: SavedPlace): void {
  // An overlay left open would have the same ids, and save would read its fields.
  byId(OVERLAY)?.remove();
  const overlay = Object.assign(document.createElement('section'), { id: OVERLAY, className: 'kt-pass-overlay' });
  let chosen = old?.icon ?? ICONS[0]!;
  let error = '';

  const save = () => {
    const [name = '', address = ''] = ['kt-sp-name', 'kt-sp-addr'].map((id) => byId<HTMLInputElement>(id)?.value.trim());
    if (!name) {
      error = 'Enter a place name.';
      draw();
      return;
    }
    if (!keep({ name, address, icon: chosen }, old)) {
      error = "Your phone couldn't save the place.";
      draw();
      return;
    }
    overlay.remove();
    kt2().hudShowToast?.(`✓ ${name} saved`);
  };
  const remove = ({ id, name }: SavedPlace) => {
    kt2().store?.removePlace(id);
    overlay.remove();
    kt2().hudShowToast?.(`${name} removed`);
  };
  const icon = (sign: string) => html`
    <button class="kt-sp-icon" data-icon=${sign} aria-pressed=${sign === chosen} @click=${() => {
      chosen = sign;
      draw();
    }}>${sign}</button>
  `;
  // Drawing again keeps what was typed: lit-html touches only values that differ from its last
  // render, and the old name and address stay the same.
  const draw = () =>
    render(
      html`
        <h2>📍 Save a Place</h2>
        <label>Place name<input id="kt-sp-name" placeholder="e.g. Home, Work, Gym" value=${old?.name ?? ''} /></label>
        <label>Address or note<input id="kt-sp-addr" placeholder="123 Main St or leave blank" value=${old?.address ?? ''} /></label>
        <div id="kt-sp-icons">${ICONS.map(icon)}</div>
        <p id="kt-sp-err" class="kt-pass-error" role="alert">${error}</p>
        <button id="kt-sp-save" class="kt-button" @click=${save}>Save Place</button>
        ${old && html`<button id="kt-sp-remove" class="kt-button quiet" @click=${() => remove(old)}>Remove Place</button>`}
        <button id="kt-sp-cancel" class="kt-button quiet" data-back @click=${() => overlay.remove()}>Cancel</button>
      `,
      overlay,
    );
  draw();
  document.body.append(overlay);
}

/** Keeps a place by its name, before the driver has ever searched for it. */
export function installSavePlace(): void {
  kt2().profileSavedPlaces = { read, write, add: () => openPlace(), clear };
  // Listens in the capture phase and stops the event there, so handlers on the elements below
  // don't act on the same click.
  document.addEventListener(
    'click',
    (event) => {
      if (!(event.target instanceof Element) || !event.target.closest('[data-action="profile-edit"], [data-action="setting-saved-places"]')) return;
      event.preventDefault();
      event.stopPropagation();
      openPlace();
    },
    true,
  );
}
