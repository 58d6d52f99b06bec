import './vehicle-profile.css';
import { html, nothing, type TemplateResult } from 'lit-html';
import { storedDeviceId } from '../../browser/records/device-id.ts';
import { showFailure } from '../../ui/toast.ts';
import { chooseVehicle, loadGarage, saveVehicle } from './garage-service.ts';
import { type GarageVehicle, madeNameOf } from './vehicle.ts';
import { type Edit, sayGone } from './vehicle-form.ts';

/** Phones without an identity use this one, if the build names it. */
export const deviceId = () => storedDeviceId() || import.meta.env.KT_TEST_DEVICE_ID || null;

declare global {
  interface ImportMetaEnv {
    readonly KT_TEST_DEVICE_ID?: string;
  }
}

export interface LoadedGarage {
  vehicles: GarageVehicle[];
  activeId: string;
}

/** The garage, or null when it can't be had: nothing may be saved over a list that nobody has seen. */
export async function fetchGarage(): Promise<LoadedGarage | null> {
  const id = deviceId();
  const reply = id ? await loadGarage(id) : null;
  if (!reply?.ok || !reply.vehicles) return null;
  const { vehicles, activeGarageVehicleId } = reply;
  return { vehicles, activeId: activeGarageVehicleId || vehicles[0]?.vehicleId || '' };
}

/** Of an empty garage's first vehicle. Fixed as the page opens: saved again after silence, it is the same one. */
const FIRST_ID = `veh_${Date.now()}`;
export const orFirst = (vehicle: GarageVehicle | undefined) => ({ vehicleId: vehicle?.vehicleId ?? FIRST_ID, isNew: !vehicle });

/** Answers whether the garage is done with it; until then a sheet stays open with what was typed. */
export async function saveProfile(edit: Edit, sayUnsaved: (error?: string) => void): Promise<boolean> {
  const { ok, error, isGone } = await saveVehicle(edit, deviceId());
  if (!ok && !isGone) {
    sayUnsaved(error);
    return false;
  }
  document.querySelector<HTMLDialogElement>('dialog[open]')?.close();
  if (isGone) sayGone();
  return true;
}

/** Lets nobody save again before the garage has answered. */
export function onSave(form: HTMLFormElement, save: () => Promise<unknown>): void {
  form.addEventListener('submit', async (event) => {
    event.preventDefault();
    const button = form.querySelector<HTMLButtonElement>('.kt-button')!;
    button.disabled = true;
    await save().finally(() => (button.disabled = false));
  });
}

/** Nothing is edited that nobody has seen: its empty fields would be laid over the vehicle. */
export const sayUnseen = () => showFailure("Your garage can't be loaded right now.");

/** Model names have hyphens, and break at them only where one is longer than a line. */
const wholeWords = (name: string) => name.split(' ').map((word) => html`<span>${word}</span> `);

interface Tile {
  icon: string;
  name: string;
  line: string;
  open: () => void;
}

export interface VehicleProfile {
  vehicle: GarageVehicle | undefined;
  picture?: string;
  health: number | null;
  badge?: string;
  tiles: Tile[];
  stats: Record<string, string>;
  others: GarageVehicle[];
  /** What the others are called when nothing is known of them. */
  unnamed: { name: string; nickname: string };
  openPicture: () => void;
  openMain: () => void;
  save: () => void;
  reload: () => void;
}

/** One vehicle at a time, with its health, six groups of details and four figures. */
export function vehicleProfile(profile: VehicleProfile): TemplateResult {
  const { vehicle, picture, health, badge, tiles, stats, others, unnamed } = profile;
  const activate = async (vehicleId: string) => {
    await chooseVehicle(vehicleId, deviceId());
    profile.reload();
  };
  return html`
    <section class="kt-card kt-vehicle">
      <button class="kt-vehicle-frame" aria-label="Edit" @click=${profile.openPicture}>
        ${picture ? html`<img src=${picture} alt="" />` : '🚗'}<span>✎</span>
      </button>
      <button class="kt-vehicle-names" @click=${profile.openMain}>
        <small>KORVEL GARAGE</small>
        <strong>${wholeWords((vehicle && madeNameOf(vehicle)) || 'Vehicle Profile')}</strong>
        ${vehicle?.['nickname'] || 'Tap to add nickname'}
        <b>VEHICLE HEALTH ${health ?? '--'}%</b>
        ${badge ?? nothing}
      </button>
      <span class="kt-vehicle-shield"><span aria-hidden="true">🛡️</span>Active<br />Vehicle</span>
      <div class="kt-progress"><i style="width: ${health ?? 8}%"></i></div>
    </section>
    <div class="kt-pairs kt-vehicle-tiles">
      ${tiles.map(
        ({ icon, name, line, open }) =>
          html`<button class="kt-tile" @click=${open}><span aria-hidden="true">${icon}</span><strong>${name}</strong>${line}</button>`,
      )}
    </div>
    <dl class="kt-card kt-vehicle-figures">${Object.entries(stats).map(([name, value]) => html`<div><dt>${name}</dt><dd>${value}</dd></div>`)}</dl>
    <button class="kt-button" @click=${profile.save}>Add / Save Vehicle</button>
    <section class="kt-section">
      <div class="kt-section-head"><h2>MY GARAGE</h2></div>
      ${others.length
        ? others.map(
            (other) =>
              html`<div class="kt-list-item">
                <span class="kt-list-icon" aria-hidden="true">🚗</span>
                <span class="kt-list-body">
                  <span class="kt-list-name">${madeNameOf(other) || unnamed.name}</span>
                  <span class="kt-list-meta">${other['nickname'] || unnamed.nickname}</span>
                </span>
                <button class="kt-text-button" @click=${() => activate(other.vehicleId)}>Set Active</button>
              </div>`,
          )
        : html`<p class="kt-empty-text">No other vehicles yet.</p>`}
    </section>
  `;
}
