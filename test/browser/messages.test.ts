import { expect } from 'vitest';
import { openApp } from '../kit/app.ts';
import { type App, test as base } from '../kit/test.ts';

const MESSAGES = '/korvel-tambo-shell/messages';
const ADA = 'ktd-adaadaad-12345678';
const BEN = 'ktd-benbenbe-12345678';
const EVE = 'ktd-eveeveev-12345678';

const test = base.extend('otherPhone', async ({ browser, built, servers }, { onCleanup }) => {
  const other = await openApp(browser, built, servers);
  onCleanup(async () => {
    await other.close();
    other.faults.check();
  });
  return other;
});

// Replies are judged by the expectations below.
// oxlint-disable-next-line typescript/no-explicit-any
async function ask({ backend }: App, deviceId: string, path: string, body?: object): Promise<any> {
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
  await ask(app, deviceId, '/ride-posts', { caption: deviceId });
  const { posts } = await ask(app, 'ktd-somebody-12345678', '/ride-posts-feed');
  return posts.find(({ caption }: { caption: string }) => caption === deviceId).posterId;
}

async function connect(app: App, asker: string, asked: string, askedId: string): Promise<void> {
  await ask(app, asker, '/connections', { targetId: askedId });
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
  const adaId = (await ask(app, BEN, '/connections/contacts')).contacts[0].deviceId;
  await ask(app, BEN, '/tambo-messages', { receiverId: adaId, body: 'From Ben' });
  await open(app, ADA, '?compose=ben');
  const { page } = app;
  await expect.poll(() => bubbles(app)).toEqual(['From Ben']);

  await page.route('**/tambo-messages', async (route) => {
    await route.fetch();
    await route.abort();
  });
  await write(app, 'Once');
  await page.getByText('Not sent: no connection').waitFor();
  expect(await page.inputValue('#chatInput')).toBe('Once');
  await page.unroute('**/tambo-messages');
  await page.press('#chatInput', 'Enter');
  await expect.poll(() => page.inputValue('#chatInput')).toBe('');
  await expect.poll(() => bubbles(app)).toEqual(['From Ben', 'Once']);

  // Ben's conversation is slow to come, and Eve's is opened meanwhile.
  await page.tap('#chatPanel [data-close]');
  await page.tap('[data-tab=contacts]');
  let release = () => {};
  const held = new Promise<void>((resolve) => (release = resolve));
  await page.route('**/tambo-messages-thread/**', async (route) => {
    if (decodeURIComponent(route.request().url()).includes(benId)) await held;
    await route.continue();
  });
  await page.tap(`[id="ct_${benId}"]`);
  await page.fill('#chatInput', 'a draft for Ben');
  await page.tap('#chatPanel [data-close]');
  await page.tap(`[id="ct_${eveId}"]`);
  await page.fill('#chatInput', 'a draft for Eve');
  await page.getByText('Say hello!').waitFor();
  const late = page.waitForResponse((response) => decodeURIComponent(response.url()).includes(benId));
  release();
  await late;
  await app.pass(1);
  expect(await bubbles(app)).toEqual([]);
  expect(await page.inputValue('#chatInput')).toBe('a draft for Eve');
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
  await page.tap('[data-tab=contacts]');
  await page.getByText('Could not load contacts. Tap to try again.').waitFor();
  expect(await page.locator('#contactsList .kt-list-item').count()).toBe(1);
  app.backend.faults.clear();

  await page.tap('#messagesNew');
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
