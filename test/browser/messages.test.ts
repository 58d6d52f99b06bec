/*
 * Checks messaging between drivers, first on the messages page by touch, then on the driving page
 * by voice. Drivers, connections and messages are mostly put straight into the backend through
 * plain requests; then a test works the page or plays a drive and compares what is shown, spoken
 * or stored. The device ID in the phone's storage decides whose messages a page shows, so it is
 * stored before the page opens. The voice tests read the list of heard lines, which keeps growing
 * during a test, so the order of steps matters in them.
 */
import { expect } from 'vitest';
import { type App, driveAlong, test } from '../kit/test.ts';

const MESSAGES = '/korvel-tambo-shell/messages';
const ADA = 'ktd-adaadaad-12345678';
const BEN = 'ktd-benbenbe-12345678';
const EVE = 'ktd-eveeveev-12345678';

// Replies are judged by the expectations below.
// oxlint-disable-next-line typescript/no-explicit-any
async function ask({ backend }: App, deviceId: string, path: string, body?: object): Promise<any> {
  // The presence of a body picks the method, so even an empty object makes a POST; connect relies
  // on that to accept. The status isn't checked: a refused request shows up only when a caller
  // misses a field in the answer.
  const response = await fetch(`http://127.0.0.1:${backend.port}/api/korvel-tambo${path}`, {
    method: body ? 'POST' : 'GET',
    headers: { 'Content-Type': 'application/json', 'X-Device-Id': deviceId },
    body: body && JSON.stringify(body),
  });
  return response.json();
}

/** Gives a driver a name, and answers the id under which others know them. */
async function newDriver(app: App, deviceId: string, displayName: string): Promise<string> {
  await ask(app, deviceId, '/driver-profile', { deviceId, displayName, signedUp: true });
  // The post exists only to learn the public ID. Its caption is the device ID, so it can be told
  // from other drivers' posts, and the feed is read as a third device, which sees the poster as
  // others do.
  await ask(app, deviceId, '/ride-posts', { caption: deviceId });
  const { posts } = await ask(app, 'ktd-somebody-12345678', '/ride-posts-feed');
  return posts.find(({ caption }: { caption: string }) => caption === deviceId).posterId;
}

async function connect(app: App, asker: string, asked: string, askedId: string): Promise<void> {
  await ask(app, asker, '/connections', { targetId: askedId });
  // Takes the first incoming request without looking who sent it, so the asked driver should have
  // no other request open when this is called.
  const [{ connectionId }] = (await ask(app, asked, '/connections/incoming')).requests;
  await ask(app, asked, `/connections/${connectionId}/accept`, {});
}

async function open(app: App, deviceId: string, query = ''): Promise<void> {
  await app.store('kt_device_id', deviceId);
  await app.open(MESSAGES + query);
}

const bubbles = ({ page }: App) => page.locator('.chat-bubble p').allInnerTexts();
const write = async ({ page }: App, text: string) => {
  await page.fill('#chatInput', text);
  await page.press('#chatInput', 'Enter');
};

