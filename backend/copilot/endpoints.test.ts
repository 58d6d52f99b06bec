/*
 * Checks the co-pilot's wording and its fallbacks through real HTTP requests to one backend. The
 * long table asks everything from the same context, so a changed answer points to the choice of
 * words and not to the facts. Later tests send the shapes of request that other pages use, report
 * a hazard, and put a small local server in the place of the language model. The backend keeps
 * reports between tests, so the rows that expect none rely on running before the pothole is
 * reported.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { json } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type Backend, startBackend } from '../server.ts';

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
 * Arrival, minutes and miles are all given, so the answers about time and distance can be checked
 * in their fullest form. A heading of 95 degrees is nearest to east.
 */
const context = {
  ...HERE,
  speed: 31,
  heading: 95,
  routeActive: true,
  destination: 'Mill Pond',
  nextInstruction: 'Turn left onto Canal Road',
  remainingMiles: 5,
  remainingMinutes: 12,
  arrival: '09:12',
  vision: [
    { class: 'car', seenFrames: 6, frequency: 2 },
    { class: 'person', seenFrames: 3, frequency: 1 },
  ],
};

test.each([
  ['What road is this?', /^You're on .+ in .+\.$/],
  ["what's the speed limit", /^The limit here is \d+|^I don't know of a posted limit/],
  ['where do I turn', 'Next, turn left onto Canal Road.'],
  ['is it going to rain', /^I can't answer that here\./],
  ['turn up the volume', /^I can't answer that here\./],
  ['how far is it', "You're on the way to Mill Pond. 12 minutes, 5.0 miles to go."],
  ['when will we get there', 'You arrive around 09:12, in 12 minutes.'],
  ['how far is it to Depot Road', /^Depot Road is .+ miles away/],
  ['how far is it to Atlantis', "I don't know how far that is."],
  ['how far is the moon', "I don't know how far that is."],
  ['how much longer', "You're on the way to Mill Pond. 12 minutes, 5.0 miles to go."],
  ['when do we get to the gas station', "I don't know when you'll get there."],
  ['when do we arrive at the destination', 'You arrive around 09:12, in 12 minutes.'],
  ['how far is the next exit', "I don't know the next exit."],
  ['how far have we driven', /^I can't answer that here\./],
  ['how far is the nearest accident', 'Nobody has reported an accident near you.'],
  ['how long is the Nile', /^I can't answer that here\./],
  ['am I going too fast', /^You're going 31 miles per hour\. (?:The limit here is \d+|I don't know of a posted limit)/],
  ["I've had an accident", /\bSOS\b/],
  ['somebody crashed into me', /\bSOS\b/],
  ['the nearest hospital, please', /^The nearest is /],
  ['The police just stopped me', "Stay calm. Safety mode isn't available here."],
  ['I just saw an accident', 'Say "report a hazard" to warn other drivers.'],
  ['the road is flooded', 'Say "report a hazard" to warn other drivers.'],
  ['is the road flooded', 'Nobody has reported flooding near you.'],
  ['which way am I heading', "You're heading east."],
  ['which road do I take next', 'Next, turn left onto Canal Road.'],
  ['when will I get home', "I don't know when you'll get there."],
  ['will we be late', 'You arrive around 09:12, in 12 minutes.'],
  ["how's the traffic", 'Nobody has reported heavy traffic near you.'],
  ['is there an ambulance ahead', 'Nobody has reported an emergency vehicle near you.'],
  ['where can I pull over', /^The nearest is .+ (?:Parking|Garage), /],
  ['can I turn right on red', /^I can't answer that here\./],
  ['what is love', /^I can't answer that here\./],
  ['what do you see', 'I see 2 cars and one person.'],
  ['is there a gas station nearby', /^The nearest is .+ miles away, .+\.$/],
  ['where can I park', /^The nearest is .+ (?:Parking|Garage), /],
  ['tell me where we are', /^You're on .+ in .+\.$/],
  ['stop', /^I can't answer that here\./],
  ['tell me a joke', /^I can't answer that here\./],
  ['hey korvel', "I'm here. What do you need?"],
])('%s', async (text, answer) => {
  const { ok, reply } = await post('korvel-tambo/korvel-eye/copilot', { text, context });
  expect(ok).toBe(true);
  // Strings are compared whole, so a sentence too many fails as well.
  expect(reply).toEqual(typeof answer === 'string' ? answer : expect.stringMatching(answer));
});

test('the drive page, which words its turns itself, hears them so', async () => {
  // No position is sent, so the answer rests on the route alone. The final full stop is taken off
  // and put back, and the leading "Next," keeps a second one from being added.
  const asked = { transcript: 'where do I turn', appState: { navigating: true }, route: { nextInstruction: 'Next, turn right onto Depot Road.' } };
  expect(await post('korvel-eye/copilot', asked)).toMatchObject({ copilot: { reply: 'Next, turn right onto Depot Road.' } });
});

test('what drivers reported is known to the next one', async () => {
  // Made anew at each call, since the same question is asked before and after the report.
  const ask = (transcript = 'anything ahead?') => post('korvel-eye/chat', { transcript, gps: HERE });
  expect(await ask()).toMatchObject({ reply: { text: 'Nobody has reported anything near you.' } });
  // North by about 1,112 metres, which is 0.69 miles.
  await post('korvel-tambo/community-hazards', { type: 'pothole', source: 'korvel_eye', lat: HERE.lat + 0.01, lng: HERE.lng });
  expect(await ask()).toMatchObject({ reply: { text: 'Drivers reported a pothole 0.7 miles away.' } });
  // The pothole is still stored, but it is of another kind than the one asked for.
  expect(await ask('is there an accident ahead')).toMatchObject({ reply: { text: 'Nobody has reported an accident near you.' } });
});

test('unasked it says one sentence about what the camera sees, or nothing about mere traffic', async () => {
  const remark = (vision: object[]) =>
    post('korvel-eye/chat', { message: '[PROACTIVE] Briefly describe what you observe.', pageContext: { location: HERE, vision } });
  // The number told is freq, 2; the count of 4 isn't used. The cars come first in the list and are
  // still left out.
  expect(await remark([{ class: 'car', count: 6, freq: 3 }, { class: 'person', count: 4, freq: 2 }])).toEqual({ ok: true, reply: { text: 'I see 2 people.' } });
  expect(await remark([{ class: 'car', count: 6, freq: 3 }])).toEqual({ ok: true, reply: { text: '' } });
  expect(await post('korvel-eye/chat', {})).toMatchObject({ ok: false, error: 'message_required' });
});

test('a language model answers from the same facts, and its failure leaves the own answers', async () => {
  const asked: string[] = [];
  // The handler reads both variables at each request, so the test can change how the model behaves
  // without a new server.
  let status = 200;
  let content = 'Left in a moment.';
  const model = createServer(async (request, response) => {
    asked.push(JSON.stringify(await json(request)));
    response.writeHead(status).end(JSON.stringify({ choices: [{ message: { content } }] }));
  });
  // Port 0 lets the system choose a free one, so the address can be read only once the server
  // listens.
  await new Promise<void>((resolve) => model.listen(0, '127.0.0.1', resolve));
  // This works on a backend that already runs because the key and the service's address are read
  // again for each question.
  vi.stubEnv('OPENAI_API_KEY', 'a key');
  vi.stubEnv('OPENAI_BASE_URL', `http://127.0.0.1:${(model.address() as AddressInfo).port}`);
  // The failure below is expected to be logged, and would clutter the test's output.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const ask = () => post('korvel-tambo/korvel-eye/talk', { text: 'where do I turn', context });
  expect(await ask()).toEqual({ ok: true, reply: 'Left in a moment.' });
  // The model heard the raw instruction as a fact; the wording with "Next," belongs to the
  // backend's own answers.
  expect(asked[0]).toContain('Turn left onto Canal Road');
  status = 500;
  // The driver notices nothing of the failure: ok stays true and the answer comes from the same
  // facts.
  expect(await ask()).toEqual({ ok: true, reply: 'Next, turn left onto Canal Road.' });
  // A model that succeeds but says nothing is treated like one that failed.
  [status, content] = [200, ''];
  expect(await ask()).toEqual({ ok: true, reply: 'Next, turn left onto Canal Road.' });
  // Puts the environment back, so that no later question is sent to the server closed on the next
  // line.
  vi.unstubAllEnvs();
  model.close();
});
