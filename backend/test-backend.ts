import { vi } from 'vitest';
import { NETWORK_HEADER } from '../gateway/networks.ts';
import { type LatLng, pointAt } from '../lib/geo.ts';
import { type BackendOptions, startBackend } from './server.ts';

/** Answers of the backend, read by tests as they come. */
// oxlint-disable-next-line typescript/no-explicit-any -- each test knows its answers
export type Answer = any;

export const photo = `data:image/jpeg;base64,${Buffer.from('a photo').toString('base64')}`;
/** One with so many letters more than a small picture needs. */
export const largePhoto = (letters: number) => `data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAABAAAAAQ${'A'.repeat(letters)}`;

/** Signs a phone in with the code that the backend sends to the address, as its log tells it. */
export async function signInWithCode(
  post: (body: object) => Promise<Answer>,
  email: string,
  password: string,
  deviceId: string,
  answers?: object,
): Promise<Answer> {
  const log = vi.spyOn(console, 'log').mockImplementation(() => {});
  await post({ email, password: '?', deviceId, code: '' });
  const code = /\S+$/.exec(log.mock.calls.findLast(([line]) => String(line).includes('one-time code'))?.[0] ?? '')?.[0];
  log.mockRestore();
  const reply = await post({ email, password, deviceId, code });
  return reply.claim || reply.isOthers ? post({ email, password, deviceId, code, ...answers }) : reply;
}

/** A backend, and phones that ask it as if through the gateway. */
export async function startTestBackend(options?: BackendOptions) {
  const backend = await startBackend({ isBehindGateway: true, ...options });
  const address = (path: string) => `http://127.0.0.1:${backend.port}/api/korvel-tambo${path}`;

  async function ask(path: string, body?: unknown, headers: Record<string, string> = {}): Promise<Answer> {
    const response = await fetch(address(path), {
      method: body === undefined ? 'GET' : 'POST',
      headers: { 'Content-Type': 'application/json', ...headers },
      body: body === undefined ? undefined : JSON.stringify(body),
    });
    return response.json();
  }

  return {
    ...backend,
    address,
    ask,
    /** Whatever this phone asks, in a network of its own unless told otherwise. */
    phone(deviceId: string, network = deviceId) {
      const askAs = (path: string, body?: unknown) => ask(path, body, { 'X-Device-Id': deviceId, [NETWORK_HEADER]: network });
      return {
        ask: askAs,
        /** Some hundred metres along a road, as the map page tells of them. Needs a clock that the test moves. */
        async drive(from: LatLng, seconds = 30) {
          for (let metres = 0; metres <= 600; metres += 200) {
            const { lat, lng } = pointAt(from.lat, from.lng, 0, metres);
            await askAs(`/road/speed-limit?lat=${lat}&lng=${lng}&speed=30`);
            vi.advanceTimersByTime((seconds / 3) * 1000);
          }
        },
      };
    },
  };
}