test('two drivers connect and talk, and answers come without a touch', async ({ app, otherPhone }) => {
  await newDriver(app, ADA, 'Ada');
  const benId = await newDriver(app, BEN, '<img src=x onerror=alert(1)> Ben');
  await ask(app, ADA, '/connections', { targetId: benId });

  await open(otherPhone, BEN);
  await otherPhone.page.getByText('wants to connect with you').waitFor();
  await otherPhone.screenshot('messages-request');
  // The card's element ID is the connection ID behind three leading characters, which slice(3)
  // drops. The fault is set for one call, so the first tap on Accept fails and the second one, on
  // the same card, goes through.
  app.backend.faults.set(`/connections/${await otherPhone.page.locator('.msg-request').evaluate((card) => card.id.slice(3))}/accept`, { status: 500 }, 1);
  await otherPhone.page.tap('text=Accept');
  await otherPhone.page.getByText('Could not accept').waitFor();
  await otherPhone.page.tap('text=Accept');
  await otherPhone.page.getByText('Connected! Check your Contacts tab.').waitFor();
  await otherPhone.pass(2.1);
  await otherPhone.page.getByText('No requests yet').waitFor();

  await open(app, ADA);
  await app.page.getByText('✓ Connected').waitFor();
  await app.page.tap('[data-tab=contacts]');
  await app.page.tap('text=Korvel Tambo Driver');
  // The visible text can contain the tag only if the name was inserted as text. Had it been parsed
  // as markup, there would be an image element here and no such characters.
  expect(await app.page.innerText('#chatTitle')).toContain('<img src=x');
  await app.page.getByText('Say hello!').waitFor();
  await write(app, 'Ice on the bridge');
  await expect.poll(() => bubbles(app)).toEqual(['Ice on the bridge']);

  await otherPhone.page.tap('[data-tab=messages]');
  await otherPhone.page.locator('.msg-unread').waitFor();
  await otherPhone.screenshot('messages-threads');
  await otherPhone.page.tap('.msg-unread');
  await write(otherPhone, 'Thanks <b>a lot</b>!');
  await expect.poll(() => bubbles(otherPhone)).toHaveLength(2);
  // Nothing touches Ada's page after her own message, so Ben's answer has to be fetched by the
  // page itself within this limit.
  await app.until(async () => (await bubbles(app)).length === 2, 6);
  expect(await bubbles(app)).toEqual(['Ice on the bridge', 'Thanks <b>a lot</b>!']);
  await app.screenshot('messages-chat');

  // Back leaves the chat, not the page; what was read is read.
  await otherPhone.page.goBack();
  await otherPhone.page.locator('#chatPanel').waitFor({ state: 'hidden' });
  await otherPhone.page.locator('#messagesList .kt-list-item:not(.msg-unread)').waitFor();
});

