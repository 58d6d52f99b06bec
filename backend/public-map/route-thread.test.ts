/*
 * Checks how waysInThreads shares out room and turns among networks, with real threads but a
 * made-up route service. Near questions are answered at once, while far ones pile up in a list
 * until the test answers them, so its length shows how many were let through.
 */
import { expect, test } from 'vitest';
import type { LatLng } from '../../lib/geo.ts';
import type { Answer, Parts } from './ask.ts';
import { waysInThreads } from './route-thread.ts';

const wishes = { heading: null, hastyTurnSeconds: 0, preferences: { avoidHighways: false, avoidTolls: false }, types: [{ type: 'fastest' as const }], withInstructions: false };
/**
 * Near is about 7 kilometres away, far some 2,000, well beyond the 800 that count as a day's
 * drive.
 */
const [here, near, far] = [11, 11.1, 40].map((lng) => ({ lat: 50, lng })) as [LatLng, LatLng, LatLng];
const said = (text: string): Answer<Parts> => ({ status: 200, json: [new TextEncoder().encode(text)] });
const NO_WAY = said('{"code":"NoRoute"}');

/** Drivers, and a service that answers far questions when the test says so. */
function start() {
  const asked: Array<(answer: Answer<Parts>) => void> = [];
  // Each answer is a fresh copy because its buffer is given away to the thread, which leaves the
  // sender's empty.
  const askers = { near: async () => structuredClone(NO_WAY), far: () => new Promise<Answer<Parts>>((resolve) => asked.push(resolve)) };
  const ways = waysInThreads('', askers, () => {});
  // A refusal becomes its status, so results compare as plain values: null for no way, 503 for no
  // room.
  const go = (network: string, destination: LatLng, isKnown = false) =>
    ways({ ...wishes, origin: here, destination }, { network, phone: '', isKnown, isWanted: () => true }).catch(({ status }: { status: number }) => status);
  return { asked, go };
}

test('two far answers come at a time, one for a network, and while they do near ones pass; whom nobody has room for knows at once', async () => {
  const { asked, go } = start();
  const greedy = Array.from({ length: 50 }, () => go('greedy', far));
  const refused: unknown[] = [];
  for (const one of greedy) void one.then((answer) => refused.push(answer));
  await expect.poll(() => asked.length).toBe(1);
  // Of 50 far requests, the 8 that a network may have stay and 42 are refused.
  expect(refused).toEqual(Array(42).fill(503));
  expect(await go('greedy', near)).toBeNull();
  expect(asked).toHaveLength(1);

  const others = ['first', 'second'].map((name) => go(name, far));
  // The network's room is full, yet a known caller gets in: the end of the test expects null here,
  // not 503.
  const known = go('greedy', far, true);
  await expect.poll(() => asked.length).toBe(2);
  expect(await go('third', near)).toBeNull();
  expect(asked).toHaveLength(2);
  // Eight of the greedy network, two others and the known one make 11. They are answered as they
  // come, since later ones are only asked when earlier ones are done.
  for (let i = 0; i < 11; i++) {
    await expect.poll(() => asked.length).toBeGreaterThan(i);
    asked[i]!(structuredClone(NO_WAY));
  }
  expect(await Promise.all([...others, known])).toEqual([null, null, null]);
});

test('an answer that no thread could read costs nobody else theirs', async () => {
  const { asked, go } = start();
  const [hostile, driver] = [go('hostile', far), go('home', far)];
  await expect.poll(() => asked.length).toBe(2);
  // Twice the values that route-orders.ts lets through, in 48 megabytes of text.
  asked[0]!(said(`[${'{},'.repeat(16_000_000)}0]`));
  expect(await hostile).toBe(503);
  asked[1]!(structuredClone(NO_WAY));
  expect(await driver).toBeNull();
});
