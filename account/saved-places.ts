/*
 * Shows four fixed places as cards and lets the driver set, change or remove each address. The
 * cards are drawn from one shared list, which a load replaces with the backend's answer. An edit
 * first changes the list and redraws, then sends the waiting change and loads again, so that the
 * backend's version has the last word. If an address comes back without a position and the answer
 * offers candidates, the driver is asked which one is meant.
 */
import './saved-places.css';
import { html, nothing, render } from 'lit-html';
import { byId } from '../browser/dom.ts';
import { storedPosition } from '../browser/position.ts';
import { whenReady } from '../browser/page/ready.ts';
import { storedDeviceId } from '../browser/records/device-id.ts';
import { changeProfilePlace, type KeptPlace, profilePagePlaces } from '../browser/records/fixed-places.ts';
import { askWhich } from '../browser/records/place-position.ts';
import { seenByDrivePage } from '../browser/records/runtime-state.ts';
import { sentLater } from '../browser/records/outbox.ts';
import { sendSoon, sendWaiting } from '../browser/records/send-outbox.ts';
import { whenBack } from '../browser/page/when-back.ts';
import { placePosition } from '../lib/places/place-position.ts';
import type { Whereabouts } from '../lib/places/saved-address.ts';
import { showFailure, showToast } from '../ui/toast.ts';

/**
 * Each `type` is the key that matches a card to its entry in the loaded list, and it also goes
 * into the card's class and element id.
 */
const FIXED_PLACES = [
  { type: 'home', label: 'Home', placeholder: 'Set home address', icon: '🏠' },
  { type: 'work', label: 'Work', placeholder: 'Set work address', icon: '💼' },
  { type: 'family', label: 'Family', placeholder: 'Set family address', icon: '👥' },
  { type: 'gym', label: 'Gym', placeholder: 'Set gym address', icon: '🏆' },
] as const;

type FixedPlace = (typeof FIXED_PLACES)[number];

/** As the backend last told, or null before it did. */
let places: KeptPlace[] | null = null;

/** The driver's four places, each an address that only the backend keeps. */
export function installSavedPlaces(): void {
  const load = () => {
    if (storedDeviceId()) void loadSavedPlaces();
  };
  whenReady(load);
  whenBack(load);
}

async function loadSavedPlaces(): Promise<void> {
  if (!byId('savedPlacesGrid')) return;
  // A failed load keeps the earlier list. Before the first success that is null, which the cards
  // show as a missing connection and not as unset places.
  places = await profilePagePlaces().catch(() => places);
  renderSavedPlaces();
}

function renderSavedPlaces(): void {
  const grid = byId('savedPlacesGrid');
  if (grid) render(FIXED_PLACES.map(placeCard), grid);
}

const savedAs = (type: string) => places?.find((place) => place.type === type);
const placesBut = (type: string) => (places ?? []).filter((place) => place.type !== type);

function placeCard(place: FixedPlace) {
  const { type, label, placeholder, icon } = place;
  const saved = savedAs(type);
  return html`<div class="kt-place">
    <button class="kt-tile kt-place-edit" @click=${() => openSavedPlaceEdit(place)}>
      <span class="kt-list-icon ${type}" aria-hidden="true">${icon}</span>
      <strong>${label}${type === 'home' ? ' ⭐' : ''}</strong>
      <span id="placeAddr_${type}" class="kt-place-address">${places ? saved?.address || placeholder : 'No connection right now'}</span>
    </button>
    ${saved
      ? html`<button class="kt-tile-corner kt-place-remove" aria-label="Remove ${label}" @click=${() => deleteSavedPlace(type, label)}>×</button>`
      : nothing}
  </div>`;
}

async function openSavedPlaceEdit({ type, label }: FixedPlace): Promise<void> {
  // An empty box in place of an unknown address would erase it with the next tap.
  if (!places) await loadSavedPlaces();
  if (!places) return showFailure(`No connection right now. Tap ${label} to try again.`);
  // Cancelling the prompt gives undefined, which does nothing, while an emptied box gives an empty
  // string, which leads to removal. Spaces alone are trimmed to that as well.
  const address = prompt(`Set ${label} address:`, savedAs(type)?.address ?? '')?.trim();
  if (address) await keep(type, label, address);
  // Whoever empties the box wants the place gone.
  else if (address === '' && savedAs(type)?.address) await deleteSavedPlace(type, label);
}

async function deleteSavedPlace(type: string, label: string): Promise<void> {
  // Removal goes the same way as saving, with null as the address.
  if (confirm(`Remove ${type} address?`)) await keep(type, label, null);
}

/** From here the address is looked up. */
function whereSeen(): Whereabouts | null {
  // Time and accuracy are split off before the position is worked out and put back afterwards. The
  // drive page's position, if there is one, goes first.
  const { ts, accuracy, ...stored } = storedPosition() ?? {};
  const place = placePosition(stored);
  return seenByDrivePage() ?? (place && { ...place, ts, accuracy });
}

/** Shown at once, and sent as soon as there is a connection. */
async function keep(type: string, label: string, address: string | null): Promise<void> {
  const old = savedAs(type);
  // Saving the same text again for a place that already has a position passes no whereabouts
  // along; a new or changed address does.
  const isKnown = Boolean(old?.lat) && old?.address === address;
  changeProfilePlace(type, { label, address, from: isKnown ? null : whereSeen() });
  // The old entry of this type is dropped and the new one put in front without a position: with
  // home and gym stored, saving gym gives gym, home, and removing gym leaves home.
  places = [...(address ? [{ type, address }] : []), ...placesBut(type)];
  renderSavedPlaces();
  const what = address ? 'saved' : 'removed';
  try {
    const answer = await sendWaiting('profile place', type);
    // The one-page app's list has it as well.
    sendSoon('places');
    if (!answer?.ok) showFailure(`${label} not ${what}. Try again.`);
    // From here the list holds what the backend has, or the edited list if loading fails.
    await loadSavedPlaces();
    const place = savedAs(type);
    // Asks only when the place still has the address just written and no position, so a removed or
    // since changed place raises no question.
    const isOpen = place?.address === address && !place?.lat;
    const found = isOpen && answer?.maybe ? askWhich({ type, label, address }, answer.maybe) : null;
    if (!found) return;
    places = [{ type, address: found.written, lat: found.lat, lng: found.lng }, ...placesBut(type)];
    renderSavedPlaces();
  } catch {
    // A send that throws leaves the edited card in view and tells the driver that the change will
    // follow.
    showToast(sentLater(`${label} will be ${what} later.`), { ms: 4000 });
  }
}
