/*
 * Drives the garage's endpoints over HTTP, against a backend that starts anew for each test and is
 * closed after it. Changes go out through `change`, and `listed` reads the outcome back in a short
 * form. The first test follows one phone's choice of vehicle, the second what two phones see
 * before and after they are signed in to one account.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Backend, startBackend } from '../server.ts';
import { signInWithCode } from '../test-backend.ts';

const phone = 'ktd-abcdefgh-12345678';
const otherPhone = 'ktd-abcdefgh-87654321';

let backend: Backend;
beforeEach(async () => {
  backend = await startBackend();
});
afterEach(() => backend.close());

async function ask(path: string, body?: unknown) {
  const response = await fetch(`http://127.0.0.1:${backend.port}/api/korvel-tambo${path}`, {
    method: body === undefined ? 'GET' : 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: body === undefined ? undefined : JSON.stringify(body),
  });
  return response.json();
}

const change = (deviceId: string, body: object) => ask('/garage', { deviceId, ...body });
async function listed(deviceId = phone) {
  const { vehicles, activeGarageVehicleId } = await ask(`/garage?deviceId=${deviceId}`);
  // An entry whose two names differ gives `false` here, so an expected list of ids also proves
  // that both were stored, whichever one was sent.
  return { ids: vehicles.map(({ id, vehicleId }: Record<string, string>) => id === vehicleId && id), active: activeGarageVehicleId, vehicles };
}

test('the first vehicle is active until another one is chosen, and again once that is gone', async () => {
  expect(await listed()).toMatchObject({ ids: [], active: '' });
  await change(phone, { vehicle: { vehicleId: 'a', make: 'Ford', vin: '1' } });
  await change(phone, { vehicle: { id: 'b' } });
  expect(await listed()).toMatchObject({ ids: ['a', 'b'], active: 'a' });
  await ask('/garage/active', { deviceId: phone, vehicleId: 'b' });
  // Saving `a` again updates its row and leaves `chosen_at` and `added_at` alone, so `b` stays
  // active and `a` stays first in the list.
  await change(phone, { vehicle: { vehicleId: 'a', make: 'Audi' } });
  expect(await listed()).toMatchObject({ ids: ['a', 'b'], active: 'b', vehicles: [{ make: 'Audi' }, {}] });
  await change(phone, { vehicleId: 'b', remove: true });
  expect(await listed()).toMatchObject({ ids: ['a'], active: 'a' });
});

test('strangers see and change nothing, phones of one account share everything, and an old list removes nothing', async () => {
  await ask('/driver-profile', { deviceId: phone, email: 'ada@example.com', signedUp: true });
  await change(phone, { vehicle: { vehicleId: 'a', nickname: 'Old' } });
  await change(otherPhone, { vehicleId: 'a', remove: true });
  expect((await listed(otherPhone)).ids).toEqual([]);

  const account = { email: 'ada@example.com', password: 'secret words' };
  await signInWithCode((body) => ask('/driver-profile/signin', body), account.email, account.password, phone);
  await ask('/driver-profile/signin', { ...account, deviceId: otherPhone });
  await change(otherPhone, { vehicle: { vehicleId: 'b' } });
  // This list lacks `b`, which the other phone has just added, and must not remove it; only `a`
  // gets new fields.
  await change(phone, { vehicles: [{ id: 'a', nickname: 'New' }], activeGarageVehicleId: 'a' });
  expect(await listed(phone)).toMatchObject({ ids: ['a', 'b'], active: 'a', vehicles: [{ nickname: 'New' }, {}] });
  expect(await listed(otherPhone)).toEqual(await listed(phone));
});
