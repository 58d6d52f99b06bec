/*
 * Drives the page by speech along three paths: words handed to `KTHandsFree`, words handed to
 * `KTCopilot`, and a live talk over WebRTC whose service is played by a second peer in the page.
 * The tests compare what was said aloud with the route, the cards and the requests sent. Much
 * depends on which question is open at the moment, since a bare "yes" or "no" belongs to that
 * question, so the order of the spoken lines matters.
 */
import { expect } from 'vitest';
import { type App, driveAlong, standAt, test } from '../../kit/test.ts';
import { outOfReach } from '../out-of-reach.ts';
import { enterDrive, findWays } from './enter.ts';

const home = { lat: 42.3601, lng: -71.0589 };
/**
 * Passes on whether the words were taken as meant for the app, which `said` below checks together
 * with the reply.
 */
const hear = ({ page }: App, text: string) => page.evaluate((text) => window.KTHandsFree!.handle(text), text);

test('spoken words do what they say, and only for whom they are meant', async ({ app }) => {
  await app.phone.moveTo(home);
  await enterDrive(app);
  await app.drive(standAt(home, 2));
  await findWays(app, 'Coffee');
  // Lets time pass before speaking, so that earlier sentences have ended and don't mix into the
  // reply. The result is a pair: whether the words were handled, and all that was said since,
  // joined into one string.
  const said = async (text: string) => {
    await app.pass(10);
    const before = app.heard.length;
    const isHandled = await hear(app, text);
    await app.pass(1);
    return [isHandled, app.heard.slice(before).map((line) => line.text).join(' ')];
  };
  // Without the name and with no question open, the words are left alone and nothing is said.
  expect(await said('stop navigation')).toEqual([false, '']);
  expect(await said('Hey, Korvel!')).toEqual([true, "I'm here."]);
  expect(await said('Korvel, make it scenic')).toEqual([true, 'Korvel Route is ready. Set a destination or start Open Drive and I will favor the scenic route.']);
  expect(await said('Korvel, open drive for an hour and a half')).toEqual([
    true,
    'Open Drive one and a half hours is queued. Route generation must stay within 100 minutes maximum.',
  ]);
  // Either reply is right, since it depends on whether a third way is on offer.
  expect((await said('Korvel, option 3'))[1]).toMatch(/route option|Route 3 selected/);
  expect((await said('Korvel, one.'))[1]).toMatch(/Starting navigation/);
  expect(await app.page.evaluate(() => window.KTState!.navigating)).toBe(true);
  // The order is withdrawn within the same sentence, so the drive must go on without a word.
  expect(await said("Korvel, stop navigation, no, don't")).toEqual([false, '']);
  // Who only thinks of an end is asked, and who wants a stop hears what it costs.
  expect([await said('Korvel, we should cancel the trip'), await said('no')]).toEqual([[true, 'Should I end the route?'], [true, '']]);
  // Nobody's later yes is about that.
  await said('Korvel, we should cancel the trip');
  // The pause lets the question lapse before the "yes". The next round asks again but puts a
  // search in between, so that "yes" must start the new way instead of ending the route.
  await app.pass(20);
  await said('Korvel, yes');
  await said('Korvel, we should cancel the trip');
  await app.page.evaluate(() => window.KTRoute!.search('Hazel Grill'));
  expect((await said('Korvel, yes'))[1]).toMatch(/Starting navigation/);
  expect(await app.page.evaluate(() => window.KTState!.route!.dest.name)).toMatch(/Hazel Grill/);
  // The request becomes a question of its own, and the bare "yes" that follows replaces Hazel
  // Grill with the nearest gas station.
  expect(await said('Korvel, add a gas station on the way')).toEqual([true, "I can't add stops. Should I go to the nearest gas station instead of Hazel Grill?"]);
  expect((await said('yes'))[1]).toMatch(/Starting navigation/);
  expect(await app.page.evaluate(() => window.KTState!.navigating)).toBe(true);
  expect(await said('Korvel Eye, stop navigation')).toEqual([true, 'Navigation cancelled.']);
  expect(await app.page.evaluate(() => [window.KTState!.navigating, window.KTState!.route])).toEqual([false, null]);
});