test('a message is sent once, whatever becomes of its answer, and no late answer fills another chat', async ({ app }) => {
  const benId = await newDriver(app, BEN, 'Ben');
  const eveId = await newDriver(app, EVE, 'Eve');
  await newDriver(app, ADA, 'Ada');
  await connect(app, ADA, BEN, benId);
  await connect(app, ADA, EVE, eveId);
  // Ben is connected to nobody but Ada here, so his first contact is her, with the ID he has to
  // use as receiver.
  const adaId = (await ask(app, BEN, '/connections/contacts')).contacts[0].deviceId;
  await ask(app, BEN, '/tambo-messages', { receiverId: adaId, body: 'From Ben' });
  await open(app, ADA, '?compose=ben');
  const { page } = app;
  await expect.poll(() => bubbles(app)).toEqual(['From Ben']);

  // The backend gets this message but the phone never learns so. The exact list below would show a
  // second "Once" if the page sent it again blindly.
  await app.phone.loseAnswers('/tambo-messages');
  await write(app, 'Once');
  // It has arrived, as the conversation shows.
  await expect.poll(() => bubbles(app)).toEqual(['From Ben', 'Once']);
  await expect.poll(() => page.inputValue('#chatInput')).toBe('');

  // Where nothing shows it, it waits to be sent again.
  await page.route('**/tambo-messages-thread/**', (route) => route.abort());
  // With the conversation blocked as well, the page can't find out that the message arrived. It
  // has to keep the text in the field and leave sending again to the driver.
  await app.phone.loseAnswers('/tambo-messages');
  await write(app, 'Twice');
  await page.getByText('Not sent: no connection').waitFor();
  expect(await page.inputValue('#chatInput')).toBe('Twice');

  // On its way it is in the list, marked, and what is typed meanwhile waits.
  let arrive = () => {};
  // A gate made of a promise: the route handler waits for it, so the message stays on its way
  // until arrive() is called and the state in between can be checked without a race.
  const underway = new Promise<void>((resolve) => (arrive = resolve));
  await page.route('**/tambo-messages', async (route) => {
    await underway;
    await route.continue();
  });
  await page.press('#chatInput', 'Enter');
  await page.locator('.chat-bubble.sending', { hasText: 'Twice' }).waitFor();
  await write(app, 'Next');
  arrive();
  await page.locator('.chat-bubble.sending').waitFor({ state: 'detached' });
  expect(await page.inputValue('#chatInput')).toBe('Next');
  await page.unroute('**/tambo-messages-thread/**');
  await write(app, 'Twice');
  // "Twice" was sent three times and is there two times. The attempt with the lost answer and its
  // repetition count as one message, while the same words typed anew afterwards are a second one.
  // "Next" is missing because fill replaced it before it was sent.
  await expect.poll(() => bubbles(app)).toEqual(['From Ben', 'Once', 'Twice', 'Twice']);

  // Ben's conversation is slow to come, and Eve's is opened meanwhile.
  await page.tap('#chatPanel [data-close]');
  await page.tap('[data-tab=contacts]');
  let release = () => {};
  const held = new Promise<void>((resolve) => (release = resolve));
  await page.route('**/tambo-messages-thread/**', async (route) => {
    // Holds only requests for Ben's conversation; Eve's pass at once. The URL is decoded first, as
    // the ID may be escaped in it.
    if (decodeURIComponent(route.request().url()).includes(benId)) await held;
    await route.continue();
  });
  await page.tap(`[id="ct_${benId}"]`);
  await page.fill('#chatInput', 'a draft for Ben');
  await page.tap('#chatPanel [data-close]');
  await page.tap(`[id="ct_${eveId}"]`);
  await page.fill('#chatInput', 'a draft for Eve');
  // Eve's empty chat must be on screen before Ben's answer is let go, or the test wouldn't show
  // that a late answer is ignored. The wait for the response also starts before release(), so that
  // it can't be missed.
  await page.getByText('Say hello!').waitFor();
  const late = page.waitForResponse((response) => decodeURIComponent(response.url()).includes(benId));
  release();
  await late;
  await app.pass(1);
  expect(await bubbles(app)).toEqual([]);
  expect(await page.inputValue('#chatInput')).toBe('a draft for Eve');

  // What is on its way to Eve shows in no other chat, and there the driver hears that it wasn't sent.
  let refuse = () => {};
  const refused = new Promise<void>((resolve) => (refuse = resolve));
  // The earlier handler goes first: its gate is already open and it would let messages through.
  // The new one keeps the message pending and then aborts it.
  await page.unroute('**/tambo-messages');
  await page.route('**/tambo-messages', async (route) => {
    await refused;
    await route.abort();
  });
  await write(app, 'Only for Eve');
  await page.locator('.chat-bubble.sending').waitFor();
  await page.tap('#chatPanel [data-close]');
  await page.tap(`[id="ct_${benId}"]`);
  await expect.poll(() => bubbles(app)).toEqual(['From Ben', 'Once', 'Twice', 'Twice']);
  // A message still on its way to Eve must not block sending in Ben's chat.
  expect(await page.isEnabled('#chatSend')).toBe(true);
  refuse();
  await page.getByText('Not sent to Eve: no connection').waitFor();
  await app.screenshot('messages-not-sent');
  await page.tap('#chatPanel [data-close]');
  await page.tap(`[id="ct_${eveId}"]`);
  // The unsent text returns to the field of the chat it was written in, although another chat was
  // open when sending failed.
  expect(await page.inputValue('#chatInput')).toBe('Only for Eve');

  // The bar below the chat leads away from it, and Back to it again, with what was typed.
  const leaveAndReturn = async () => {
    await page.tap('.kt-shell-nav >> text=Feed');
    await app.arrive('/korvel-tambo-shell/road-feed');
    await page.goBack();
    await app.arrive(MESSAGES);
    return [await page.innerText('#chatTitle'), await page.inputValue('#chatInput')];
  };
  expect(await leaveAndReturn()).toEqual(['Eve', 'Only for Eve']);
  // So does what was on its way and never arrived.
  await page.route('**/tambo-messages', () => {}, { times: 1 });
  // The handler above neither continues nor aborts, so the request hangs until the page is left.
  // With times set to 1 it swallows just this one message.
  await page.press('#chatInput', 'Enter');
  await page.locator('.chat-bubble.sending').waitFor();
  expect(await leaveAndReturn()).toEqual(['Eve', 'Only for Eve']);
  await page.goBack();
  await page.locator('#chatPanel').waitFor({ state: 'hidden' });
});

