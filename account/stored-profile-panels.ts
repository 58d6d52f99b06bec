/*
 * Wires the dialogs for preferences, vehicles and abilities. The two lists are drawn from a bridge
 * on `window` that may turn up late: calls before that do nothing or draw an empty list, and its
 * ready event draws both. After each change a list is drawn anew, because its handlers hold the
 * values they were drawn with. Preferences go through `KTProfile` and `KTData`, which are looked
 * up only when something is tapped or closed.
 */
import { html, nothing, render } from 'lit-html';
import { byId } from '../browser/dom.ts';
import type { ShellRecord } from '../lib/shell-records.ts';
import { emptyText } from '../ui/empty-text.ts';
import { paintSwitch } from '../ui/switch.ts';
import type { BridgeVehicle } from './eye-shell-bridge.ts';

const bridge = () => window.KTKorvelEyeShellBridge;
const panel = (id: string) => byId<HTMLDialogElement>(id)!;
const filled = (...parts: unknown[]) => parts.filter(Boolean);

function renderVehicles(): void {
  const garage = bridge()?.getGarage();
  // Without the bridge the list is left alone; "no vehicles" is said only when the garage is known
  // to be empty.
  if (!garage) return;
  const active = bridge()!.getActiveVehicle();
  render(garage.length ? garage.map((vehicle) => vehicleCard(vehicle, vehicle.id === active?.id)) : NO_VEHICLE, byId('vehicleList')!);
}

const NO_VEHICLE = emptyText('No vehicles added yet. Add your first car below.');

function vehicleCard({ id, nickname, year, make, model, color }: BridgeVehicle, isActive: boolean) {
  const choose = () => {
    if (!isActive) bridge()!.setActiveVehicle(id);
    renderVehicles();
  };
  // Empty parts drop out of both lines. The color counts for the second line only, so a vehicle
  // with nothing but a color is headed 'Vehicle'.
  return html`<div class="kt-card">
    <strong>${nickname || filled(year, make, model).join(' ') || 'Vehicle'}</strong> ${isActive ? html`<b class="kt-badge">ACTIVE</b>` : nothing}
    <p>${filled(year, make, model, color).join(' · ') || 'Vehicle details not completed'}</p>
    <button class="kt-button ${isActive ? '' : 'quiet'}" @click=${choose}>${isActive ? 'Current Vehicle' : 'Set Active'}</button>
  </div>`;
}

function renderAbilities(): void {
  const abilities = Object.entries(bridge()?.getEyePermissions() ?? {});
  const rows = abilities.map(([key, { label, enabled }]) => {
    const change = () => {
      // `enabled` is the state at the time of drawing. Without the new drawing that follows, a
      // second tap would send the same value again.
      bridge()!.setEyePermission(key, !enabled);
      renderAbilities();
    };
    return html`<button class="kt-switch-row ${enabled ? 'on' : ''}" role="switch" aria-checked=${enabled} @click=${change}>
      <span>${label}</span><i></i>
    </button>`;
  });
  render(rows, byId('abilityList')!);
}

/** The full-screen panels of the stored profile: settings, garage and what the Eye may do. */
export function installProfilePanels(): void {
  for (const button of document.querySelectorAll('[data-close]')) button.addEventListener('click', () => button.closest('dialog')!.close());
  // A click on the backdrop has the dialog itself as its target, while one on its content has an
  // element inside.
  for (const dialog of document.querySelectorAll('dialog')) dialog.addEventListener('click', ({ target }) => target === dialog && dialog.close());
  window.addEventListener('kt-eye-shell-bridge-ready', () => {
    renderVehicles();
    renderAbilities();
  });

  const settings = panel('kt-settings-panel');
  byId('openSettings')!.addEventListener('click', () => settings.showModal());
  // The close event comes after the button, the backdrop and the Escape key alike, so each way out
  // saves.
  settings.addEventListener('close', () => window.KTProfile?.savePreferences());
  for (const row of document.querySelectorAll<HTMLElement>('[data-preference]')) {
    row.addEventListener('click', () => {
      // Painting has to come first: `savePreferences` reads the states from the rows' `on`
      // classes.
      paintSwitch(row, !row.classList.contains('on'));
      window.KTProfile?.savePreferences();
    });
  }
  const units = document.querySelectorAll<HTMLElement>('[data-units]');
  for (const choice of units) {
    choice.addEventListener('click', () => {
      for (const other of units) other.classList.toggle('active', other === choice);
      // The units have no switch row for `savePreferences` to collect, so they are laid over the
      // stored preferences here, and the others stay.
      const preferences = { ...window.KTData!.getPreferences(), units: choice.dataset['units'] };
      window.KTData!.savePreferences(preferences as ShellRecord<'preferences'>);
    });
  }

  byId('openGarage')!.addEventListener('click', () => panel('kt-car-garage-panel').showModal());
  byId('addVehicle')!.addEventListener('submit', (event) => {
    event.preventDefault();
    const form = event.target as HTMLFormElement;
    const added = bridge()?.addVehicle(Object.fromEntries(new FormData(form)));
    // With no bridge there to take the vehicle, the form keeps what was typed.
    if (!added) return;
    if (!added.ok) alert('You can add up to 5 vehicles.');
    form.reset();
    renderVehicles();
  });

  const abilities = panel('kt-eye-settings-panel');
  byId('openAbilities')!.addEventListener('click', () => {
    renderAbilities();
    abilities.showModal();
  });
  // Whichever way the abilities are closed, the driver lands in the settings again.
  abilities.addEventListener('close', () => settings.showModal());
}
