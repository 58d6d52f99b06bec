/*
 * Talks to the map page through a phone that speaks and hears on command, and checks what the
 * driver gets to hear. A test places the car with stand or driveToWork, speaks with ask, and waits
 * with hears for a line in app.heard, the growing record of what was said aloud. Beside the lines,
 * the tests look at app.leftFor for pages the driver was taken to, at the route the page holds,
 * and at what the phone has stored. A route to resume, or a phone that lacks something, has to be
 * set up before the page opens.
 */
import { expect } from 'vitest';
import { pointAt } from '../../lib/geo.ts';
import { type App, driveAlong, standAt, test } from '../kit/test.ts';

const HERE = { lat: 42.3601, lng: -71.0589 };
const WORK = { name: 'Work', ...pointAt(HERE.lat, HERE.lng, 240, 2500) };

/**
 * Lines that were cut short are in here too, whereas hears passes over them.
 */
const lines = (app: App) => app.heard.map(({ text }) => text);
const bubble = (app: App) => app.page.textContent('#ktKorvelBubble');
const isListening = (app: App) => app.page.isVisible('#ktMicOrb.listening');
/**
 * A string has to equal the whole line, a pattern may match a part of it. The record is searched
 * from its start, so a line from earlier in the test counts as well. To show that something was
 * said later or only once, compare the list of lines or the times.
 */
const hears = (app: App, line: string | RegExp, seconds?: number) =>
  app.until(() => app.heard.some(({ text, cut }) => !cut && (typeof line === 'string' ? text === line : line.test(text))), seconds);

/**
 * Taps only if the orb is not listening yet, because after a question of its own the page opens
 * the microphone by itself. The orb has to show that it listens as soon as the tap is done,
 * without any waiting.
 */
async function ask(app: App, words: string): Promise<void> {
  if (!(await isListening(app))) await app.page.tap('#ktMicOrb');
  expect(await isListening(app)).toBe(true);
  await app.pass(1);
  await app.phone.say(words);
}

async function stand(app: App): Promise<void> {
  await app.open('/kt');
  await app.drive(standAt(HERE, 3));
}

/** On the way to work, some seconds before a turn is called. */
async function driveToWork(app: App) {
  // The route is computed and stored before the page opens, so that the page finds it active while
  // loading. The track along it is only handed back: the tests drive it in slices, as far as they
  // need.
  const [route] = await app.routes(HERE, WORK);
  await app.store('kt_route_state', { active: true, destination: WORK, selectedRoute: route, startedAt: Date.now() });
  await app.open('/kt');
  return driveAlong(route!);
}

