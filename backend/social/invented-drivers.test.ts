/*
 * Plays one lone driver from start to end against a backend with company. The steps depend on each
 * other: a position places the posts, a post names the driver to connect with, and only connected
 * drivers can write. Invented drivers react after a delay, so the test polls for what they do.
 */
import { expect, test } from 'vitest';
import { distanceBetween } from '../../lib/geo.ts';
import { startBackend } from '../server.ts';

test('invented drivers say that they are, have posted near the driver, accept and answer', async () => {
  const backend = await startBackend({ company: true });
  const ask = async (path: string, body?: object) => {
    const response = await fetch(`http://127.0.0.1:${backend.port}/api/korvel-tambo${path}`, {
      method: body ? 'POST' : 'GET',
      headers: { 'Content-Type': 'application/json', 'X-Device-Id': 'ktd-alone-12345678' },
      body: body && JSON.stringify(body),
    });
    // Replies are judged by the expectations below.
    // oxlint-disable-next-line typescript/no-explicit-any
    return response.json() as Promise<any>;
  };
  const home = { lat: 42.36, lng: -71.06 };
  // The reply comes only after the posts are placed, so the feed can be read right away.
  await ask(`/road/speed-limit?lat=${home.lat}&lng=${home.lng}`);
  const { posts } = await ask('/ride-posts-feed');
  for (const post of posts) {
    expect(post).toMatchObject({ displayName: expect.stringContaining('(invented)'), mediaImageUrl: expect.any(String), city: expect.any(String) });
    // The farthest post lies 5200 metres away; the rest is leeway for moving it to a road.
    expect(distanceBetween(home.lat, home.lng, post.lat, post.lng)).toBeLessThan(8000);
  }
  expect(posts.filter(({ locationShared }: { locationShared: boolean }) => locationShared)).toHaveLength(2);

  const receiverId = posts[0].posterId;
  await ask('/connections', { targetId: receiverId });
  await expect.poll(async () => (await ask('/connections/contacts')).contacts).toHaveLength(1);
  await ask('/tambo-messages', { receiverId, body: 'Hello' });
  await expect.poll(async () => (await ask('/messages/unread')).messages).toMatchObject([{ text: expect.stringContaining('invented') }]);
  // Needs no polling: this request was due four seconds after the first one, and the answer to the
  // message came later still.
  expect((await ask('/connections/incoming')).requests).toHaveLength(1);
  await backend.close();
});