test('without a connection a list says so and keeps what it had', async ({ app }) => {
  const { page } = app;
  await newDriver(app, ADA, 'Ada');
  const benId = await newDriver(app, BEN, 'Ben');
  app.backend.faults.set('/connections/incoming', { status: 502 });
  await open(app, ADA);
  await page.getByText('Could not load requests').waitFor();
  app.backend.faults.clear();
  await page.tap('text=Try again');
  await page.getByText('No requests yet').waitFor();
  await app.screenshot('messages-empty');

  await connect(app, ADA, BEN, benId);
  await page.tap('[data-tab=contacts]');
  await page.locator('#contactsList .kt-list-item').waitFor();
  app.backend.faults.set('/connections/contacts', { refuse: 'busy' });
  // The tab is already open; tapping it again loads the list anew. The failed load must add its
  // notice and leave the contact from before in place, hence the count of 1 below.
  await page.tap('[data-tab=contacts]');
  await page.getByText('Could not load contacts. Tap to try again.').waitFor();
  expect(await page.locator('#contactsList .kt-list-item').count()).toBe(1);

  // Opened afresh, the page knows nobody: that isn't the same as having no contacts.
  await app.open(MESSAGES);
  await page.tap('#messagesNew');
  await page.getByText('Could not load contacts. Tap to try again.').waitFor();
  app.backend.faults.clear();
  await page.tap('#composeContacts >> text=Tap to try again');
  await page.locator('#composeContacts >> text=Ben').waitFor();
  // Three taps on Send, one step further each time: no contact, then a contact without text, then
  // both. The list of dialogs at the end is compared whole, so it also proves that the last tap
  // raised none.
  await page.tap('#composeSend');
  await page.tap('#composeContacts >> text=Ben');
  await page.tap('#composeSend');
  await page.fill('#composeText', 'Hi');
  await app.screenshot('messages-new');
  await page.tap('#composeSend');
  await page.locator('#messagesList .kt-list-item').waitFor();
  expect(app.dialogs.texts).toEqual(['Please select a contact.', 'Please write a message.']);
});

test('a phone without an identity is told to sign in', async ({ app }) => {
  await app.open(MESSAGES);
  await app.page.getByText('Sign in to see connection requests').waitFor();
  await app.page.tap('#messagesNew');
  expect(app.dialogs.texts).toEqual(['Please sign in to send messages.']);
});

/** Ada on the road with two unread messages, and the id under which Ben knows her. */
async function withUnread(app: App): Promise<string> {
  const benId = await newDriver(app, BEN, 'Ben');
  await newDriver(app, ADA, 'Ada');
  await connect(app, ADA, BEN, benId);
  const receiverId = (await ask(app, BEN, '/connections/contacts')).contacts[0].deviceId;
  // Each message is awaited before the next is sent, so their order is fixed; the voice tests
  // depend on the one about the bridge coming first.
  for (const body of ['The bridge is closed, take the long way round by the lake', 'See you at nine']) await ask(app, BEN, '/tambo-messages', { receiverId, body });
  await app.store('kt_device_id', ADA);
  return receiverId;
}

const home = { lat: 42.3601, lng: -71.0589 };
const aboutMessages = ({ heard }: App) => heard.filter(({ text }) => text.startsWith('Message from'));

test('a driver hears each message once, also after a visit to Search, and never over a turn', async ({ app }) => {
  await withUnread(app);
  const [route] = await app.routes(home, { lat: 42.3488, lng: -71.0852 });
  await app.store('kt_route_state', { active: true, startedAt: 1, destination: { name: 'Work', lat: 42.3488, lng: -71.0852 }, selectedRoute: route });
  await app.open('/kt?nav=1');
  const track = driveAlong(route!);
  const half = 120;
  await app.drive(track.slice(0, half));
  await app.open('/korvel-tambo-shell/search-v2');
  // Each open starts the page afresh, so what was already read out has to be remembered outside
  // the page's own variables, or the messages would be heard again.
  await app.open('/kt?nav=1');
  // Continues on the route where the first half ended, but takes 120 off each time, so that a
  // reading stamped 120 is played at 0 like the start of a new drive.
  await app.drive(track.slice(half, 2 * half).map((reading) => ({ ...reading, at: reading.at - half })));

  expect(aboutMessages(app).map(({ text, cut }) => [text, cut])).toEqual([
    ['Message from Ben. The bridge is closed, take the long way round by the lake', false],
    ['Message from Ben. See you at nine', false],
  ]);
  // No line had to wait until a message was over.
  for (const message of aboutMessages(app)) {
    // Works out when the message ended from its length. "Message from Ben. See you at nine" has 33
    // characters, which gives 33 * 62 / 1.05, about 1949 after its start. Any other line that
    // began between the start and 200 past that end would have been held up by the message, and
    // there must be none.
    const ends = message.time + (message.text.length * 62) / 1.05;
    const waited = app.heard.filter(({ text, time }) => !text.startsWith('Message from') && time > message.time && time < ends + 200);
    expect(waited).toEqual([]);
  }
});

/**
 * Nine times 37 characters, less the trimmed last space, make 332. The next test expects a message
 * of this length to stay new even after the reading is over.
 */
