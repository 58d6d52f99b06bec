import '../social/passphrase-overlay.css';
import './save-place.css';
import { html, render } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { askAsDriver } from '../../browser/driver-requests.ts';
import { kt2 } from '../../browser/kt2.ts';

const OVERLAY = 'kt-save-place-overlay';
const ICONS = ['🏠', '💼', '⭐', '📍', '🏋️', '🛒', '🏥', '🏫', '🍕', '⛽'];
/** There is one of each, and the Eye finds them by that. */
const TYPES: Record<string, 'saveHome' | 'saveWork'> = { home: 'saveHome', work: 'saveWork' };

const read = () => kt2().store?.getPlaces() ?? [];

function clear(): void {
  for (const { id } of read()) kt2().store?.removePlace(id);
}

/** The first of the list is the newest. */
function write(places: unknown): void {
  clear();
  if (Array.isArray(places)) for (const place of places.toReversed()) kt2().store?.savePlace(place);
}

function open(): void {
  byId(OVERLAY)?.remove();
  const overlay = Object.assign(document.createElement('section'), { id: OVERLAY, className: 'kt-pass-overlay' });
  let chosen = ICONS[0]!;
  let error = '';

  const save = () => {
    const [name = '', address = ''] = ['kt-sp-name', 'kt-sp-addr'].map((id) => byId<HTMLInputElement>(id)?.value.trim());
    if (!name) {
      error = 'Enter a place name.';
      draw();
      return;
    }
    const { store, profile } = kt2();
    if (!store?.[TYPES[name.toLowerCase()] ?? 'savePlace']({ name, address, icon: chosen })) {
      error = "The phone couldn't keep the place.";
      draw();
      return;
    }
    // The driver's other phones show them, too.
    askAsDriver('user/saved-places', { body: { places: read() } }).catch(() => {});
    overlay.remove();
    if (profile) profile.loaded = false;
    profile?.load?.();
    kt2().hudShowToast?.(`✓ ${name} saved`);
  };
  const icon = (sign: string) => html`
    <button class="kt-sp-icon" data-icon=${sign} aria-pressed=${sign === chosen} @click=${() => {
      chosen = sign;
      draw();
    }}>${sign}</button>
  `;
  const draw = () =>
    render(
      html`
        <h2>📍 Save a Place</h2>
        <label>Place name<input id="kt-sp-name" placeholder="e.g. Home, Work, Gym" /></label>
        <label>Address or note<input id="kt-sp-addr" placeholder="123 Main St or leave blank" /></label>
        <div id="kt-sp-icons">${ICONS.map(icon)}</div>
        <p id="kt-sp-err" class="kt-pass-error" role="alert">${error}</p>
        <button id="kt-sp-save" class="kt-button" @click=${save}>Save Place</button>
        <button id="kt-sp-cancel" class="kt-button quiet" data-back @click=${() => overlay.remove()}>Cancel</button>
      `,
      overlay,
    );
  draw();
  document.body.append(overlay);
}

/** Keeps a place by its name, before the driver has ever searched for it. */
export function installSavePlace(): void {
  kt2().profileSavedPlaces = { read, write, add: open, clear };
  document.addEventListener(
    'click',
    (event) => {
      if (!(event.target instanceof Element) || !event.target.closest('[data-action="profile-edit"], [data-action="setting-saved-places"]')) return;
      event.preventDefault();
      event.stopPropagation();
      open();
    },
    true,
  );
}
