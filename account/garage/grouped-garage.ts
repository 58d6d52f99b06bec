/*
 * Shows one vehicle as a profile with tiles, each of which opens a sheet for one group of its
 * fields. `load` fills `garage` and picks `vehicle` from it, and `renderGrouped` draws from these
 * two. `openGroup` fills the one shared form and leaves in `edit` the way to read it. A successful
 * save loads everything again, so the page shows what the backend then holds.
 */
import { html, render } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { byId } from '../../browser/dom.ts';
import { openSheet } from '../../ui/sheet.ts';
import { type GarageVehicle, rangeOf, weighedHealth } from './vehicle.ts';
import { type Edit, watchForm } from './vehicle-form.ts';
import { fetchGarage, type LoadedGarage, onSave, orFirst, saveProfile, sayUnseen, vehicleProfile } from './vehicle-profile.ts';

/**
 * These are the field names of the vehicle, and they also serve as labels and input names. `notes`
 * stands in two groups, and both edit the same field.
 */
const GROUPS = {
  main: ['year', 'make', 'model', 'trim', 'nickname', 'color'],
  hero: ['heroImageUrl'],
  service: ['lastOilChangeMileage', 'nextOilChangeMileage', 'lastTuneUp', 'notes'],
  fuel: ['fuelType', 'tankSize', 'currentFuelPercent', 'averageMPG'],
  appointments: ['nextAppointment', 'appointmentNotes'],
  insurance: ['insuranceCompany', 'policyRenewal', 'registrationRenewal'],
  expenses: ['monthlyPayment', 'insuranceCost', 'repairCosts'],
  records: ['vin', 'plate', 'inspectionDue', 'notes'],
};

/** None before a good load. */
let garage: LoadedGarage | null = null;
/** None while the garage is empty. */
let vehicle: GarageVehicle | undefined;
/**
 * Set by `openGroup`, so it must not be called before a group has been opened.
 */
let edit: () => Edit;

const form = () => byId<HTMLFormElement>('groupForm')!;

async function openGroup(group: keyof typeof GROUPS): Promise<void> {
  // A tap tries again after a failed first load. If there is still no garage the sheet stays shut,
  // because its fields would look empty although the vehicle may have values.
  if (!garage) await load();
  if (!garage) return sayUnseen();
  byId('groupTitle')!.textContent = `Edit ${group}`;
  // The inputs are those of the group before, with what was typed there.
  const fields = GROUPS[group].map(
    (name) => html`<label class="kt-field">${name}<input name=${name} .value=${live(String(vehicle?.[name] ?? ''))} autocomplete="off" /></label>`,
  );
  // `live` compares with what the input holds at this moment. Without it lit would skip a value
  // equal to the one it set last, and typed text would stay in a reused input.
  render(fields, byId('groupFields')!);
  // Comes after the drawing, so the form handed over already has the inputs of this group.
  edit = watchForm(form(), orFirst(vehicle));
  openSheet(byId<HTMLDialogElement>('groupSheet')!);
}

async function load(): Promise<void> {
  const loaded = await fetchGarage();
  // A failed load keeps the garage and the vehicle of the last good one.
  if (loaded) {
    garage = loaded;
    vehicle = loaded.vehicles.find(({ vehicleId }) => vehicleId === loaded.activeId) ?? loaded.vehicles[0];
  }
  renderGrouped();
}

const miles = (value: number | null) => value || '--';

function renderGrouped(): void {
  // Before the first load and in an empty garage there is no vehicle; an empty one lets the same
  // page be drawn with dashes and "Tap to add".
  const shown = vehicle ?? ({} as GarageVehicle);
  const { tankSize, currentFuelPercent, averageMPG, odometer, nextOilChangeMileage } = shown;
  const { oil, health } = weighedHealth(shown);
  // Missing values count as 0 for the range.
  const [tank, fuel, mpg] = [tankSize, currentFuelPercent, averageMPG].map((value) => Number(value || 0)) as [number, number, number];
  const range = rangeOf(tank, fuel, mpg);
  // The callers use `&&`, so a missing value comes through as `line` itself and turns into the
  // invitation.
  const tile = (icon: string, group: keyof typeof GROUPS, name: string, line: unknown) => ({
    icon,
    name,
    line: line ? String(line) : 'Tap to add',
    open: () => openGroup(group),
  });
  render(
    vehicleProfile({
      vehicle,
      picture: String(shown['heroImageUrl'] ?? ''),
      health,
      badge: '⏱ Active vehicle profile',
      tiles: [
        tile('🔧', 'service', 'Service', nextOilChangeMileage && `Next oil ${nextOilChangeMileage} mi`),
        tile('⛽', 'fuel', 'Fuel', currentFuelPercent && `${currentFuelPercent}% · ${miles(range)} mi range`),
        tile('📅', 'appointments', 'Appointments', shown['nextAppointment']),
        tile('🧾', 'insurance', 'Insurance', shown['insuranceCompany']),
        tile('💵', 'expenses', 'Expenses', shown['monthlyPayment']),
        tile('📁', 'records', 'Records', shown['vin'] && 'VIN saved'),
      ],
      stats: {
        Fuel: currentFuelPercent ? `${currentFuelPercent}%` : '--',
        Miles: String(odometer || '--'),
        Oil: oil ? `${oil}%` : '--',
        Range: String(miles(range)),
      },
      others: garage?.vehicles.filter((other) => other !== vehicle) ?? [],
      unnamed: { name: 'Vehicle Profile', nickname: 'Vehicle' },
      // The groups `hero` and `main` have no tile and are opened from here.
      openPicture: () => openGroup('hero'),
      openMain: () => openGroup('main'),
      save: () => void saveAll(),
      reload: load,
    }),
    byId('garage')!,
  );
}

async function save(edit: Edit): Promise<void> {
  // Loads again after a success only; after a refusal the page stays as it was.
  if (await saveProfile(edit, (error) => alert(error || 'Save failed'))) await load();
}

async function saveAll(): Promise<void> {
  if (!garage) await load();
  if (!garage) return sayUnseen();
  // Sends the vehicle with no field changed.
  await save({ ...orFirst(vehicle), changes: {} });
}

export function installGroupedGarage(): void {
  // `edit` is looked up when the form is saved; at this point it has no value yet.
  onSave(form(), () => save(edit()));
  renderGrouped();
  void load();
}