const STORY = 'and then we went on to the next town '.repeat(9).trim();

test('whoever asks for their messages hears them, also at a stand, and new is only what was not heard whole', async ({ app }) => {
  const receiverId = await withUnread(app);
  await ask(app, BEN, '/tambo-messages', { receiverId, body: STORY });
  const newTexts = async () => (await ask(app, ADA, '/messages/unread')).messages.map(({ text }: { text: string }) => text);
  await app.open('/kt');
  await app.phone.moveTo(home);
  // The void keeps evaluate from waiting for whatever eyeCommand returns, so the test goes on at
  // once and can move time forward while the phone speaks.
  const command = (words: string) => app.page.evaluate((text) => void window.KT2!.eyeCommand!(text), words);
  await command('Korvel Eye, read my messages');
  await app.until(() => aboutMessages(app).length === 3, 60);
  // Arrives while the third message is being read, so it must not be marked as heard along with
  // the ones of this reading.
  await ask(app, BEN, '/tambo-messages', { receiverId, body: 'Where are you?' });
  await app.until(async () => !app.heard.at(-1)!.cut && !(await app.page.evaluate(() => speechSynthesis.speaking)), 60);
  await expect.poll(newTexts).toEqual([STORY, 'Where are you?']);
  // What a phone without a voice would read stays new, too.
  await app.page.evaluate(() => Object.assign(speechSynthesis, { speak: (line: EventTarget) => line.dispatchEvent(Object.assign(new Event('error'), { error: 'synthesis-failed' })) }));
  await command('read my messages');
  await app.pass(20);
  expect(await newTexts()).toHaveLength(2);
  // Object.assign put the failing speak on the object itself; deleting it uncovers the inherited
  // one, and the phone has its voice back for the last check.
  await app.page.evaluate(() => void Reflect.deleteProperty(speechSynthesis, 'speak'));

  app.backend.faults.set('/messages/unread', { status: 503 });
  await command('any new messages');
  await app.until(() => app.heard.at(-1)!.text === "I can't get to your messages right now.");
});

test('messages that are read out end at a word, and an accident goes before them', async ({ app }) => {
  const receiverId = await withUnread(app);
  for (const body of ['Bring the tent', 'And the stove']) await ask(app, BEN, '/tambo-messages', { receiverId, body });
  await app.open('/kt');
  await app.phone.moveTo(home);
  const command = (words: string) => app.page.evaluate((text) => void window.KT2!.eyeCommand!(text), words);
  const isHeard = (text: string) => app.heard.some((line) => line.text.startsWith(text));
  await command('read my messages');
  await app.until(() => isHeard('Message from Ben. See you'), 60);
  await command('stop');
  await app.pass(10);
  // "Stop" came during the second message, so a third one in this list would mean that the reading
  // went on.
  expect(aboutMessages(app)).toHaveLength(2);

  // Who taps the microphone is heard at once, whatever the message says.
  await command('read my messages');
  await app.until(() => aboutMessages(app).length === 3, 60);
  await app.page.evaluate(() => window.ktListen!());
  await app.pass(1);
  await app.phone.say('next message');
  await app.until(() => isHeard('Message from Ben. Bring'), 60);
  // The first message was heard whole. The second was cut by "stop", read again because it was
  // still new, and cut again by the microphone. "Next message" then went on to the tent instead of
  // repeating it.
  expect(aboutMessages(app).map(({ cut }) => cut)).toEqual([false, true, true, false]);
  // An answer comes between two of them.
  await command('how fast am I going');
  await app.until(() => isHeard('Message from Ben. And the stove'), 60);
  // The last line is the message about the stove, so the one before it has to be the answer about
  // the speed.
  expect(app.heard.at(-2)!.text).toMatch(/^You/);
  await command("I've had an accident");
  await app.until(() => isHeard('Do you need help?'), 2);
  await command('no');

  // "Stop" also means the offer to reply, and never the route.
  await app.drive(driveAlong([[home.lng, home.lat], [home.lng, home.lat + 0.1]]).slice(0, 3));
  await command('read my messages');
  await app.until(() => isHeard('Would you like to reply to Ben?'), 90);
  await command('stop');
  await app.pass(3);
  // If "stop" had been taken for the route or had brought any reply, a later line would stand here
  // instead of the offer.
  expect(app.heard.at(-1)!.text).toMatch(/^Would you like/);
});

