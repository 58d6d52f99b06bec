import { grouped } from '../../lib/figures.ts';

/** A vehicle as the garage keeps it. The pages know different fields of it, and none may lose what another has written. */
export type GarageVehicle = Record<string, string | number | boolean | null | undefined> & { vehicleId: string };

export const MOST_VEHICLES = 3;

const textOf = (value: GarageVehicle[string]) => String(value ?? '');

/** A field as a number, or null when it is empty or none. */
export function knownNumber(value: GarageVehicle[string]): number | null {
  const text = textOf(value).trim();
  const number = Number(text);
  return text && Number.isFinite(number) ? number : null;
}

/** A field's number as drivers read it, with dashes where it is unknown. */
export function shownNumber(value: GarageVehicle[string]): string {
  const known = knownNumber(value);
  return known === null ? '--' : grouped(known);
}

const filled = (...parts: Array<GarageVehicle[string]>) => parts.map(textOf).filter(Boolean);

export const madeNameOf = ({ year, make, model }: GarageVehicle) => filled(year, make, model).join(' ');
export const vehicleName = (vehicle: GarageVehicle) => madeNameOf(vehicle) || textOf(vehicle['nickname']) || 'Vehicle';
/** A nickname that is all there is stands in the first line already. */
export const vehicleSub = (vehicle: GarageVehicle) =>
  filled(vehicle['trim'], madeNameOf(vehicle) && vehicle['nickname']).join(' · ');

/** Miles that the fuel lasts, or null while something about it is unknown. */
export function rangeOf(tank: number | null, percent: number | null, mpg: number | null): number | null {
  return tank === null || percent === null || mpg === null ? null : Math.round((tank * percent * mpg) / 100);
}

const within = (percent: number) => Math.min(100, Math.max(0, Math.round(percent)));

/** How much is left of the time between two oil changes, in per cent. */
export function computeHealth({ lastOilChangeMileage, nextOilChangeMileage, odometer }: GarageVehicle): number | null {
  const [last, next, now] = [lastOilChangeMileage, nextOilChangeMileage, odometer].map(knownNumber) as [number | null, number | null, number | null];
  return last === null || next === null || now === null || next <= last ? null : within(((next - now) / (next - last)) * 100);
}

/** How complete the record is, as the scored page rates it. */
export function completenessOf(vehicle: GarageVehicle | undefined): number {
  if (!vehicle) return 8;
  const { year, make, model, fuelLevel, odometer, lastOilMileage, nextOilMileage, notes } = vehicle;
  const points = [
    [20, year && make && model],
    [10, fuelLevel],
    [10, odometer],
    [20, lastOilMileage || nextOilMileage],
    [10, notes],
  ] as const;
  return points.reduce((sum, [worth, isThere]) => sum + (isThere ? worth : 0), 30);
}

const OIL_LASTS_MILES = 5000;

/** What is left of the oil and the fuel, as the page of field groups weighs them; an empty field counts as 0. */
export function weighedHealth({ nextOilChangeMileage, odometer, currentFuelPercent }: GarageVehicle): { oil: number; health: number } {
  const [next, now, fuel] = [nextOilChangeMileage, odometer, currentFuelPercent].map((value) => Number(value || 0)) as [number, number, number];
  const oil = within(((next - now) / OIL_LASTS_MILES) * 100) || 0;
  return { oil, health: within(fuel * 0.35 + oil * 0.55 + 10) || 0 };
}

export function milesToOilChange({ nextOilChangeMileage, odometer }: GarageVehicle): number | null {
  const [next, now] = [knownNumber(nextOilChangeMileage), knownNumber(odometer)];
  return next === null || now === null ? null : next - now;
}

/** How a figure is to be taken: as it is, as a reminder or as a warning. */
export type Mood = 'plain' | 'soon' | 'due';

export function fuelMood(percent: number | null): Mood {
  if (percent === null || percent >= 40) return 'plain';
  return percent < 20 ? 'due' : 'soon';
}

export function oilMood(milesLeft: number | null): Mood {
  if (milesLeft === null || milesLeft >= 500) return 'plain';
  return milesLeft <= 0 ? 'due' : 'soon';
}

const BANDS = [
  { from: 60, label: 'Good', color: '#6ee75f' },
  { from: 30, label: 'Fair', color: '#ffc533' },
  { from: 0, label: 'Needs Service', color: '#ff4d5f' },
];

const bandOf = (health: number | null) => BANDS.find(({ from }) => health !== null && health >= from);
export const healthLabel = (health: number | null) => bandOf(health)?.label ?? 'No Data';
export const healthColor = (health: number | null) => bandOf(health)?.color ?? 'rgba(255, 255, 255, 0.34)';
