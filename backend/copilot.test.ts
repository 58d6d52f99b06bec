/*
 * Puts drivers' questions to a running backend over HTTP, so each expected sentence has passed
 * through the reading of the request, the gathering of facts and the choice of words. One backend
 * serves every test here and keeps what is reported to it. That is why a test that expects no
 * hazards has to ask before it reports one.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Backend, startBackend } from './server.ts';

const HERE = { lat: 42.3601, lng: -71.0589 };
let backend: Backend;
beforeAll(async () => {
  backend = await startBackend();
});
afterAll(() => backend.close());

async function post(path: string, body: object) {
  const response = await fetch(`http://127.0.0.1:${backend.port}/api/${path}`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
  });
  return (await response.json()) as { ok: boolean; reply?: string | { text: string }; error?: string };
}

/**
 * It gives no minutes, so the distance answer tells the miles alone. The number of cars spoken is
 * the frequency, 2, and not the 6 frames they were seen in.
 */
const context = {
  ...HERE,
  speed: 31,
  routeActive: true,
  destination: 'Mill Pond',
  nextInstruction: 'Turn left onto Canal Road',
  remainingMiles: 5,
  vision: [
    { class: 'car', seenFrames: 6, frequency: 2 },
    { class: 'person', seenFrames: 3, frequency: 1 },
  ],
};

test.each([
  ['What road is this?', /^You're on .+ in .+\.$/],
  ["what's the speed limit", /^The limit here is \d+|^No limit is posted/],
  ['where do I turn', 'Turn left onto Canal Road.'],
  ['how far is it', "You're on the way to Mill Pond. 5.0 miles to go."],
  ['what do you see', 'I see 2 cars and one person.'],
  ['is there a gas station nearby', /^The nearest is .+ miles away, .+\.$/],
  ['tell me a joke', /^I can't answer that here\./],
  ['hey korvel', "I'm here."],
])('%s', async (text, answer) => {
  const { ok, reply } = await post('korvel-tambo/korvel-eye/copilot', { text, context });
  expect(ok).toBe(true);
  // A string has to equal the whole reply; a pattern stands where the words depend on the map.
  expect(reply).toEqual(typeof answer === 'string' ? answer : expect.stringMatching(answer));
});

test('what drivers reported is known to the next one', async () => {
  const ask = () => post('korvel-eye/chat', { transcript: 'anything ahead?', gps: HERE });
  expect(await ask()).toMatchObject({ reply: { text: 'Nobody has reported anything near you.' } });
  // A hundredth of a degree of latitude is about 1,112 metres, or 0.69 miles, which is spoken as
  // 0.7.
  await post('korvel-tambo/community-hazards', { type: 'pothole', source: 'korvel_eye', lat: HERE.lat + 0.01, lng: HERE.lng });
  expect(await ask()).toMatchObject({ reply: { text: 'Drivers reported a pothole 0.7 miles away.' } });
});

test('unasked it says one sentence about what the camera sees, or nothing', async () => {
  const remark = (vision: object[]) =>
    post('korvel-eye/chat', { message: '[PROACTIVE] Briefly describe what you observe.', pageContext: { location: HERE, vision } });
  expect(await remark([{ class: 'person', count: 4, freq: 2 }])).toEqual({ ok: true, reply: { text: 'I see 2 people.' } });
  // An empty text is a proper answer here, with ok still true: there was nothing worth saying.
  expect(await remark([])).toEqual({ ok: true, reply: { text: '' } });
  expect(await post('korvel-eye/chat', {})).toMatchObject({ ok: false, error: 'message_required' });
});
