/*
 * Pins down the figures and names worked out from a vehicle's fields: oil health, range, moods,
 * titles and the two scores of the older pages. The vehicles are bare objects with just the fields
 * that a case needs, so absent fields are tested along the way.
 */
import { expect, test } from 'vitest';
import { completenessOf, computeHealth, fuelMood, healthLabel, milesToOilChange, oilMood, rangeOf, vehicleName, vehicleSub, weighedHealth } from './vehicle.ts';

const car = (fields: object) => ({ vehicleId: 'v', ...fields });
const oil = (odometer: unknown, next = '87000') => car({ odometer, lastOilChangeMileage: '82000', nextOilChangeMileage: next });

test.each([
  ['85000', 40, 'Fair', 2000, 'plain'],
  ['84000', 60, 'Good', 3000, 'plain'],
  ['86600', 8, 'Needs Service', 400, 'soon'],
  ['87200', 0, 'Needs Service', -200, 'due'],
  ['81000', 100, 'Good', 6000, 'plain'],
  ['', null, 'No Data', null, 'plain'],
])('at %s miles the oil is good for %s %%', (odometer, health, label, left, mood) => {
  // At 85000 miles, 2000 of the 5000 between changes are left, so 40 per cent. At 81000 it would
  // be 120, which is cut to 100.
  const vehicle = oil(odometer);
  expect([computeHealth(vehicle), healthLabel(computeHealth(vehicle))]).toEqual([health, label]);
  expect([milesToOilChange(vehicle), oilMood(milesToOilChange(vehicle))]).toEqual([left, mood]);
});

test('an oil change that lies before the last one says nothing', () => {
  // Both changes are at 82000 here. Without its guard, the division by zero would end up as 0 per
  // cent instead of null.
  expect(computeHealth(oil('85000', '82000'))).toBeNull();
});

test('the range needs all three figures, and little fuel stands out', () => {
  expect([rangeOf(18, 75, 22), rangeOf(18, null, 22)]).toEqual([297, null]);
  expect([19, 39, 40, null].map(fuelMood)).toEqual(['due', 'soon', 'plain', 'plain']);
});

test('a vehicle is called by what is known of it', () => {
  expect(vehicleName(car({ year: '2020', model: 'F-150' }))).toBe('2020 F-150');
  expect([vehicleName(car({ nickname: 'Ox' })), vehicleName(car({}))]).toEqual(['Ox', 'Vehicle']);
  const named = { trim: 'XLT', nickname: 'Ox' };
  expect([vehicleSub(car({ make: 'Ford', ...named })), vehicleSub(car(named))]).toEqual(['XLT · Ox', 'XLT']);
});

test('the older pages have health rules of their own', () => {
  const whole = { year: '2020', make: 'Ford', model: 'F', fuelLevel: '1', odometer: '1', nextOilMileage: '2', notes: 'x' };
  // A record with only a nickname has the base of 30; the full one adds 20 + 10 + 10 + 20 + 10.
  expect([completenessOf(undefined), completenessOf(car({ nickname: 'Ox' })), completenessOf(car(whole))]).toEqual([8, 30, 100]);
  // 75 × 0.35 + 40 × 0.55 + 10 is 58.25, rounded to 58.
  expect(weighedHealth(car({ ...oil('85000'), currentFuelPercent: '75' }))).toEqual({ oil: 40, health: 58 });
  expect(weighedHealth(car({ ...oil('90000'), currentFuelPercent: '75' }))).toEqual({ oil: 0, health: 36 });
  expect(weighedHealth(car({}))).toEqual({ oil: 0, health: 10 });
});