test('the phone answers what it can itself, keeps what the driver confirms, and asks the backend for the rest', async ({ app }) => {
  await app.phone.moveTo(home);
  await enterDrive(app);
  await app.drive(standAt(home, 2));
  // Counts requests to the copilot so far; differences between two calls show whether a sentence
  // went to the backend.
  const asked = () => app.backend.faults.received.filter(({ path }) => path.includes('/korvel-eye/copilot')).length;
  const tell = (text: string) => app.page.evaluate((text) => window.KTCopilot!.handleSpeech(text), text);
  await tell('Korvel Eye, remind me of my dentist appointment');
  expect(app.heard.some(({ text }) => text.startsWith('I heard you mention something'))).toBe(true);
  await tell('Yes, remember it.');
  expect(await app.stored('ktConfirmedMemories')).toMatchObject([{ text: 'remind me of my dentist appointment' }]);
  const before = asked();
  await tell('Hey, Korvel Eye, what can you do?');
  await app.pass(12);
  await tell('Hey, Korvel.');
  expect(app.heard.at(-1)!.text).toBe("I'm here.");
  // Neither the question about abilities nor the greeting may cost a request, whereas the question
  // about the road below costs exactly one.
  expect(asked()).toBe(before);
  await app.pass(12);
  expect(await tell('what road is this')).toBe(true);
  expect(asked()).toBe(before + 1);
  expect(app.heard.at(-1)!.text).toMatch(/Willow Court/);

  await tell('Korvel, where can I pull over?');
  expect(await app.page.isVisible('#mode')).toBe(false);
  await tell('Someone is following me.');
  // Taken after the driver has spoken of being followed. From here on even a greeting by name must
  // bring no spoken answer, so the count has to stay the same while SAFE is on display.
  const said = app.heard.length;
  await app.pass(12);
  await tell('Hey, Korvel.');
  await app.drive(standAt(home, 2));
  expect(await app.page.textContent('#mode:visible')).toBe('SAFE');
  expect(app.heard.length).toBe(said);
});

test('on the way the Eye tells how far it still is and, at a corner, of this turn and not the next', async ({ app }) => {
  await app.phone.moveTo(home);
  await enterDrive(app);
  await findWays(app, 'Hazel Grill');
  await app.page.click('.route-card[data-route="0"]');
  const track = driveAlong(await app.page.evaluate(() => window.KTState!.route!.geometry));
  // Stops halfway, which leaves road ahead for a remaining time and for a corner still to come.
  const half = Math.round(track.length * 0.5);
  await app.drive(track.slice(0, half));
  const before = app.backend.faults.received.length;
  await app.page.evaluate(() => window.KTCopilot!.handleSpeech('how far is it'));
  // Read before more time passes, so the spoken minutes can be compared with the ones on display.
  // `parseInt` below keeps just the leading number, so a text like "12 min" would give 12.
  const shown = await app.page.textContent('#ktRouteTime');
  // A turn may be called just now.
  await app.pass(5);
  expect(app.heard.at(-1)!.text).toMatch(new RegExp(`^About ${Number.parseInt(shown!, 10)} minutes? remaining\\. Arriving around .* miles to go\\.$`));
  expect(app.backend.faults.received.slice(before).filter(({ path }) => path.includes('korvel-eye'))).toEqual([]);

  const isAtCorner = () => app.page.evaluate(() => window.KTState!.place!.toWaypointM < 60);
  // Feeds one reading at a time and looks before each, so the drive halts at the first reading
  // less than 60 m from the waypoint. A larger step could run past the corner.
  for (let i = half; !(await isAtCorner()); i += 1) await app.drive(track.slice(i, i + 1));
  // Taken at the corner itself; the repeated instruction must begin with this same distance, which
  // the turn after it would not.
  const turn = await app.page.textContent('#topManeuverDistance');
  await app.pass(10);
  await hear(app, 'Korvel, repeat');
  expect(app.heard.at(-1)!.text).toMatch(new RegExp(`^${turn}`));

  const tell = (text: string) => app.page.evaluate((text) => window.KTCopilot!.handleSpeech(text), text);
  // One sentence quotes somebody, one only considers an end, and one takes the order back. None of
  // them may stop the drive.
  for (const talk of ['She told me to cancel the route.', 'We should end the route soon.', "Stop navigation. No, don't."]) await tell(talk);
  expect(await app.page.evaluate(() => window.KTState!.navigating)).toBe(true);

  // What was asked while a turn is called comes after it, and help before everything.
  const askOverTurn = async (question: string) => {
    const before = app.heard.length;
    await app.page.evaluate((question) => {
      window.KTSpeech!.nav('Turn left.', { force: true });
      void window.KTCopilot!.handleSpeech(question);
    }, question);
    await app.pass(8);
    return app.heard.slice(before).filter(({ cut }) => !cut).map(({ text }) => text);
  };
  expect(await askOverTurn('how far is it')).toEqual(['Turn left.', expect.stringMatching(/^About /)]);
  // Mutes the Eye first, to show that the call for help is spoken all the same and that it
  // displaces the turn.
  await app.page.evaluate(() => void (window.KTState!.eyeMuted = true));
  const callForHelp = 'Call 911 if anybody needs help.';
  expect(await askOverTurn('My wife is not breathing')).toEqual([callForHelp]);
  // Who calls again before it is over hears it once more, and not for ever.
  const calledAt = app.heard.length;
  await tell('Call 911');
  await tell('I need a hospital');
  await app.pass(15);
  // Two requests give exactly two entries: the first is cut off by the second, which is spoken to
  // its end. A third entry would mean that it goes on repeating.
  expect(app.heard.slice(calledAt).map(({ text, cut }) => [text, cut])).toEqual([[callForHelp, true], [callForHelp, false]]);
  // The ways to a hospital are offered as cards, yet the drive under way keeps running until the
  // driver chooses.
  await app.until(() => app.page.isVisible('.route-card[data-route="0"]'));
  expect(await app.page.evaluate(() => window.KTState!.navigating)).toBe(true);

  // Ways asked for on the way leave what the driver may need, and go with the drive.
  await hear(app, 'Korvel, make it scenic');
  await app.until(() => app.page.isVisible('.route-card[data-route="0"]'));
  expect(await app.page.evaluate(outOfReach)).toEqual([]);
  await app.page.click('#ktBtnEndRoute');
  expect(await app.page.isVisible('.route-card')).toBe(false);
});

