/*
 * Asks one shared gateway for road objects and for replies of the co-pilot, and checks the
 * answers. The tests write region files into the gateway's folder, choose what the test backend
 * replies through gateway.backend.answer, and read what it was asked from gateway.asked. This
 * state outlives a single test: the last one relies on nothing having reached the backend before
 * it.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { startTestGateway } from './test-gateway.ts';

let gateway: Awaited<ReturnType<typeof startTestGateway>>;

beforeAll(async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  // The broken region holds its own name instead of JSON. The secret file lies one folder above
  // the regions, where a region's name must not lead.
  gateway = await startTestGateway(['regions/broken.geojson', 'secret.geojson'], { GW_DEFAULT_REGION: 'town' });
  writeFileSync(join(gateway.folder, 'regions/empty.geojson'), '{}');
});

afterAll(() => gateway.close());

test('road objects are the tagged points of a region', async () => {
  const point = (tags: object) => ({ type: 'Feature', properties: tags, geometry: { type: 'Point', coordinates: [8, 47] } });
  const line = { type: 'LineString', coordinates: [[8, 47], [9, 47]] };
  const features = [
    point({ highway: 'traffic_signals', crossing: 'marked' }),
    point({ highway: 'stop' }),
    point({ highway: 'crossing' }),
    point({ crossing: '' }),
    { type: 'Feature', properties: { highway: 'stop' }, geometry: line },
    { type: 'Feature' },
  ];
  writeFileSync(join(gateway.folder, 'regions/town.geojson'), JSON.stringify({ type: 'FeatureCollection', features }));

  const { headers, body } = await gateway.ask('GET /api/kt-road-objects');
  const { objects, ...rest } = JSON.parse(body);
  expect(headers['cache-control']).toBe('no-store');
  expect(rest).toEqual({ ok: true, region: 'town', count: 4 });
  // The signal with a marked crossing gives two objects, the stop and the plain crossing one each.
  // An empty crossing tag, a line and a feature without geometry give none, so six features make
  // four objects.
  expect(objects.map(({ type }: { type: string }) => type)).toEqual(['traffic_signal', 'crossing', 'stop_sign', 'crossing']);
  expect(objects[2]).toEqual({ type: 'stop_sign', coordinates: [8, 47], tags: { highway: 'stop' } });
});

// Dots and slashes are dropped before the file is looked up: "../secret" becomes "secret", which
// is not among the regions. "../" becomes an empty name and does not fall back to the default
// region, since that is chosen before the name is cleaned.
test.each([
  ['empty', 200, { ok: true, region: 'empty', count: 0, objects: [] }],
  ['../secret', 404, { ok: false, error: 'region_not_found', region: 'secret' }],
  ['../', 404, { ok: false, error: 'region_not_found', region: '' }],
  ['broken', 500, { ok: false, error: 'road_objects_failed', detail: expect.stringContaining('JSON') }],
])('region %s answers %d', async (region, status, answer) => {
  const reply = await gateway.ask(`GET /api/kt-road-objects?region=${region}`);
  expect([reply.status, JSON.parse(reply.body)]).toEqual([status, answer]);
});

test('the co-pilot replies through the chat service, once there is a key', async () => {
  const say = async (said: object) => {
    const json = { 'content-type': 'application/json' };
    const { status, body } = await gateway.ask('POST /api/kt/command', json, JSON.stringify(said));
    return `${status} ${body}`;
  };
  const serviceSays = (status: number, reply: object) => {
    // Replaces the backend's answer until the next call, for whatever path is asked.
    gateway.backend.answer = (res) => res.writeHead(status).end(JSON.stringify(reply));
  };
  expect(await say({})).toBe('500 {"error":"eye_offline","detail":"missing_openai_api_key"}');
  // Without a key the gateway answers by itself and the backend hears nothing.
  expect(gateway.asked).toEqual([]);

  // Set while the gateway runs, and in force from the next request without a restart.
  gateway.env.OPENAI_API_KEY = 'k1';
  serviceSays(200, { choices: [{ message: { content: 'Ease off a little.' } }] });
  const reply = await say({ transcript: 'a'.repeat(3000), context: { navigating: true } });
  expect(reply).toBe('200 {"ok":true,"response":"Ease off a little."}');
  const [asked] = gateway.asked;
  expect(asked).toMatchObject({ url: '/openai/chat/completions', headers: { authorization: 'Bearer k1' } });
  const { messages, ...options } = JSON.parse(asked!.body);
  expect(options).toEqual({ model: 'gpt-4o-mini', max_tokens: 120, temperature: 0.45 });
  // Of the 3000 characters said, 2000 are passed on. The context travels in the same JSON text, so
  // the order of its fields matters to this comparison.
  expect(messages[1]).toEqual({ role: 'user', content: `{"transcript":"${'a'.repeat(2000)}","context":{"navigating":true}}` });

  // A good status without any choice still gives the driver a sentence.
  serviceSays(200, { choices: [] });
  expect(await say({})).toBe('200 {"ok":true,"response":"I am here."}');
  // A refusal by the service comes out as 500 and without a detail, unlike the missing key above.
  serviceSays(401, {});
  expect(await say({})).toBe('500 {"error":"eye_offline"}');
});