test('a parked driver asks for a place, is guided there, and asks on', async ({ app }) => {
  await stand(app);
  await ask(app, 'take me to the nearest gas station');
  await hears(app, /^Starting route to /);
  await hears(app, /^Route started\./);
  // Nobody left the map for it.
  expect(app.leftFor).toEqual([]);
  // Asked after both lines about the start were heard to their end, so the answer has to name the
  // road and the running route.
  await ask(app, 'what road is this');
  await hears(app, /^You're on .* Your route is active to /);
  await app.screenshot('eye-answer');
});

test('a driver on the way to work turns round at a word, and is guided all along', async ({ app }) => {
  // The same id goes into the phone's storage and into the saved place below. That is how the page
  // finds this home as the driver's own.
  const deviceId = 'ktd-0123456789abcdef';
  await app.store('kt_device_id', deviceId);
  const track = await driveToWork(app);
  await app.page.evaluate(
    (body) => fetch('/api/korvel-tambo/saved-places/save', { method: 'POST', headers: { 'Content-Type': 'application/json' }, body }),
    JSON.stringify({ deviceId, place: { type: 'home', address: 'Tanner Court' } }),
  );
  await app.drive(track.slice(0, 20));
  await ask(app, 'take me home');
  // The place was saved without a town. The question names the one that was found for it, and the
  // driver agrees before the new route is announced.
  await hears(app, /^Is Home at Tanner Court, Marlport, .+ away\?$/);
  await app.until(() => isListening(app));
  await ask(app, 'yes');
  await hears(app, 'Starting route to Home. Drive safe.');
  // The spoken line alone would not show that Home has replaced Work in the route the page holds.
  const { active, destination } = await app.page.evaluate(() => window.KT2!.routeGet!());
  expect({ active, name: destination!.name }).toEqual({ active: true, name: 'Home' });
  expect(app.leftFor).toEqual([]);

  await ask(app, 'how long to go');
  await hears(app, /^About \d+ minutes? remaining\. Arriving around .* miles to go\.$/);
  await ask(app, 'the traffic is terrible');
  await hears(app, /alternate route\?$/);
  await app.until(() => isListening(app));
  await ask(app, 'yes');
  await hears(app, "There's no better route right now.");
  // The search for a better route found none and must have left the route to Home running, or
  // there would be nothing to end here.
  await ask(app, 'cancel the route');
  await hears(app, 'Route ended.');
  expect(await app.page.evaluate(() => window.KT2!.routeGet!().active)).toBe(false);
  // The same question as before, now without a route: the answer has to change with the state.
  await ask(app, 'how long to go');
  await hears(app, 'No active route. Start navigation first.');
});

test('without a connection nobody is led off the map', async ({ app }) => {
  const track = await driveToWork(app);
  await app.drive(track.slice(0, 10));
  // The connection goes only now, because the page and the route had to be loaded with it.
  await app.page.context().setOffline(true);
  await ask(app, 'take me to the nearest gas station');
  await hears(app, "I can't look up the nearest gas station. Try again in a moment.");
  await ask(app, 'open settings');
  await hears(app, "I can't open that without a connection.");
  expect(app.leftFor).toEqual([]);
  // Staying on the map is half of it. The failed request must not have ended the route to work
  // either.
  expect(await app.page.evaluate(() => window.KT2!.routeGet!().active)).toBe(true);
});

test('help that nobody can give by voice becomes an emergency call', async ({ app }) => {
  await stand(app);
  await ask(app, 'I need help');
  await app.until(() => app.page.isVisible('#kt-sos-countdown'));
  // Its seconds begin when the driver has heard of it, and can be heard.
  await app.until(() => isListening(app));
  await app.pass(2);
  await app.phone.say('yes');
  // Into a turn that is being called.
  await app.page.evaluate(() => window.ktSpeakOnce!('In 800 feet, turn left onto Canal Road.', { isUrgent: true }));
  // The cancelling comes a second into the urgent line, so it has to be understood while the page
  // itself is speaking.
  await app.pass(1);
  await app.phone.say('cancel');
  await hears(app, 'SOS cancelled.');
  // A turn that had to wait for the line is called right behind it.
  await ask(app, 'call an ambulance');
  await app.until(() => isListening(app));
  await app.page.evaluate(() => window.ktSpeakOnce!('In 600 feet, turn left onto Canal Road.', { isUrgent: true }));
  await app.phone.say('cancel');
  await hears(app, 'SOS cancelled.');
  await app.pass(6);
  // Two countdowns were cancelled, and six more seconds have passed without an alert. This has to
  // be checked before the next call for help, which is left to run out.
  expect(app.backend.faults.received.map(({ path }) => path)).not.toContain('/sos/alert');

  await ask(app, 'mayday');
  // Gets 20 seconds, because the countdown has to run out before there is a result to tell.
  await hears(app, /not sent|nobody|no help/i, 20);
  // Whoever says "cancel" now no longer means the countdown.
  await app.pass(1);
  expect(await isListening(app)).toBe(false);
  await app.screenshot('eye-sos');
});

// A "no" with more words around it is not taken as a refusal: "no stop it get off me" brings the
// question a second time. After "no leave me alone" the page says nothing more, but goes on
// listening for a yes.
test.for(['/kt', '/kt2'])('on %s whoever may need help is asked twice, and heard long after', async (path, { app }) => {
  await app.open(path);
  await app.drive(standAt(HERE, 3));
  await app.page.evaluate(() => window.ktListen!());
  await app.pass(1);
  await app.phone.say("he's hurting me");
  const asked = () => lines(app).filter((line) => line.startsWith('Do you need help?')).length;
  // Does not tap, unlike ask: the microphone has to open by itself after the question.
  const answer = async (words: string) => {
    await app.until(() => isListening(app));
    await app.pass(1);
    await app.phone.say(words);
    await app.pass(2);
  };
  await app.until(() => asked() === 1);
  await answer('no stop it get off me');
  await app.until(() => asked() === 2);
  await answer('no leave me alone');
  // Longer than any microphone stays open
  await app.pass(25);
  // The two questions are all that was said, so the second answer brought neither a third question
  // nor an SOS.
  expect(lines(app)).toHaveLength(2);
  await answer('yes please');
  await hears(app, /^Starting an SOS\./);
});

test('a choice between places is shown on the search page, after it was said', async ({ app }) => {
  await stand(app);
  await ask(app, 'find coffee');
  await app.arrive('/korvel-tambo-shell/search-v2');
  // The last line must be there in full, which shows that the page waited for its end before
  // leaving.
  expect(app.heard.at(-1)).toMatchObject({ text: 'I found several places for coffee. Opening search.', cut: false });
  expect(await app.page.inputValue('input')).toBe('coffee');
});

test('an offer is accepted with one word, without a tap', async ({ app }) => {
  await stand(app);
  await ask(app, "I'm low on gas");
  await hears(app, 'Want me to find the nearest gas station?');
  // Nobody has tapped since the question, so the page must have opened the microphone itself.
  await app.until(() => isListening(app));
  // A driver who taps to make sure is listened to all the same.
  await app.page.tap('#ktMicOrb');
  await app.pass(1);
  await app.phone.say('yes');
  await hears(app, /^Starting route to /);
});

test('who else talks after a question of the Eye neither answers it nor leads the driver away', async ({ app }) => {
  await stand(app);
  await ask(app, "I'm low on gas");
  await app.until(() => isListening(app));
  await app.pass(1);
  // Neither commands nor near answers may count here. Even "yes please" leaves the offer open,
  // although it starts an SOS in the test above; the bare "yes" at the end is what accepts it.
  for (const talk of ['go to your local dealer today', 'we have to go to the dentist tomorrow', 'I left my camera in the trunk', 'do you want some gum', 'yes please', 'of course', 'what road is this']) {
    await app.phone.say(talk);
    await app.pass(1);
  }
  // Comparing the whole list also shows that the question was not repeated and that "what road is
  // this" got no answer.
  expect(lines(app)).toEqual(['Want me to find the nearest gas station?']);
  await app.phone.say('yes');
  await hears(app, /^Starting route to /);
});

test('a question asked while a turn is announced is answered behind it', async ({ app }) => {
  const track = await driveToWork(app);
  const turn = () => app.heard.find(({ text }) => /turn left|turn right/i.test(text));
  let reached = 0;
  // Drives one point at a time: the slice begins at the old value of reached and ends at the
  // raised one, so first 0 to 1, then 1 to 2. The loop ends right when a turn is called, and the
  // question falls into that call.
  while (!turn() && reached < track.length) await app.drive(track.slice(reached, ++reached));
  await ask(app, 'what road is this');
  await app.drive(track.slice(reached, reached + 10));
  const answer = app.heard.find(({ text }) => text.startsWith("You're on "));
  expect(answer).toMatchObject({ cut: false });
  expect(turn()).toMatchObject({ cut: false });
  // Both lines are complete, so a later time means that the answer waited behind the turn and did
  // not cut it off.
  expect(answer!.time).toBeGreaterThan(turn()!.time);

  // The call of a turn answers who asked for it: what was true before is wrong behind it.
  const metres = () => app.page.evaluate(() => (window.KT2!.routeGet!() as { distanceToManeuverM?: number }).distanceToManeuverM ?? Infinity);
  // The ten points driven during the answer were sliced without raising reached, so they are added
  // here. Otherwise the car would jump back.
  reached += 10;
  // While the page has no distance to the turn, Infinity keeps the car driving. It stops at 65
  // metres or less, close enough for the final call to come soon after the question.
  while ((await metres()) > 65) await app.drive(track.slice(reached, ++reached));
  await ask(app, 'where do I turn next');
  await app.drive(track.slice(reached, reached + 10));
  const told = lines(app).slice(lines(app).findLastIndex((line) => line.startsWith('Now, turn')) - 1);
  expect(told).toEqual([expect.stringMatching(/^in \d+ feet, turn/i), expect.stringMatching(/^Now, turn/)]);
});

test('while the Eye listens only urgent lines are said, and what drowns in one is asked for again', async ({ app }) => {
  await stand(app);
  await app.page.tap('#ktMicOrb');
  await app.page.evaluate(() => {
    window.ktSpeak!('The bridge is five miles away.');
    window.ktSpeak!('Turn left now.', { isUrgent: true });
  });
  await app.until(() => lines(app).includes('Turn left now.'));
  // The microphone picks up the page's own urgent line mixed with the start of a question. Nothing
  // certain can be made of that, so the page asks for it again once the line it held back has been
  // said.
  await app.phone.say('turn left now what road');
  expect(lines(app)).toEqual(['Turn left now.']);
  await hears(app, 'The bridge is five miles away.');
  await hears(app, 'Say that again, please.');
  await app.until(() => isListening(app));
  await app.pass(1);
  await app.phone.say('what road is this');
  await hears(app, /^You're on /);
});

test('an urgent line cuts into an answer, which is heard afterwards', async ({ app }) => {
  await stand(app);
  await ask(app, 'what can you do');
  await app.until(() => lines(app).some((line) => line.startsWith('I can help with')));
  await app.pass(1);
  await app.page.evaluate(() => window.ktSpeak!('Turn left now.', { isUrgent: true }));
  await app.pass(0.5);
  expect(lines(app).at(-1)).toBe('Turn left now.');
  // As hears passes over lines that were cut, this waits for a second, whole telling of the
  // answer.
  await hears(app, /^I can help with/);
  // Wherever the urgent line stands in the record it must be complete, so the resumed answer has
  // not cut into it.
  expect(app.heard.every(({ text, cut }) => text !== 'Turn left now.' || !cut)).toBe(true);

  // What it had to say on the way is over with the drive.
  await ask(app, 'what can you do');
  await app.pass(1);
  await app.page.evaluate(() => window.ktSpeak!('You have arrived.', { isUrgent: true }));
  // Time enough for the interrupted answer to come back, as it did above. After an arrival it must
  // not.
  await app.pass(10);
  expect(lines(app).at(-1)).toBe('You have arrived.');
});

test('a report by voice opens the recording, and "stop" ends it', async ({ app }) => {
  await stand(app);
  await ask(app, 'report a pothole');
  await app.until(() => app.page.isVisible('#ktBundleRecHUD'));
  // Something has to be recorded before "stop" can end it. This asks the phone again and again for
  // up to 30 seconds.
  await expect.poll(() => app.phone.recorded(), { timeout: 30_000 }).toBeGreaterThan(40_000);
  await app.pass(8);
  await ask(app, 'stop');
  await app.until(async () => !(await app.page.isVisible('#ktBundleRecHUD')));
  await hears(app, 'What did you see?');
  await app.until(() => app.page.isVisible('#ktHazardCompactConfirm'));
  // Closes the confirmation, so that the second report starts from the plain map.
  await app.page.click('#ktHazardCompactConfirm [data-action="dismiss"]');

  await ask(app, 'report a pothole');
  await app.until(() => app.page.isVisible('#ktBundleRecHUD'));
  // Unlike "stop", this throws the recording away: "Deleted." is said, and the recording display
  // is gone.
  await ask(app, 'cancel that');
  await hears(app, 'Deleted.');
  expect(await app.page.isVisible('#ktBundleRecHUD')).toBe(false);
});

test('without the backend the driver hears so once, and the local answers go on', async ({ app }) => {
  await stand(app);
  // Set after the page has opened, so that only the talking fails and not the loading.
  for (const path of ['/api/korvel-eye/chat', '/korvel-eye/copilot', '/korvel-eye/talk']) app.backend.faults.set(path, { status: 503 });
  await ask(app, 'tell me a joke');
  // In the words of whichever of its two services failed first.
  await hears(app, /^I heard? you/);
  // The second failure has time to arrive, and must not be spoken as well.
  await app.pass(10);
  expect(lines(app)).toHaveLength(1);
  await ask(app, 'how fast am I going');
  await hears(app, 'You are not moving right now.');
});

test('without the command entry the page chats by itself, and hands a destination to the search page', async ({ app }) => {
  await stand(app);
  // Takes the command entry away from the loaded page, which then has to answer with what it has
  // itself.
  await app.page.evaluate(() => void (window.KT2!.eyeCommand = undefined));
  await ask(app, 'what road is this');
  await hears(app, /^You're on /);
  await app.pass(4);
  await ask(app, 'Find coffee?');
  await app.arrive('/korvel-tambo-shell/search-v2');
  expect(lines(app).at(-1)).toBe('Finding the closest coffee. Getting directions now.');
  expect(app.leftFor[0]).toMatch(/\?q=coffee&mode=fastest&avoidTolls=1&allowTolls=0&localFirst=1&t=\d+$/);
  // The search page gets the destination twice, in its address and in the phone's storage. The
  // stored one also carries the position it was asked from.
  expect(await app.stored('kt_pending_voice_destination')).toMatchObject({ q: 'coffee', ...HERE, mode: 'fastest' });
});

// One phone refuses the microphone, the other cannot turn speech into words. In both cases the
// question about help needs buttons, since a spoken yes would reach nobody.
test.for(['microphone', 'recogniser'] as const)('whoever types that they are in need, on a phone without its %s, answers by a tap', async (missing, { app }) => {
  if (missing === 'microphone') await app.phone.refuse('microphone');
  else await app.phone.lack('recogniser');
  await stand(app);
  await app.page.tap('#ktMicOrb');
  await app.page.fill('#ktTypedQuestion input', "I'm tired of living");
  await app.page.press('#ktTypedQuestion input', 'Enter');
  await hears(app, 'Do you need help? Should I start an SOS?');
  await app.page.tap('.kt-question-card [data-yes]');
  await app.until(() => app.page.isVisible('#kt-sos-countdown'));
});

test('a phone that cannot hear takes a typed question', async ({ app }) => {
  await app.phone.lack('recogniser');
  await stand(app);
  await app.page.tap('#ktMicOrb');
  expect(await bubble(app)).toBe('Voice not supported');
  await app.screenshot('eye-typed');
  await app.page.fill('#ktTypedQuestion input', 'what road is this');
  await app.page.press('#ktTypedQuestion input', 'Enter');
  await hears(app, /^You're on /);
  await app.page.tap('#ktMicOrb');
  await app.page.fill('#ktTypedQuestion input', 'switch to bike');
  await app.page.press('#ktTypedQuestion input', 'Enter');
  // The change shows in the bubble at once, so there is no waiting for a spoken line.
  expect(await bubble(app)).toBe('🚲 Bike');
  // Whoever types has nobody else in mind.
  await app.page.tap('#ktMicOrb');
  await app.page.fill('#ktTypedQuestion input', "I'm tired of living");
  await app.page.press('#ktTypedQuestion input', 'Enter');
  await hears(app, /^Do you need help\?/);
});

test('a corrected limit is kept at a word, and said to be kept only when it is', async ({ app }) => {
  await stand(app);
  await ask(app, 'the speed limit here is 45');
  await hears(app, 'I heard 45 miles per hour. Should I save that correction?');
  await app.screenshot('eye-limit');
  // The microphone opens by itself after the question, so the yes is said without ask and its tap.
  await app.until(() => isListening(app));
  await app.phone.say('yes');
  await hears(app, 'Speed limit saved as 45 miles per hour.');
  expect(await app.page.isVisible('.kt-question-card')).toBe(false);
  // The list must hold just this one correction, tied to the place where the driver stood.
  expect(await app.stored('kt_speed_limit_corrections_v1')).toMatchObject([{ mph: 45, lat: HERE.lat }]);

  // From here on the phone refuses to store anything, so the next yes cannot be carried out and
  // must not be confirmed as if it were.
  await app.phone.refuseToStore('*');
  await ask(app, 'the limit is 30');
  await app.until(() => isListening(app));
  await app.page.tap('.kt-question-card [data-yes]');
  // Checked without waiting: the tap has answered the question, and the microphone must close with
  // it.
  expect(await isListening(app), 'for an answer that has been given').toBe(false);
  await hears(app, 'The speed limit could not be saved.');
});

test('"What do you see" opens the camera, looks, and closes it again', async ({ app }) => {
  await app.phone.see('🚗🧍🏿‍♂️');
  await stand(app);
  await ask(app, 'what do you see');
  await hears(app, /^I see one (?:car|person) and one (?:car|person)\.$/);
  // The camera was opened for this one look, so nothing may be live once the answer is given.
  expect(await app.page.evaluate(() => window.KTCameraBrokerV20!.live())).toBe(false);
});