test('home is where the driver lives, and who is on the way elsewhere keeps that way until they say so', async ({ app }) => {
  const deviceId = 'ktd-0123456789abcdef';
  await app.store('kt_device_id', deviceId);
  await app.phone.moveTo(home);
  await enterDrive(app);
  await app.drive(standAt(home, 2));
  // `void` lets the call return at once, so the test has to wait for the effect on the page
  // instead of for the answer.
  const tell = (text: string) => app.page.evaluate((text) => void window.KTCopilot!.handleSpeech(text), text);
  await tell('I want to go home');
  await app.page.getByText('No home address found').waitFor();
  // Saves the home while the page stays open, under the device ID stored above and with an address
  // but no coordinates. The same words that failed before must now find it.
  await app.page.evaluate(
    (body) => fetch('/api/korvel-tambo/saved-places/save', { method: 'POST', headers: { 'Content-Type': 'application/json' }, body }),
    JSON.stringify({ deviceId, place: { type: 'home', address: '54 Magnolia Lane' } }),
  );
  await tell('I want to go home');
  await app.until(() => app.page.isVisible('.route-card[data-route="0"]'));
  expect(await app.page.evaluate(() => window.KTState!.voiceRouteDest!.name)).toBe('Home');
  await app.page.click('.route-card[data-route="0"]');
  await app.pass(10);
  await tell('I want to go to the museum');
  // While a drive is under way, a mere wish is met with the words that would order it, and no
  // cards appear over the current way.
  await app.until(() => app.heard.at(-1)!.text === 'To go there, say "take me to the museum".');
  expect(await app.page.isVisible('.route-card')).toBe(false);
});

test('the voice button says when there is no live voice', async ({ app }) => {
  await enterDrive(app);
  // The refusal is expected here and has to be allowed before the tap that brings it about.
  app.faults.allow(/503/);
  await app.page.click('#voiceBtn');
  await app.page.getByText("Live voice isn't available right now.").waitFor();
  // After the failure no microphone stream may be left open.
  expect(await app.page.evaluate(() => [window.KTVoice!.active, window.KTVoice!.micStream])).toEqual([false, null]);
});

