/*
 * Talks to the Eye, the voice assistant of the one-page app, and checks what it says, shows and
 * does. Words reach it in two ways: through the phone's microphone, where the name and the
 * listening state matter, or through say, which hands the text straight to the command handler.
 * Spoken replies gather in app.heard, which hears searches until a line matches. Many steps answer
 * a question asked just before, so their order can't be changed.
 */
import { expect } from 'vitest';
import { type App, driveAlong, standAt, test } from '../../kit/test.ts';

const HERE = { lat: 42.3601, lng: -71.0589 };
const WORK = { lat: 42.3488, lng: -71.0852 };
const say = (app: App, words: string) => app.page.evaluate((text) => void window.KT2!.eyeCommand!(text), words);
/**
 * The whole of app.heard is searched, so a pattern that an earlier sentence already matches is met
 * at once. Where a sentence may come twice, the tests count instead.
 */
const hears = (app: App, line: RegExp, seconds?: number) => app.until(() => app.heard.some(({ text }) => line.test(text)), seconds);

test('the Eye hears its name, what is said after it and the answer to its question, and has one voice with the guidance', async ({ app }) => {
  await app.open('/kt2');
  await app.drive(standAt(HERE, 3));
  await app.page.getByText('Enable Korvel Eye Voice').tap();
  await hears(app, /^Good |^Welcome back/);
  await app.pass(6);
  await app.phone.say('what a day');
  await app.pass(2);
  // Counted after the greeting and the remark without the name, so the two lines expected below
  // are the reply to the name and the answer to the question.
  const before = app.heard.length;
  await app.phone.say('Korvel');
  await hears(app, /^I'm listening\.$/);
  await app.pass(3);
  await app.phone.say('what road is this');
  await hears(app, /^You're on /);
  expect(app.heard.slice(before).map(({ text }) => text)).toHaveLength(2);
  await app.screenshot('one-page-eye');

  await app.pass(6);
  await app.phone.say("Korvel, I'm low on gas");
  await hears(app, /gas station\?$/);
  // The answer goes through the microphone, so it is spoken when the orb shows that the Eye
  // listens again after its own question.
  await app.until(() => app.page.isVisible('#ktMicOrb.listening'));
  await app.pass(1);
  await app.phone.say('yes');
  await hears(app, /^Starting route to /);
  await app.pass(10);

  // Who looks at the road in the middle of a sentence is heard to its end.
  await app.phone.say('Korvel, take me to');
  await app.pass(1);
  await app.phone.say('the nearest pharmacy');
  await hears(app, /^Starting route to .*Pharmacy/);
  await app.pass(10);

  const askForLights = () => say(app, 'are there traffic lights around me');
  const answers = () => app.heard.filter(({ text }) => /^I found \d+ traffic controls/.test(text));
  // The lights are asked about while the turn is being spoken. The turn must be heard to its end,
  // with cut false, and the answer comes as well.
  await app.page.evaluate(() => window.ktSpeakOnce!('Turn left now.', { isUrgent: true }));
  await askForLights();
  await app.until(() => answers().length === 1);
  expect(app.heard.find(({ text }) => text === 'Turn left now.')).toMatchObject({ cut: false });
  await say(app, 'mute');
  await askForLights();
  await app.pass(10);
  // Still the one answer from before: once muted, the Eye stays silent on the same question.
  expect(answers()).toHaveLength(1);
});

test('a sign that a driver tells of is asked about while the drive goes on, and lies where they saw it', async ({ app }) => {
  await app.open('/kt2');
  await app.drive(standAt(HERE, 3));
  await say(app, 'take me to 12 Depot Road');
  await hears(app, /^Starting route/);
  await app.pass(8);
  const QUESTION = /^Korvel Eye sees\/reports a traffic signals here\. Add it to the map for confirmation data\?$/;
  await say(app, "there's a red light");
  await hears(app, QUESTION);
  await app.screenshot('one-page-eye-sign');
  await app.until(() => app.page.isVisible('#ktMicOrb.listening'));
  // The car moves on between the question and the yes. The report must carry HERE, where the sign
  // was seen, and not WORK, where it was confirmed.
  await app.drive(standAt(WORK, 1));
  await app.phone.say('yes');
  await hears(app, /^traffic signals added to Korvel Tambo map intelligence\.$/);
  expect(app.backend.faults.received.findLast(({ path }) => path.endsWith('/control/report'))?.body).toMatchObject({ type: 'traffic_signals', ...HERE });

  await say(app, "there's a stop sign");
  await app.page.tap('.kt-question-card [data-no]');
  await hears(app, /^Okay, I will not save it\.$/);
  // The question is put on a card of the page, never in a dialog of the browser, which would block
  // the page.
  expect(app.dialogs.texts).toEqual([]);
});

test('a drive that the Eye begins is told of once, and seen whatever was open', async ({ app }) => {
  await app.open('/kt2');
  await app.drive(standAt(HERE, 3));
  await app.page.getByText('Enable Korvel Eye Voice').tap();
  await hears(app, /ready|listening/);
  // Leaves a screen open on top of the profile, so the drive has something to clear away before
  // the map can be seen.
  await app.page.tap('#kt-bottom-nav >> text=Profile');
  await app.page.locator('[data-screen="profile"]').getByText('Messaging Center', { exact: true }).tap();
  await app.pass(1);
  await say(app, 'take me to 12 Depot Road');
  await hears(app, /^Starting route/);
  await app.pass(8);
  // Both ways of announcing a start are gathered, so a second voice telling of the same drive
  // would make the list longer than one.
  const starts = app.heard.map(({ text }) => text).filter((text) => /Starting route|started/.test(text));
  expect(starts).toEqual([expect.stringMatching(/^Starting route to 12 Depot Road\. Drive safe\. Continue on .+\.$/)]);
  expect(await app.page.locator('[data-back]:visible').count()).toBe(0);
  await app.screenshot('one-page-eye-start');

  // A screen that the driver asks for isn't hidden either.
  await app.page.evaluate(() => void window.KT2!.msgCenterOpen!());
  await say(app, 'open settings');
  expect(await app.page.isVisible('[data-screen="settings"]')).toBe(true);
  expect(await app.page.locator('[data-back]:visible').count()).toBe(0);
});

test('of several places the first is offered, and driven to without a touch', async ({ app }) => {
  await app.open('/kt2');
  await app.drive(standAt(HERE, 3));
  await say(app, 'start the drive');
  // With no place named yet, the same words that start the drive further down lead to a question.
  await hears(app, /^Tell me where you want to go\.$/);
  await say(app, 'take me to Hazel Grill');
  await hears(app, /^I found several places for hazel grill\. Should I go to Hazel Grill, .+\?$/);
  expect(await app.page.isVisible('.kt-has-results .kt-search-result')).toBe(true);
  // Stands for a yes to the question just asked, and so takes the first place found.
  await say(app, 'start the drive');
  await hears(app, /^Starting route to Hazel Grill\./);
  // Who is guided keeps the map while they are asked.
  await say(app, 'find coffee');
  await hears(app, /^I found several places for .*coffee/);
  expect(await app.page.isVisible('[data-screen="search"]')).toBe(false);
});

test.for([
  ['take me home', 'Home'],
  ['I want to go to work', 'Work'],
])('"%s" leads to the saved place without a touch', async ([words, name], { app }) => {
  // Stored before the page opens, so the places are there when it loads. Both share the same
  // coordinates, so the name in the reply tells which one was taken.
  await app.store('kt_saved_places', [
    { id: 'home', type: 'home', name: 'Home', address: '12 Depot Road', ...WORK },
    { id: 'work', type: 'work', name: 'Work', address: '3 Canal Road', ...WORK },
  ]);
  await app.open('/kt2');
  await app.drive(standAt(HERE, 3));
  await say(app, words!);
  // The first phrase is an order and starts at once; the second is a wish, so the Eye asks before
  // it starts.
  if (name === 'Work') {
    await hears(app, /^Should I start a route to work\?$/);
    await say(app, 'yes');
  }
  await hears(app, new RegExp(`^Starting route to ${name}\\.`));
  expect(await app.page.evaluate(() => window.KT2!.routeGet!().active)).toBe(true);
});

test('the Eye says what this page can’t do, and keeps a corrected limit', async ({ app }) => {
  await app.open('/kt2');
  await app.drive(standAt(HERE, 3));
  // The rows are one conversation: the yes in the last answers the question raised by the limit in
  // the row before.
  for (const [words, answer] of [
    ['open playlist two', /^I can't find a playlist called two\.$/],
    ['what do you see', /^I can't watch the road on this page\.$/],
    ['the limit here is 45', /Should I save that correction\?$/],
    ['yes', /^Speed limit saved as 45/],
  ] as const) {
    await say(app, words);
    await hears(app, answer);
  }
  expect(await app.stored('kt_speed_limit_corrections_v1')).toMatchObject([{ mph: 45, lat: HERE.lat }]);

  // What was called for by voice is called off by voice.
  await say(app, 'mayday');
  await app.until(() => app.page.isVisible('#kt-sos-countdown'));
  await say(app, 'no, cancel');
  await hears(app, /^SOS cancelled\.$/);
  // Time passes after the cancelling, so that a countdown still running would show itself by
  // sending the alert.
  await app.pass(6);
  expect(app.backend.faults.received.map(({ path }) => path)).not.toContain('/sos/alert');
});

test('the camera takes the place of the map only once it has a picture', async ({ app }) => {
  await app.open('/kt2');
  await app.drive(standAt(HERE, 3));
  await app.page.tap('[data-action="nav-ar"]');
  const opacity = () => app.page.evaluate(() => getComputedStyle(document.querySelector('#kt-map-container')!).opacity);
  // The map turns transparent when the camera has its picture, so this is waited for and not
  // expected at once.
  await app.until(async () => (await opacity()) === '0');
  await app.screenshot('one-page-camera');
  // Asked for again, it stays; Back leaves it.
  await say(app, 'open camera');
  // The spoken command opens and never closes, whereas the button used further down switches: one
  // tap shows the camera, the next brings back the map.
  expect(await opacity()).toBe('0');
  expect(await app.page.evaluate(() => window.KT2 && window.KT2!.getKorvelEyeContext!().mode)).toBe('ar');
  await app.page.goBack();
  await app.until(async () => (await opacity()) === '1');
  await app.page.tap('[data-action="nav-ar"]');
  expect(await opacity()).toBe('0');
  await app.page.tap('[data-action="nav-ar"]');
  expect(await opacity()).toBe('1');

  await app.phone.refuse('camera');
  await app.open('/kt2');
  await app.page.tap('[data-action="nav-ar"]');
  await app.until(async () => /Camera permission/.test((await app.page.textContent('#kt-toast')) ?? ''));
  // Without permission there is no picture, so the map must stay visible behind the message.
  expect(await opacity()).toBe('1');
});

test('a pothole reported by voice lies where the driver is, also after one that was dismissed', async ({ app }) => {
  const [route] = await app.routes(HERE, WORK);
  const track = driveAlong(route!);
  await app.open('/kt2');
  await app.drive(track.slice(0, 10));
  const report = () => app.page.evaluate(() => void window.KT2!.eyeCommand!('report a pothole'));
  await report();
  const pothole = app.page.getByRole('button', { name: 'Pothole' });
  // The solid outline marks the type chosen by the spoken report. Waiting for it makes sure the
  // choice has been made before it is tapped and dismissed.
  await app.until(() => pothole.evaluate((button) => button.style.outlineStyle === 'solid'));
  await pothole.tap();
  await app.page.tap('#kt-hz-dismiss');
  await app.drive(track.slice(10, 80));
  await report();
  await app.page.getByRole('button', { name: 'Pothole' }).tap();
  await app.page.tap('#kt-hz-confirm');
  await app.until(async () => /reported/.test((await app.page.textContent('#kt-toast')) ?? ''));
  // The second stretch ends with index 79, so this is where the car stands when the report is
  // confirmed.
  const { lat, lng } = track[79]!;
  const list = await app.page.evaluate((at) => fetch(`/api/korvel-tambo/community-hazards?${at}`).then((reply) => reply.json()), `lat=${lat}&lng=${lng}&radius=100`);
  // Exactly one hazard near that point: the dismissed report left nothing here, and the confirmed
  // one didn't keep the place of the first.
  expect(list.results).toMatchObject([{ type: 'pothole' }]);
});

test('an Eye that may not listen neither says nor shows that it does', async ({ app }) => {
  await app.phone.refuse('microphone');
  await app.open('/kt2');
  await app.drive(standAt(HERE, 3));
  await app.page.getByText('Enable Korvel Eye Voice').tap();
  await app.pass(4);
  expect(app.heard).toEqual([]);
  // With the microphone refused, the tile keeps the word it has when the Eye isn't listening.
  expect(await app.page.textContent('#ktMicOrb')).toContain('Active');
});

test('the tile says what the Eye does now, and after a warning again whether it listens', async ({ app }) => {
  const word = async () => (await app.page.innerText('#ktMicOrb')).trim();
  const becomes = (wanted: string) => app.until(async () => (await word()) === wanted);
  await app.open('/kt2');
  await app.drive(standAt(HERE, 3));
  expect(await word()).toBe('Active');
  // Each tap switches listening on or off, and the word on the tile follows at once.
  await app.page.tap('#ktMicOrb');
  expect(await word()).toBe('Listening');
  await app.page.tap('#ktMicOrb');
  expect(await word()).toBe('Active');

  await app.page.getByText('Enable Korvel Eye Voice').tap();
  await becomes('Speaking');
  await becomes('Listening');
  const show = (mode: string) => app.page.evaluate((mode) => window.KT2!.eyeWaveform!.setStatus(mode), mode);
  await show('warning');
  expect(await word()).toBe('Warning');
  // Idle after a warning must bring back Listening, because the voice is still on; falling to
  // Active would claim that the Eye had stopped.
  await show('idle');
  expect(await word()).toBe('Listening');

  await app.pass(2);
  // Replies are held back so that Processing lasts long enough to be seen before the answer is
  // spoken.
  await app.phone.delayReplies({ '/api/': 3 });
  await app.phone.say('Korvel, why is the sky blue');
  await becomes('Processing');
  await becomes('Speaking');
  await becomes('Listening');
});
