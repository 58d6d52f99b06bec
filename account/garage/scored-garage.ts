import { render } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { openSheet } from '../../ui/sheet.ts';
import { saveVehicles } from './garage-service.ts';
import { completenessOf, type GarageVehicle, knownNumber, rangeOf, shownNumber } from './vehicle.ts';
import { deviceId, fetchGarage, FIRST_ID, type LoadedGarage, saveOnce, sayUnsaved, sayUnseen, vehicleProfile } from './vehicle-profile.ts';

/** None before a good load. */
let garage: LoadedGarage | null = null;

const activeOf = ({ vehicles, activeId }: LoadedGarage) => vehicles.find(({ vehicleId }) => vehicleId === activeId) ?? vehicles[0];

const sheet = () => byId<HTMLDialogElement>('vehicleSheet')!;
const fields = () => sheet().querySelectorAll<HTMLInputElement>('[name]');

async function openVehicle(): Promise<void> {
  if (!garage) await load();
  if (!garage) return sayUnseen();
  const vehicle = activeOf(garage);
  for (const field of fields()) field.value = String(vehicle?.[field.name] ?? '');
  openSheet(sheet());
}

async function load(): Promise<void> {
  garage = (await fetchGarage()) ?? garage;
  renderScored();
}

function renderScored(): void {
  const vehicle = garage ? activeOf(garage) : undefined;
  const { fuelLevel, tankSize, avgMpg, odometer, nextOilMileage, notes } = vehicle ?? ({} as GarageVehicle);
  const [next, now] = [knownNumber(nextOilMileage), knownNumber(odometer)];
  const range = rangeOf(knownNumber(tankSize), knownNumber(fuelLevel), knownNumber(avgMpg));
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

/** The sheet stays open with what was typed until the garage has it. */
async function save(): Promise<void> {
  if (!garage) return;
  const typed = Object.fromEntries([...fields()].map(({ name, value }) => [name, value.trim()]));
  const before = activeOf(garage);
  const vehicleId = before?.vehicleId ?? FIRST_ID;
  const vehicle = { ...before, ...typed, vehicleId, id: vehicleId };
  const vehicles = before ? garage.vehicles.map((other) => (other === before ? vehicle : other)) : [vehicle, ...garage.vehicles];
  const { ok, error } = await saveVehicles(vehicles, vehicleId, deviceId());
  if (!ok) return sayUnsaved(error);
  sheet().close();
  await load();
}

export function installScoredGarage(): void {
  const form = byId<HTMLFormElement>('vehicleForm')!;
  form.addEventListener('submit', (event) => {
    event.preventDefault();
    void saveOnce(form, save);
  });
  renderScored();
  void load();
}