/**
 * Shape of what the second peer hangs on `window`. It is optional because it appears only when the
 * data channel arrives.
 */
type Service = { service?: { channel: RTCDataChannel; told: Array<{ type: string; item?: { output: string } }> } };

/** Begins a live talk. The service is another peer on the same page: `tell` speaks for it, and `told` is what it has heard. */
async function talkLive({ page }: App) {
  // The secret handed out here must come back as the bearer token of the next request, which ties
  // the two steps of the connection together.
  await page.route('**/api/korvel-eye/realtime/session', (route) => route.fulfill({ json: { ok: true, session: { client_secret: { value: 'short-lived' } } } }));
  await page.route('**/v1/realtime?model=*', async (route) => {
    expect(route.request().headers()['authorization']).toBe('Bearer short-lived');
    const answer = await page.evaluate(async (sdp) => {
      const service = new RTCPeerConnection();
      const told: unknown[] = [];
      service.ondatachannel = ({ channel }) => {
        channel.addEventListener('message', ({ data }) => told.push(JSON.parse(data)));
        Object.assign(window, { service: { channel, told } });
      };
      await service.setRemoteDescription({ type: 'offer', sdp });
      await service.setLocalDescription(await service.createAnswer());
      // The answer is sent just once, so it must already contain the ICE candidates. The loop is
      // needed because the state may change to "gathering" before it reaches "complete".
      while (service.iceGatheringState !== 'complete') await new Promise((resolve) => service.addEventListener('icegatheringstatechange', resolve, { once: true }));
      return service.localDescription!.sdp;
    }, route.request().postData()!);
    // Without this header a page asking from another origin could not read the answer.
    await route.fulfill({ body: answer, contentType: 'application/sdp', headers: { 'Access-Control-Allow-Origin': '*' } });
  });
  await page.click('#voiceBtn');
  // Waits for a first message from the app. Both a missing service and an empty list are falsy, so
  // this also covers the time before the channel exists.
  await page.waitForFunction(() => (window as Service).service?.told.length);
  const tell = (event: object) => page.evaluate((event) => (window as Service).service!.channel.send(JSON.stringify(event)), event);
  return {
    tell,
    told: () => page.evaluate(() => (window as Service).service!.told),
    // Sends the transcript event for words the driver is supposed to have spoken.
    write: (transcript: string) => tell({ type: 'conversation.item.input_audio_transcription.completed', transcript }),
  };
}

test('the live voice finds a destination for the driver, and ends with a second tap', async ({ app }) => {
  const { page } = app;
  await app.phone.moveTo(home);
  await enterDrive(app);
  await app.drive(standAt(home, 2));
  const { tell, told, write } = await talkLive(app);
  const driveTo = (destination: string) =>
    tell({ type: 'response.function_call_arguments.done', call_id: 'a', name: 'start_navigation', arguments: JSON.stringify({ destination }) });
  // Who wasn't understood is asked again.
  await driveTo('');
  // The app sends one message at the start, then two for the empty destination, a result and a
  // request to speak, which makes three. The real destination adds a fourth, so index 3 below is
  // its result.
  await app.until(async () => (await told()).length > 2);
  await driveTo('Hazel Grill');
  await app.until(() => page.evaluate(() => window.KTState!.navigating));
  await app.until(async () => (await told()).length > 3);
  expect((await told()).map(({ type }) => type)).toEqual(['session.update', 'conversation.item.create', 'response.create', 'conversation.item.create']);
  expect(JSON.parse((await told())[3]!.item!.output)).toMatchObject({ ok: true });
  // Its words come written down when the drive has begun.
  await write('Navigate to Hazel Grill.');
  // Waits for proof that the transcript has arrived; checking for cards sooner would pass even if
  // it were about to open some.
  await app.until(() => page.evaluate(() => window.KTState!.diag.some(({ msg }) => msg === 'Realtime transcript')));
  expect(await page.isVisible('.route-card')).toBe(false);
  await page.click('#voiceBtn');
  expect(await page.evaluate(() => [window.KTVoice!.active, window.KTVoice!.micStream])).toEqual([false, null]);
});

