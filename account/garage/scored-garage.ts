/*
 * Draws one vehicle of the garage as a profile with a completeness score and lets the driver edit
 * it in a sheet. A load fills the shared garage, and drawing reads only from there. Opening the
 * sheet fills the form from the active vehicle and starts a watch on it; a submit sends what that
 * watch reports, and once the garage is done with it, everything is loaded and drawn again.
 */
import { render } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { openSheet } from '../../ui/sheet.ts';
import { showFailure } from '../../ui/toast.ts';
import { completenessOf, type GarageVehicle, knownNumber, rangeOf, shownNumber } from './vehicle.ts';
import { type Edit, watchForm } from './vehicle-form.ts';
import { fetchGarage, type LoadedGarage, onSave, orFirst, saveProfile, sayUnseen, vehicleProfile } from './vehicle-profile.ts';

/** None before a good load. */
let garage: LoadedGarage | null = null;

/**
 * An activeId that matches nothing falls back to the first vehicle; an empty garage gives
 * undefined.
 */
const activeOf = ({ vehicles, activeId }: LoadedGarage) => vehicles.find(({ vehicleId }) => vehicleId === activeId) ?? vehicles[0];

const sheet = () => byId<HTMLDialogElement>('vehicleSheet')!;
const form = () => byId<HTMLFormElement>('vehicleForm')!;
let edit: () => Edit;

async function openVehicle(): Promise<void> {
  if (!garage) await load();
  if (!garage) return sayUnseen();
  const vehicle = activeOf(garage);
  for (const field of form().querySelectorAll<HTMLInputElement>('[name]')) field.value = String(vehicle?.[field.name] ?? '');
  // The watch takes its starting values at this call, so the fields must be filled before it, or
  // the filled-in values would count as changes.
  edit = watchForm(form(), orFirst(vehicle), (text) => text.trim());
  openSheet(sheet());
}

async function load(): Promise<void> {
  // A failed reload keeps the last good garage on the page.
  garage = (await fetchGarage()) ?? garage;
  renderScored();
}

function renderScored(): void {
  const vehicle = garage ? activeOf(garage) : undefined;
  const { fuelLevel, tankSize, avgMpg, odometer, nextOilMileage, notes } = vehicle ?? ({} as GarageVehicle);
  const [next, now] = [knownNumber(nextOilMileage), knownNumber(odometer)];
  // A tank of 18, 75 per cent full, at 22 miles per gallon gives 297.
  const range = rangeOf(knownNumber(tankSize), knownNumber(fuelLevel), knownNumber(avgMpg));
  // False, undefined and empty lines all become the prompt, so a tile can pass its condition with
  // &&.
  const tile = (icon: string, name: string, line: string | false | undefined = '') => ({ icon, name, line: line || 'Tap to add', open: openVehicle });
  render(
    vehicleProfile({
      vehicle,
      health: garage && completenessOf(vehicle),
      tiles: [
        tile('🔧', 'Service', next !== null && `Oil at ${shownNumber(nextOilMileage)}`),
        tile('⛽', 'Fuel', Boolean(fuelLevel) && `${fuelLevel}% fuel`),
        tile('📅', 'Appointments'),
        tile('🧾', 'Insurance'),
        tile('💵', 'Expenses'),
        tile('📁', 'Records', Boolean(notes) && 'Notes saved'),
      ],
      stats: {
        Fuel: fuelLevel ? `${fuelLevel}%` : '--',
        Miles: shownNumber(odometer),
        Oil: shownNumber(next === null || now === null ? null : Math.max(0, next - now)),
        Range: range === null ? '--' : String(range),
      },
      others: garage?.vehicles.filter((other) => other !== vehicle) ?? [],
      unnamed: { name: 'Vehicle', nickname: 'Vehicle profile' },
      openPicture: openVehicle,
      openMain: openVehicle,
      save: openVehicle,
      reload: load,
    }),
    byId('garage')!,
  );
}

async function save(): Promise<void> {
  const sayUnsaved = (error?: string) => showFailure(`Save failed${error ? `: ${error}` : ''}`);
  if (await saveProfile(edit(), sayUnsaved)) await load();
}

export function installScoredGarage(): void {
  onSave(form(), save);
  renderScored();
  void load();
}