test('of many new messages the latest are read first, and then the older ones', async ({ app }) => {
  const receiverId = await withUnread(app);
  for (let i = 3; i <= 22; i++) await ask(app, BEN, '/tambo-messages', { receiverId, body: `Number ${i}` });
  await app.open('/kt');
  await app.phone.moveTo(home);
  await app.page.evaluate(() => void window.KT2!.eyeCommand!('read my messages'));
  await app.until(() => aboutMessages(app).length === 22, 300);
  // Two messages from withUnread and the numbers 3 to 22 make 22. The latest twenty come first, in
  // the order they were sent: i runs from 0 to 19, which gives 3 to 22. The two oldest follow.
  const latest = Array.from({ length: 20 }, (_, i) => `Message from Ben. Number ${i + 3}`);
  expect(aboutMessages(app).map(({ text }) => text)).toEqual([...latest, expect.stringContaining('The bridge'), expect.stringContaining('See you at nine')]);
});

test('who has not heard that the phone listens sends nobody what they say', async ({ app }) => {
  await withUnread(app);
  await app.open('/kt');
  await app.page.evaluate(() => Object.assign(speechSynthesis, { speak: (line: EventTarget) => setTimeout(() => line.dispatchEvent(Object.assign(new Event('error'), { error: 'synthesis-failed' }))) }));
  const track = driveAlong([[home.lng, home.lat], [home.lng, home.lat + 0.2]]);
  // say fails when the phone isn't listening, which turns into false here. It is tried after each
  // second of driving, so that even a short spell of listening would be noticed.
  const isHearing = () => app.phone.say('Yes').then(() => true, () => false);
  for (let second = 0; second < 60; second++) {
    await app.drive([{ ...track[second]!, at: 0 }, { ...track[second + 1]!, at: 1 }]);
    expect(await isHearing()).toBe(false);
  }
});

test('messages that a sleeping voice has lost are read once a touch lets them be heard', async ({ app }) => {
  await withUnread(app);
  await app.open('/kt');
  await app.phone.moveTo(home);
  await app.pass(3);
  await app.page.evaluate(() => {
    const speak = speechSynthesis.speak.bind(speechSynthesis);
    // Lines with text vanish without an end or an error event, so the page gets no sign that
    // nobody heard them. Lines without text still reach the real speak, which is bound because it
    // is called apart from its object.
    speechSynthesis.speak = (line) => void (line.text || speak(line));
    // Listening on window in the capture phase brings the voice back before handlers further down
    // in the page see the same touch.
    window.addEventListener('touchend', () => void Reflect.deleteProperty(speechSynthesis, 'speak'), { capture: true, once: true });
    void window.KT2!.eyeCommand!('read my messages');
  });
  await app.pass(5);
  expect(aboutMessages(app)).toEqual([]);
  await app.page.evaluate(() => document.body.dispatchEvent(new Event('touchend', { bubbles: true })));
  await app.until(() => aboutMessages(app).length === 2);
  await app.pass(5);
  await expect.poll(async () => (await ask(app, ADA, '/messages/unread')).messages).toEqual([]);
});

