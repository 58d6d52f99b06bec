import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { photo, startTestBackend } from '../../backend/test-backend.ts';

/** What somebody tries who knows of others only what the feed shows everybody. */

const here = { lat: 42.36, lng: -71.06 };

let backend: Awaited<ReturnType<typeof startTestBackend>>;
beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  backend = await startTestBackend();
});
afterEach(async () => {
  vi.useRealTimers();
  await backend.close();
});

const stranger = (i = 0) => backend.phone(`ktd-a-hostile-phone-${i}`, 'a hostile network');

test('whoever names a report after a post takes neither its photo nor its good name', async () => {
  const driver = backend.phone('ktd-who-posts-a-photo');
  const { postId } = await driver.ask('/ride-posts', { caption: 'Sunset', mediaImage: photo });
  const post = async () => (await driver.ask('/ride-posts-feed')).posts[0];
  const hazard = { type: 'ice', source: 'korvel_eye', ...here };
  const { hazardId } = await stranger().ask('/community-hazards', { ...hazard, clientId: postId });
  expect(hazardId).not.toBe(postId);
  for (let i = 0; i < 201; i++) await stranger().ask('/community-hazards', { ...hazard, type: `${i}` });
  const { mediaImageUrl } = await post();
  expect((await fetch(new URL(mediaImageUrl, backend.address('')))).status).toBe(200);
});