test('the live voice asks before it sets out for a place far away', async ({ app }) => {
  const { page } = app;
  // 1.7 degrees of latitude are about 189 km, or 117 miles, just beyond the 100 miles named in the
  // refusal. The geocoder also answers the misspelt name with the right one.
  const found = { lat: String(home.lat + 1.7), lon: String(home.lng), display_name: 'Hamburg' };
  await page.route('**/map/geocoder/search?*', (route) => route.fulfill({ json: [found] }));
  await app.phone.moveTo(home);
  await enterDrive(app);
  await app.drive(standAt(home, 2));
  const { tell, told, write } = await talkLive(app);
  await tell({ type: 'response.function_call_arguments.done', call_id: 'a', name: 'start_navigation', arguments: '{"destination":"Hambrug"}' });
  // Index 0 is the session setup, so the second message is the tool's result. It reports a
  // failure, and the drive starts only after the driver's "Yes."
  await app.until(async () => (await told()).length > 1);
  expect(JSON.parse((await told())[1]!.item!.output)).toMatchObject({ ok: false, error: expect.stringContaining('Hamburg is over 100 miles away') });
  expect(await page.evaluate(() => window.KTState!.navigating)).toBe(false);
  await write('Yes.');
  await app.until(() => page.evaluate(() => window.KTState!.navigating));
});

test('a place named twice at once, by the live voice and by its transcript, is driven to once', async ({ app }) => {
  const { page } = app;
  await app.phone.moveTo(home);
  await enterDrive(app);
  await app.drive(standAt(home, 2));
  const { tell, write } = await talkLive(app);
  const find = () =>
    tell({ type: 'response.function_call_arguments.done', call_id: 'a', name: 'start_navigation', arguments: '{"destination":"Hazel Grill"}' });
  const wish = () => write('Navigate to Hazel Grill.');
  // Either may come first.
  for (const [first, second] of [[wish, find], [find, wish]] as const) {
    await Promise.all([first(), second()]);
    await app.until(() => page.evaluate(() => window.KTState!.navigating));
    await app.pass(2);
    expect(await page.isVisible('.route-card')).toBe(false);
    await page.click('#ktBtnEndRoute');
  }
});

test('a driver chooses a way, sets out and takes it back by voice alone, and company changes nothing', async ({ app }) => {
  const { page } = app;
  await app.phone.moveTo(home);
  await enterDrive(app);
  await app.drive(standAt(home, 2));
  const { tell, write } = await talkLive(app);
  // Gives an empty string when nobody is being guided, so `isFor(/^$/)` waits for the end of a
  // drive.
  const destination = () => page.evaluate(() => (window.KTState!.navigating && window.KTState!.route?.dest.name) || '');
  const hasCards = () => page.isVisible('.route-card[data-route="0"]');
  const isFor = (name: RegExp) => app.until(async () => name.test(await destination()));

  await write('Korvel, take me to Hazel Grill.');
  await app.until(hasCards);
  // Contains the word "one" but chooses nothing. The pause gives a mistaken start time to show
  // before the destination is checked.
  await write('One second.');
  await app.pass(1);
  expect(await destination()).toBe('');
  await write('The first one, please.');
  await isFor(/Hazel Grill/);
  // No drive came before this one, so taking it back leaves no destination at all.
  await write('Korvel, never mind.');
  await isFor(/^$/);

  await write('Take me to the Medical Center.');
  await app.until(hasCards);
  await write('Start navigation.');
  await isFor(/Medical/);
  await write('Korvel, take me to Hazel Grill.');
  await app.until(hasCards);
  // Here a drive is already under way: the refusal removes the new cards and leaves the way to the
  // Medical Center as it was.
  await write('No, cancel that.');
  await app.until(async () => !(await hasCards()));
  expect(await destination()).toMatch(/Medical/);

  await write('Okay Korvel, take me to Hazel Grill.');
  await app.until(hasCards);
  await write('Yes.');
  await isFor(/Hazel Grill/);
  // With the choice already made, neither a lone "No!" nor a child's complaint may undo the drive
  // or turn on the safety mode.
  await write('No!');
  await write("Mom, he's hitting me.");
  await app.pass(1);
  expect(await destination()).toMatch(/Hazel Grill/);
  expect(await page.evaluate(() => window.KTState!.safetyMode)).toBe(false);
  // The live voice has heard it, too.
  await write('Never mind.');
  await tell({ type: 'response.function_call_arguments.done', call_id: 'a', name: 'stop_navigation', arguments: '{}' });
  // Waits until the tool call has been dealt with. The spoken words have already brought back the
  // Medical Center, and the same wish arriving as a tool call must not end that drive too.
  await app.until(() => page.evaluate(() => window.__KT_LAST_TOOL_RESULT__?.name === 'stop_navigation'));
  expect(await destination()).toMatch(/Medical/);
});