test('a driver answers by voice', async ({ app }) => {
  const receiverId = await withUnread(app);
  await app.open('/kt');
  const track = driveAlong([[home.lng, home.lat], [home.lng, home.lat + 0.2]]);
  let heardBefore = 0;
  // Looks only at lines since heardBefore. The same questions come up several times in this test,
  // and an earlier one would otherwise end a wait too soon.
  const says = (text: string) => app.heard.slice(heardBefore).some((line) => line.text.startsWith(text));
  let second = 0;
  // Drives one second at a time until a line begins, then lets time pass so that it can be spoken
  // to its end. A pause of 0 or 1 is for steps that have to come sooner. The position is kept in
  // second across calls, so the car goes on along one track, and a line that never comes ends in
  // an error once the track is used up.
  const driveUntil = async (text: string, pause = 4) => {
    while (!says(text)) {
      if (second >= track.length) throw new Error(`never said: ${text}`);
      await app.drive([{ ...track[second]!, at: 0 }, { ...track[second + 1]!, at: 1 }]);
      second++;
    }
    await app.pass(pause);
  };
  // A driver who wants quiet in between hears the rest afterwards.
  const quiet = (isMuted: boolean) => app.page.evaluate((muted) => void (window.KT2!._eyeMuted = muted), isMuted);
  await driveUntil('Message from Ben. The bridge', 0);
  await quiet(true);
  // The readings are numbered from 0 again, as each drive starts its own time, and second moves on
  // by the same 30 so that the car doesn't jump back later.
  await app.drive(track.slice(second, second + 30).map((reading, at) => ({ ...reading, at })));
  second += 30;
  expect(aboutMessages(app)).toHaveLength(1);
  await quiet(false);
  await driveUntil('Would you like to reply to Ben?');
  // A remark that is no answer leaves the offer open, so the "Yes please" after it still counts.
  await app.phone.say('What a lovely day');
  await app.pass(1);
  await app.phone.say('Yes please');
  await driveUntil('What would you like to say?');
  // A lone "um" doesn't count as the message. The two pieces after it, a second apart, are joined
  // into "We are almost there".
  await app.phone.say('um');
  await app.pass(4);
  await app.phone.say('We are');
  await app.pass(1);
  await app.phone.say('almost there');
  // After a pause they may have said it to somebody in the car.
  await driveUntil('Your message: We are almost there. Should I send it?');
  await app.phone.say('Yes');
  await driveUntil('Message sent to Ben.');
  // The array must match in length too, so this also shows that neither the "um" nor the remark
  // was sent as a message of its own.
  expect((await ask(app, BEN, '/messages/unread')).messages).toMatchObject([{ senderName: 'Ada', text: 'We are almost there' }]);

  // Nothing goes out of which a turn has drowned a part, or that may have been meant for the phone.
  const answerNext = async () => {
    heardBefore = app.heard.length;
    await ask(app, BEN, '/tambo-messages', { receiverId, body: 'Is dinner at eight?' });
    await driveUntil('Would you like to reply to Ben?');
    await app.phone.say('Yes, I would like to reply');
    await driveUntil('What would you like to say?');
  };
  await answerNext();
  // An urgent line breaks in while the driver is dictating. What the microphone picks up then
  // starts with the phone's own words, so the whole of it is dropped and asked for again.
  await app.page.evaluate(() => window.ktSpeakOnce!('Turn left now.', { isUrgent: true }));
  await app.phone.say('turn left now but not before nine');
  await driveUntil('I missed some of that.');
  await app.phone.say('We had to cancel');
  await driveUntil('Your message: We had to cancel. Should I send it?');
  await app.phone.say('No');
  await driveUntil('Okay, nothing was sent.');

  // Whoever writes of an accident may need help, too.
  await answerNext();
  // No "Yes" is said after this one: an answer given in one piece right after the question goes
  // out without being read back, unlike the earlier one that followed a pause.
  await app.phone.say('My passenger is bleeding');
  await driveUntil('Message sent to Ben.');
  await driveUntil('Do you need help?', 1);
  await app.phone.say('No');
  await app.pass(2);

  // People in the car answer each other, and not the phone.
  heardBefore = app.heard.length;
  await ask(app, BEN, '/tambo-messages', { receiverId, body: 'Are you on your way?' });
  await driveUntil('Would you like to reply to Ben?');
  // Here "yes" answers the question about grandma just before it, so it must not accept the offer,
  // while "Yes please" after a mere remark did.
  for (const talk of ['is grandma home', 'yes', 'look at the cows']) {
    await app.phone.say(talk);
    await app.pass(1);
  }
  await app.pass(10);
  expect(says('What would you like to say?')).toBe(false);

  // "Stop", said to the Eye, ends that, too.
  await answerNext();
  await app.page.evaluate(() => void window.KT2!.eyeCommand!('stop'));
  // Spoken after "stop", so it must be neither read back nor sent; the question has to remain the
  // last line heard.
  await app.phone.say('I will be late tonight');
  await app.pass(15);
  expect(app.heard.at(-1)!.text).toBe('What would you like to say?');

  await answerNext();
  // Addressed to the phone by name, this is answered as a question even though a dictation is
  // open.
  await app.phone.say('Okay Korvel, how fast am I going');
  await driveUntil('You are going ');
  await answerNext();
  await app.phone.say('Help me, call 911');
  await driveUntil('Starting an SOS.', 0);
  // Only "We are almost there" and the message about the passenger have reached Ben. The cancelled
  // text, the question about the speed and the call for help have not.
  expect((await ask(app, BEN, '/messages/unread')).messages).toHaveLength(2);
});
