/*
 * Sends request lines that try to climb out of their path or name another host, and expects the
 * gateway to refuse each by itself with 400. All cases share one gateway.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { startTestGateway } from '../../gateway/test-gateway.ts';

let gateway: Awaited<ReturnType<typeof startTestGateway>>;
for (const how of ['log', 'warn'] as const) vi.spyOn(console, how).mockReturnValue();

beforeAll(async () => {
  gateway = await startTestGateway(['public/index.html']);
});
afterAll(() => gateway.close());

// The dots and slashes come plain, as %2e and %2f, as a backslash, or followed by ; or #. Others
// have only a blank for an id, or %zz, which can't be decoded.
test.each([
  'GET /api/korvel-eye/../../admin',
  'GET /api/korvel-eye/%2e%2E/admin',
  'GET /api/korvel-eye/a/.%2e%2fadmin?a=1',
  'GET /api/korvel-eye/..\\admin',
  'GET /wallet/../admin',
  'POST /radar/me/%2e%2e/%2e%2e/admin',
  'GET /api/korvel-tambo/a/..%2f..%2fadmin',
  'GET /api/korvel-tambo/..;/admin',
  'GET /api/korvel-tambo/..%3Ba=1/admin',
  'GET /api/korvel-eye/%2e%2e;/admin',
  'GET /api/korvel-tambo/..#/admin',
  'GET http://admin.internal/wallet/x',
  'POST http://admin.internal/api/korvel-eye/chat',
  'GET http://admin.internal/channel/0123456789abcdef01234567',
  'GET /gateway-post/%2e%2e',
  'POST /gateway-post/%20..%20/comment',
  'GET /gateway-post/%20',
  'GET /gateway-post/..;%2fadmin',
  'GET /gateway-post/a%2f..%2f..%2fadmin',
  'GET /gateway-post/%zz',
])('%s never leaves the gateway', async (request) => {
  expect(await gateway.ask(request)).toMatchObject({ status: 400, body: 'Bad Request' });
  // Nothing empties this list between cases, so one request that gets through fails the later ones
  // too.
  expect(gateway.asked).toEqual([]);
});