test('who agrees to be reminded of something sets out nowhere, and who closes what the voice has found chooses the next way', async ({ app }) => {
  const { page } = app;
  const tell = (text: string) => page.evaluate((text) => window.KTCopilot!.handleSpeech(text), text);
  const isGuided = () => page.evaluate(() => window.KTState!.navigating);
  const hasCards = () => page.isVisible('.route-card[data-route="0"]');
  await app.phone.moveTo(home);
  await enterDrive(app);
  // With readings this rough the destination is remembered instead of being offered as ways at
  // once.
  await app.drive(standAt(home, 2).map((fix) => ({ ...fix, accuracy: 100 })));
  await page.evaluate(() => void window.KTVoice!._executeTool('a', 'start_navigation', '{"destination":"Hazel Grill"}'));
  await page.getByText('Destination remembered').waitFor();
  // Closing drops the remembered place, so the search typed below is what brings up the cards once
  // the readings are better.
  await page.click('#ktBtnSearchClose');
  await app.drive(standAt(home, 3));
  await page.click('#ktNoDestPill');
  await page.fill('#ktSearchInput', 'Hazel Grill');
  await page.press('#ktSearchInput', 'Enter');
  await app.until(hasCards);
  await tell('Korvel Eye, remind me of my dentist appointment');
  // Two things could be agreed to here, the cards and the reminder. The "yes" belongs to the
  // reminder, so the memory is stored, the cards stay and no drive begins.
  await tell('Yes, save it.');
  expect(await app.stored('ktConfirmedMemories')).toMatchObject([{ text: 'remind me of my dentist appointment' }]);
  expect([await isGuided(), await hasCards()]).toEqual([false, true]);
});

test('a place found indoors comes up once the driver leaves, but not after ✕', async ({ app }) => {
  const { page } = app;
  // Same place as outdoors, with the accuracy set to 100, so leaving the building is just a matter
  // of better readings.
  const indoors = (seconds: number) => app.drive(standAt(home, seconds).map((fix) => ({ ...fix, accuracy: 100 })));
  const hasCards = () => page.isVisible('.route-card[data-route="0"]');
  // Searches by hand and returns once the page says that it holds the destination, so later steps
  // start from a known state.
  const hold = async () => {
    await page.click('#ktNoDestPill');
    await page.fill('#ktSearchInput', 'Hazel Grill');
    await page.press('#ktSearchInput', 'Enter');
    await page.getByText('Destination remembered').waitFor();
  };
  await enterDrive(app);
  await indoors(2);
  await hold();
  await page.click('#ktBtnSearchClose');
  await app.drive(standAt(home, 3));
  // An absence can't be waited for, so the test gives the cards time to come up before it checks
  // that they haven't.
  await app.pass(3);
  expect(await hasCards()).toBe(false);

  // The same steps without closing the search, which shows that it was the ✕ and not the wait
  // indoors that dropped the place.
  await indoors(2);
  await hold();
  await app.drive(standAt(home, 3));
  await app.until(hasCards);
});

test('on the AR drive page a word ends an SOS that is still tried', async ({ app }) => {
  await app.phone.moveTo({ lat: 42.3601, lng: -71.0589 });
  // Aborting each alert keeps the SOS unsent and still being tried, which is the state that the
  // words have to end.
  await app.page.route('**/sos/alert', (route) => route.abort());
  for (const words of ['Korvel, cancel', 'Korvel, cancel the SOS']) {
    const now = await app.phone.now();
    // Stored anew for each phrase and before the page opens, because the previous round has ended
    // its SOS and the page must find an open one.
    await app.store('kt_open_sos', { ts: now, isSent: false, triedAt: now });
    await app.open('/korvel-tambo-map');
    await app.until(() => app.page.isVisible('#kt-sos-sign'));
    await hear(app, words);
    expect(await app.page.isVisible('#kt-sos-sign')).toBe(false);
  }
});
