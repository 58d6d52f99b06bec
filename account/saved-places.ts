import './saved-places.css';
import { html, nothing, render } from 'lit-html';
import { byId } from '../browser/dom.ts';
import { whenReady } from '../browser/ready.ts';
import { storedDeviceId } from '../browser/records/device-id.ts';
import { askJson } from '../browser/requests.ts';
import { whenBack } from '../browser/when-back.ts';
import { showFailure } from '../ui/toast.ts';

const PATH = '/api/korvel-tambo/saved-places';

const FIXED_PLACES = [
  { type: 'home', label: 'Home', placeholder: 'Set home address', icon: '🏠' },
  { type: 'work', label: 'Work', placeholder: 'Set work address', icon: '💼' },
  { type: 'family', label: 'Family', placeholder: 'Set family address', icon: '👥' },
  { type: 'gym', label: 'Gym', placeholder: 'Set gym address', icon: '🏆' },
] as const;

type FixedPlace = (typeof FIXED_PLACES)[number];

interface SavedPlace {
  type: string;
  address?: string;
}

interface Reply {
  ok?: boolean;
  places?: SavedPlace[];
}

/** As the backend last told, or null before it did. */
let places: SavedPlace[] | null = null;
/** What was typed and couldn't be saved, by type, for the next try. */
const unsaved = new Map<string, string>();

/** The driver's four places, each an address that only the backend keeps. */
export function installSavedPlaces(): void {
  const load = () => {
    if (deviceId()) void loadSavedPlaces();
  };
  whenReady(load);
  whenBack(load);
}

const deviceId = () => storedDeviceId() ?? '';
const query = () => `deviceId=${encodeURIComponent(deviceId())}`;

/** Null where there was no answer. */
const ask = (...asking: Parameters<typeof askJson>) => askJson<Reply | null>(...asking).catch(() => null);

async function loadSavedPlaces(): Promise<void> {
  if (!byId('savedPlacesGrid')) return;
  const reply = await ask(`${PATH}/list?${query()}`);
  if (reply?.ok) places = reply.places ?? [];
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
      ? html`<button class="kt-tile-corner kt-place-remove" aria-label="Remove ${label}" @click=${() => deleteSavedPlace(type)}>×</button>`
      : nothing}
  </div>`;
}

async function openSavedPlaceEdit({ type, label }: FixedPlace): Promise<void> {
  // An empty box in place of an unknown address would erase it with the next tap.
  if (!places) await loadSavedPlaces();
  if (!places) return showFailure(`No connection right now. Tap ${label} to try again.`);
  const address = prompt(`Set ${label} address:`, unsaved.get(type) ?? savedAs(type)?.address ?? '')?.trim();
  if (!address) {
    unsaved.delete(type);
    // Whoever empties the box wants the place gone.
    if (address === '' && savedAs(type)?.address) await deleteSavedPlace(type);
    return;
  }
  const reply = await ask(`${PATH}/save`, { body: { deviceId: deviceId(), place: { type, label, address } } });
  if (!reply?.ok) {
    unsaved.set(type, address);
    return showFailure(`${label} not saved. Tap it to try again.`);
  }
  unsaved.delete(type);
  places = [{ type, address }, ...placesBut(type)];
  renderSavedPlaces();
  await loadSavedPlaces();
}

async function deleteSavedPlace(type: string): Promise<void> {
  if (!confirm(`Remove ${type} address?`)) return;
  const reply = await ask(`${PATH}/${encodeURIComponent(type)}?${query()}`, { method: 'DELETE' });
  if (!reply?.ok) return showFailure('Not removed. Try again.');
  places = placesBut(type);
  await loadSavedPlaces();
}
