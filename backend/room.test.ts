import { randomUUID } from 'node:crypto';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTestBackend } from './test-backend.ts';

/** What one request may store, and a file with room for some dozens. */
const TEXT = 'A'.repeat(400_000);
const LARGEST_FILE = 15_000_000;

let backend: Awaited<ReturnType<typeof startTestBackend>>;
beforeAll(async () => {
  backend = await startTestBackend({ largestFile: LARGEST_FILE });
});
afterAll(() => backend.close());

/** Everything that holds photos or long texts. */
const KEPT: Array<[path: string, body: (deviceId: string) => object]> = [
  ['/captures', () => ({ mediaImage: `data:image/jpeg;base64,${TEXT}` })],
  ['/ride-posts', () => ({ media: `data:image/jpeg;base64,${TEXT}` })],
  ['/community-hazards', (type) => ({ type, lat: 42, lng: -71, evidenceImage: `data:image/jpeg;base64,${TEXT}` })],
  ['/driver-profile', (deviceId) => ({ deviceId, avatarBase64: `data:image/jpeg;base64,${TEXT}` })],
  ['/garage', (deviceId) => ({ deviceId, vehicle: { id: 'car', photo: TEXT } })],
  ['/contacts/sync', () => ({ contacts: Array.from({ length: 2000 }, () => ({ name: 'A'.repeat(200), phoneHash: randomUUID().replaceAll('-', '').repeat(2) })) })],
];

test.each(KEPT)('%s: one phone under fifty names leaves room for others', async (path, body) => {
  const store = (deviceId: string, network: string) => backend.phone(deviceId, network).ask(path, body(deviceId));
  const answers = [];
  for (let i = 0; i < 50; i++) answers.push(await store(`ktd-invented-for-${path}-${i}`, 'a hostile phone'));
  expect(answers.at(-1)).toMatchObject({ ok: false, error: 'storage_full' });
  expect(await store(`ktd-somebody-else-${path}`, 'somebody else')).toMatchObject({ ok: true });
});
