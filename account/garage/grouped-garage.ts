import { html, render } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { byId } from '../../browser/dom.ts';
import { openSheet } from '../../ui/sheet.ts';
import { saveVehicle } from './garage-service.ts';
import { type GarageVehicle, rangeOf, weighedHealth } from './vehicle.ts';
import { deviceId, fetchGarage, FIRST_ID, type LoadedGarage, saveOnce, sayUnseen, vehicleProfile } from './vehicle-profile.ts';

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

/** Stands for the vehicle that an empty garage lacks. */
const PLACEHOLDER = 'primary';

/** None before a good load. */
let garage: LoadedGarage | null = null;
let vehicle: GarageVehicle = { vehicleId: PLACEHOLDER };

const sheet = () => byId<HTMLDialogElement>('groupSheet')!;

async function openGroup(group: keyof typeof GROUPS): Promise<void> {
  if (!garage) await load();
  if (!garage) return sayUnseen();
  byId('groupTitle')!.textContent = `Edit ${group}`;
  // The inputs are those of the group before, with what was typed there.
  const fields = GROUPS[group].map(
    (name) => html`<label class="kt-field">${name}<input name=${name} .value=${live(String(vehicle[name] ?? ''))} autocomplete="off" /></label>`,
  );
  render(fields, byId('groupFields')!);
  openSheet(sheet());
}

async function load(): Promise<void> {
  const loaded = await fetchGarage();
  if (loaded) {
    garage = loaded;
    vehicle = loaded.vehicles.find(({ vehicleId }) => vehicleId === loaded.activeId) ?? loaded.vehicles[0] ?? { vehicleId: PLACEHOLDER };
  }
  renderGrouped();
}

const miles = (value: number | null) => value || '--';

function renderGrouped(): void {
  const { tankSize, currentFuelPercent, averageMPG, odometer, nextOilChangeMileage } = vehicle;
  const { oil, health } = weighedHealth(vehicle);
  const [tank, fuel, mpg] = [tankSize, currentFuelPercent, averageMPG].map((value) => Number(value || 0)) as [number, number, number];
  const range = rangeOf(tank, fuel, mpg);
  const tile = (icon: string, group: keyof typeof GROUPS, name: string, line: unknown) => ({
    icon,
    name,
    line: line ? String(line) : 'Tap to add',
    open: () => openGroup(group),
  });
  render(
    vehicleProfile({
      vehicle,
      picture: String(vehicle['heroImageUrl'] ?? ''),
      health,
      badge: '⏱ Active vehicle profile',
      tiles: [
        tile('🔧', 'service', 'Service', nextOilChangeMileage && `Next oil ${nextOilChangeMileage} mi`),
        tile('⛽', 'fuel', 'Fuel', currentFuelPercent && `${currentFuelPercent}% · ${miles(range)} mi range`),
        tile('📅', 'appointments', 'Appointments', vehicle['nextAppointment']),
        tile('🧾', 'insurance', 'Insurance', vehicle['insuranceCompany']),
        tile('💵', 'expenses', 'Expenses', vehicle['monthlyPayment']),
        tile('📁', 'records', 'Records', vehicle['vin'] && 'VIN saved'),
      ],
      stats: {
        Fuel: currentFuelPercent ? `${currentFuelPercent}%` : '--',
        Miles: String(odometer || '--'),
        Oil: oil ? `${oil}%` : '--',
        Range: String(miles(range)),
      },
      others: garage?.vehicles.filter((other) => other !== vehicle) ?? [],
      unnamed: { name: 'Vehicle Profile', nickname: 'Vehicle' },
      openPicture: () => openGroup('hero'),
      openMain: () => openGroup('main'),
      save: () => void save({}),
      reload: load,
    }),
    byId('garage')!,
  );
}

/** Answers whether the garage has it; what was typed is laid over the record, which holds more. */
async function save(typed: Record<string, string>): Promise<boolean> {
  if (!garage) await load();
  if (!garage) {
    sayUnseen();
    return false;
  }
  const vehicleId = vehicle.vehicleId === PLACEHOLDER ? FIRST_ID : vehicle.vehicleId;
  const changed = { ...vehicle, ...typed, vehicleId };
  const { ok, error } = await saveVehicle(changed, deviceId());
  if (!ok) {
    alert(error || 'Save failed');
    return false;
  }
  vehicle = changed;
  return true;
}

export function installGroupedGarage(): void {
  const form = byId<HTMLFormElement>('groupForm')!;
  form.addEventListener('submit', (event) => {
    event.preventDefault();
    void saveOnce(form, async () => {
      if (!(await save(Object.fromEntries(new FormData(form)) as Record<string, string>))) return;
      sheet().close();
      await load();
    });
  });
  renderGrouped();
  void load();
}
