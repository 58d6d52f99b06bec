/*
 * Plays the ways into an account through the real pages: signing up, signing in by password or by
 * code, resetting a password, and handing a phone from one driver to another. The app and
 * otherPhone fixtures act as two phones, and mailbox yields the codes. Checks look at the page, at
 * what the phone has stored and at the backend's own profile, since a sign-in has to agree in all
 * three. Answers to dialogs and faults of the backend are set before the step that meets them.
 */
import { expect, vi } from 'vitest';
import { type App, test as base } from '../kit/test.ts';

const SIGN_IN = '/korvel-tambo-shell/signin';
const SIGN_UP = '/korvel-tambo-shell/signup';
const PROFILE = '/korvel-tambo-shell/profile';

const test = base
  // The backend's log stands in for the driver's mailbox.
  // eslint-disable-next-line no-empty-pattern -- Vitest reads what a fixture needs from this pattern.
  .extend('mailbox', async ({}, { onCleanup }) => {
    const log = vi.spyOn(console, 'log').mockImplementation(() => {});
    onCleanup(() => log.mockRestore());
    // Takes the last run of characters without blanks from the newest line about a code. It throws
    // when no code was logged, so a test has to wait for the page's answer to the sign-in before
    // it reads one.
    return { latestCode: () => /\S+$/.exec(log.mock.calls.findLast(([line]) => String(line).includes('one-time code'))![0])![0] };
  });

/** Presses the button and reads what the page says once it has an answer. */
async function signIn({ page }: App, email: string, password: string): Promise<string> {
  await page.fill('#signInEmail', email);
  await page.fill('#signInPassword', password);
  await page.press('#signInPassword', 'Enter');
  // The locator skips a message that is empty or marked busy, so reading it waits for the outcome.
  // It relies on the page clearing or marking an earlier message when it sends again.
  const message = page.locator('#signInMessage:not(.busy):not(:empty)');
  return message.innerText();
}

/**
 * Expects the password alone to be enough, with no code in between. The message is checked before
 * the page moves on to the profile.
 */
async function signInWith(app: App, password: string): Promise<void> {
  await app.open(SIGN_IN);
  expect(await signIn(app, 'ada@example.com', password)).toContain('Welcome back');
  await app.pass(1);
  await app.arrive(PROFILE);
}

const nameOnProfile = ({ page }: App) => page.locator('#profileName').innerText();

async function backendProfile({ page, backend }: App): Promise<unknown> {
  // The id is read at every call, because a sign-in can give the phone another one. The request
  // goes straight to the backend's port, past any route or offline state set on the page.
  const deviceId = await page.evaluate(() => localStorage.getItem('kt_device_id'));
  return (await fetch(`http://127.0.0.1:${backend.port}/api/korvel-tambo/driver-profile?deviceId=${deviceId}`)).json();
}

test('a driver signs up on one phone, sets a password on another, and signs in there again with it', async ({ app, otherPhone, mailbox }) => {
  await app.open(SIGN_UP);
  // The blanks around the name and after the address must go, while the capitals of the address
  // stay in the profile, as the next expectations show.
  await app.page.fill('#signUpFirstName', ' Ada ');
  await app.page.fill('#signUpEmail', 'Ada@Example.com ');
  await app.screenshot('sign-up');
  await app.page.tap('#signUpCreate');
  await app.arrive(PROFILE);
  expect(await nameOnProfile(app)).toBe('Ada');
  const signedUp = { firstName: 'Ada', lastName: '', displayName: 'Ada', email: 'Ada@Example.com', bio: '', signedUp: true };
  expect(await backendProfile(app)).toMatchObject({ found: true, profile: { ...signedUp, signedUpAt: expect.any(Number) } });
  expect(await app.stored('kt_user_profile')).toMatchObject(signedUp);

  const { page } = otherPhone;
  await otherPhone.open(SIGN_IN);
  await otherPhone.screenshot('sign-in');
  expect(await page.isVisible('#signInCode')).toBe(false);
  // Blanks and capitals don't make another address: the answer already names it in small letters.
  expect(await signIn(otherPhone, ' ADA@example.com', 'my secret')).toContain('Enter the code from our mail to ada@example.com');
  await page.keyboard.type('WRONGONE');
  await page.keyboard.press('Enter');
  await page.getByText("That code isn't right.").waitFor();
  await otherPhone.screenshot('sign-in-code');
  // What was typed is selected, so that the right code takes its place.
  await page.keyboard.type(mailbox.latestCode());
  // Set before Enter is pressed, as a question that comes up during the sign-in needs its answer
  // by then.
  otherPhone.dialogs.answer(true);
  await page.keyboard.press('Enter');
  await page.getByText('✓ Signed in! Welcome back, Ada.').waitFor();
  // After a success the button stays off, so the form can't be sent again before the page changes.
  expect(await page.isDisabled('#signInButton')).toBe(true);
  await otherPhone.screenshot('signed-in');
  await otherPhone.pass(1);
  await otherPhone.arrive(PROFILE);
  expect(await nameOnProfile(otherPhone)).toBe('Ada');

  // Read only after the sign-in, and compared with the stored profile below, whose id and userId
  // must both be this one.
  const deviceId = await page.evaluate(() => localStorage.getItem('kt_device_id'));
  // No copy of the phone has this one.
  expect(deviceId).toMatch(/^ktd-[0-9a-f-]{36}$/);
  expect(await backendProfile(otherPhone)).toMatchObject({ found: true, profile: { firstName: 'Ada', signedUp: true } });
  expect(await otherPhone.stored('kt_user_profile')).toMatchObject({ firstName: 'Ada', signedUp: true });
  expect(await otherPhone.stored('kt_user_profile_v1')).toMatchObject({ displayName: 'Ada', id: deviceId, userId: deviceId });
  // Looks through everything stored at once, so the password is found under whatever key it might
  // be.
  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain('my secret');

  // The ret parameter names the page to go to afterwards; it is followed up below, where the
  // sign-in ends in the garage instead of the profile.
  await otherPhone.open(`${SIGN_IN}?ret=garage`);
  // A mistyped address gets the same answer as a good one, and a code is sent for it too.
  expect(await signIn(otherPhone, 'ada@exmaple.com', 'my secret')).toContain('Enter the code from our mail to ada@exmaple.com');
  // That code was for the mistyped address.
  expect(await signIn(otherPhone, 'ada@example.com', 'not my secret')).toContain('or try your password again');
  // The first phone has only signed up so far. The password set on the other phone lets it in
  // without a code.
  await signInWith(app, 'my secret');
  // Here page is still the other phone, whose form shows the refused password. From there a new
  // password is typed, and a code has to confirm it.
  await page.getByText('Forgot your password?').tap();
  expect(await signIn(otherPhone, 'ada@example.com', 'my new secret')).toContain('Enter the code from our mail to ada@example.com');
  await otherPhone.screenshot('sign-in-forgotten');
  await page.fill('#signInCode', mailbox.latestCode());
  await page.tap('#signInButton');
  await page.getByText('Welcome back').waitFor();
  await otherPhone.open(`${SIGN_IN}?ret=garage`);
  // The confirmed password now works by itself, without a further code.
  expect(await signIn(otherPhone, 'ada@example.com', 'my new secret')).toContain('Welcome back');
  await otherPhone.pass(1);
  await otherPhone.arrive('/korvel-tambo-shell/garage');

  // The first phone learns of the new password where it finds nothing of its driver any more.
  await app.open('/korvel-tambo-shell/garage');
  await app.page.getByText('You are signed out').waitFor();
  for (const page of ['/korvel-tambo-shell/settings', PROFILE]) await app.open(page);
  // Writes to the backend under the id of the phone that is signed out. The write is accepted, yet
  // it mustn't make the phone look signed in again.
  const isSaved = await app.page.evaluate(async () => {
    const body = JSON.stringify({ deviceId: localStorage.getItem('kt_device_id'), displayName: 'Countess' });
    return (await fetch('/api/korvel-tambo/driver-profile/update', { method: 'POST', headers: { 'Content-Type': 'application/json' }, body })).ok;
  });
  expect(isSaved).toBe(true);
  // The page is opened twice, so that whatever the first visit fetches or stores can't lift the
  // notice for the second.
  for (const page of [PROFILE, PROFILE]) {
    await app.open(page);
    await app.page.getByText('You are signed out').waitFor();
  }
  expect(await nameOnProfile(app)).toBe('Countess');
});

/** What one driver asks of the backend, from whatever phone. */
const asking = ({ backend }: App, deviceId: string) => async (path: string, body?: object) => {
  const address = `http://127.0.0.1:${backend.port}/api/korvel-tambo${path}`;
  const headers = { 'Content-Type': 'application/json', 'X-Device-Id': deviceId };
  // A body makes it a POST, even an empty one: accepting a connection passes {} for that reason.
  // The deviceId is added to each body, and a body with its own would override it.
  return (await fetch(address, { method: body ? 'POST' : 'GET', headers, body: body && JSON.stringify({ deviceId, ...body }) })).json();
};
const identity = ({ page }: App) => page.evaluate(() => localStorage.getItem('kt_device_id')!);

test('a new phone has the contacts, messages and posts of the old one, and once that is lost and the password new, it has none', async ({ app, otherPhone, mailbox }) => {
  await app.open(SIGN_UP);
  await signUp(app, 'Ada', 'ada@example.com');
  await app.arrive(PROFILE);
  await app.screenshot('profile-signed-up');
  // Ben has no browser here, only an id that goes along with his requests. Ada's id is the one her
  // phone got by signing up.
  const [ada, ben] = [asking(app, await identity(app)), asking(app, 'ktd-phone-of-ben-1')];
  await ben('/driver-profile', { displayName: 'Ben' });
  await ada('/ride-posts', { caption: 'Fog on the ridge' });
  // He takes her id from the feed, as the posterId of her post, and not from her phone.
  await ben('/connections', { targetId: (await ben('/ride-posts-feed')).posts[0].posterId });
  const [{ connectionId, requesterId }] = (await ada('/connections/incoming')).requests;
  await ada(`/connections/${connectionId}/accept`, {});
  await ada('/tambo-messages', { receiverId: requesterId, body: 'Hi Ben' });

  await app.page.tap('#accountSignIn');
  await app.arrive(SIGN_IN);
  // The address given at sign-up is filled in already.
  expect(await app.page.inputValue('#signInEmail')).toBe('ada@example.com');
  await signIn(app, 'ada@example.com', 'my secret');
  await app.page.fill('#signInCode', mailbox.latestCode());
  await app.page.keyboard.press('Enter');
  await app.page.getByText('Welcome back, Ada.').waitFor();

  await otherPhone.open(SIGN_IN);
  await signIn(otherPhone, 'ada@example.com', 'my secret');
  // Ben asks for his contacts again instead of reusing the posterId, so the message goes to the id
  // the backend lists for Ada after she has signed in on both phones.
  await ben('/tambo-messages', { receiverId: (await ben('/connections/contacts')).contacts[0].deviceId, body: 'The door code is 1234' });
  const { page } = otherPhone;
  const openMessages = async (phone: App) => {
    await phone.open('/korvel-tambo-shell/messages');
    await phone.page.tap('[data-tab="messages"]');
  };
  await openMessages(otherPhone);
  await page.getByText('The door code is 1234').waitFor();
  await otherPhone.screenshot('messages-on-a-new-phone');
  await otherPhone.open('/korvel-tambo-shell/road-feed');
  // Only the post's edit control is looked for: the new phone has to treat the post of the old one
  // as its own.
  await page.locator('[data-edit-post-id]').waitFor();

  await otherPhone.open(SIGN_IN);
  await signIn(otherPhone, 'ada@example.com', 'forgotten');
  await page.getByText('Forgot your password?').tap();
  // With the password forgotten, the new one is typed at once and takes effect with the code that
  // follows.
  await signIn(otherPhone, 'ada@example.com', 'my new secret');
  await page.fill('#signInCode', mailbox.latestCode());
  // The page asks again by itself, and no answer comes back either time.
  await otherPhone.phone.loseAnswers('/driver-profile/signin', 2);
  await page.tap('#signInButton');
  await page.getByText('Network error. Try again.').waitFor();
  // A backend that fails leaves it open whether the phone is signed in. The page must say that it
  // can't tell, and not that the driver is signed out.
  otherPhone.backend.faults.set('/driver-profile', { status: 503 });
  await otherPhone.open(PROFILE);
  await page.getByText("We can't tell right now").waitFor();
  await otherPhone.screenshot('profile-unsure');
  otherPhone.backend.faults.clear();
  await otherPhone.open(PROFILE);
  await page.locator('#profileVerified').waitFor();
  // This phone set the new password, so it stays signed in although it never got an answer: the
  // name is there and the card that offers an account is gone.
  expect([await nameOnProfile(otherPhone), await page.isVisible('#accountCard')]).toEqual(['Ada', false]);
  await openMessages(otherPhone);
  await page.getByText('The door code is 1234').waitFor();

  // Stored on the old phone, which the new password has signed out. The search must be hidden
  // while it is signed out and be back after the sign-in at the end, so it can't simply be
  // deleted.
  await app.store('kt_recent_searches_v2', [{ name: 'Elm Street Clinic', address: '1 Elm Street', lat: 42.36, lng: -71.06 }]);
  await app.open('/kt');
  await app.page.getByText('You are signed out.').waitFor();
  await app.screenshot('map-signed-out');
  await openMessages(app);
  await app.page.locator('#messagesList', { hasText: 'You are signed out' }).waitFor();
  await app.open(PROFILE);
  await app.page.getByText('You are signed out').waitFor();
  await app.open('/korvel-tambo-shell/search-v2');
  expect(await app.page.getByText('Elm Street Clinic').count()).toBe(0);

  await app.open(SIGN_IN);
  // A phone that is signed out no longer gives away the address in the form.
  expect(await app.page.inputValue('#signInEmail')).toBe('');
  await app.phone.loseAnswers('/driver-profile/signin');
  // The backend has accepted the sign-in, but its answer is lost, so the page can only report the
  // network.
  expect(await signIn(app, 'ada@example.com', 'my new secret')).toBe('Network error. Try again.');
  // The phone is signed in all the same, and finds that out.
  await app.open('/kt');
  await openMessages(app);
  await app.page.getByText('The door code is 1234').waitFor();
  await app.open('/korvel-tambo-shell/search-v2');
  await app.page.getByText('Elm Street Clinic').first().waitFor();
});

test('whoever can not be signed in reads why and can try again', async ({ app }) => {
  const { faults } = app.backend;
  await app.open(SIGN_IN);
  // These three are turned away by the page itself; the check after them proves that no request
  // reached the backend.
  expect(await signIn(app, ' ', 'secret')).toBe('Enter a valid email.');
  expect(await signIn(app, 'ada.example.com', 'secret')).toBe('Enter a valid email.');
  expect(await signIn(app, 'ada@example.com', '')).toBe('Enter a password.');
  expect(faults.received.filter(({ path }) => path === '/driver-profile/signin')).toEqual([]);

  await app.page.context().setOffline(true);
  expect(await signIn(app, 'ada@example.com', 'secret')).toBe('Network error. Try again.');
  await app.screenshot('sign-in-offline');
  await app.page.context().setOffline(false);
  // An answer that can't be read is reported like a lost one. The refusal after it gives a reason
  // the page has no words for and gets the general text.
  faults.set('/driver-profile/signin', { garbled: true }, 1);
  expect(await signIn(app, 'ada@example.com', 'secret')).toBe('Network error. Try again.');
  faults.set('/driver-profile/signin', { refuse: 'no_words' }, 1);
  expect(await signIn(app, 'ada@example.com', 'secret')).toBe('Could not sign in. Check your email.');
  // None of the failed attempts may leave a profile behind, and the form has to be usable again.
  expect(await app.stored('kt_user_profile')).toBeNull();
  expect(await app.page.isEnabled('#signInButton')).toBe(true);
});

test('a photo stays when the account has none, and a profile that can not be kept is no sign-in', async ({ app }) => {
  // Values are stored as JSON, hence the inner quotes; stored() gives the text back without them.
  await app.store('kt_profile_avatar', '"data:mine"');
  await app.open(SIGN_IN);
  // The answer comes from the test and has neither name nor photo, so the greeting falls back to
  // 'Driver' and the photo on the phone has to stay.
  await app.page.route('**/driver-profile/signin', (route) => route.fulfill({ json: { ok: true, profile: { email: 'ada@example.com' } } }));
  // One key that can't be written is enough to fail the sign-in, though the backend has agreed.
  // Called without a key, refuseToStore ends the refusal.
  await app.phone.refuseToStore('kt_user_profile_v1');
  expect(await signIn(app, 'ada@example.com', 'secret')).toBe('Network error. Try again.');
  await app.phone.refuseToStore();
  expect(await signIn(app, 'ada@example.com', 'secret')).toBe('✓ Signed in! Welcome back, Driver.');
  expect(await app.stored('kt_profile_avatar')).toBe('data:mine');
  // The answer had no signedUpAt, so the phone must have filled one in.
  expect(await app.stored('kt_user_profile')).toMatchObject({ signedUpAt: expect.any(Number) });
});

test('a sign-up needs a first name and no false address, and reaches the backend later if not now', async ({ app }) => {
  await app.open(SIGN_UP);
  const error = app.page.getByText('First name is required.');
  // An empty form shows no error until it is sent.
  expect(await error.isVisible()).toBe(false);
  await app.page.tap('#signUpCreate');
  expect(await error.isVisible()).toBe(true);
  await app.screenshot('sign-up-blank');
  await app.page.fill('#signUpFirstName', 'Ada');
  await app.page.fill('#signUpEmail', 'ada at home');
  await app.page.tap('#signUpCreate');
  expect(await app.page.innerText('#signUpError')).toBe('Enter a valid email, or leave it empty.');
  await app.page.fill('#signUpEmail', '');
  // This fault stays until the end of the test, so every attempt below meets a failing backend,
  // each with one more obstacle of its own.
  app.backend.faults.set('/driver-profile', { status: 500 });
  await app.page.fill('#signUpNickname', 'Countess');
  await app.phone.refuseToStore('kt_user_profile');
  await app.page.tap('#signUpCreate');
  // Without storage the profile would be kept nowhere, so the page must stay and say so.
  await app.page.getByText('This phone is out of storage').waitFor();
  await app.phone.refuseToStore();
  await app.page.context().setOffline(true);
  await app.page.tap('#signUpCreate');
  await app.page.getByText('Your profile is kept on this phone').waitFor();
  await app.screenshot('sign-up-offline');
  await app.page.context().setOffline(false);
  // Back online the backend still answers 500, but the profile is on the phone, and that is enough
  // to go on.
  await app.page.tap('#signUpCreate');
  await app.arrive(PROFILE);
  // The nickname is shown in place of the first name.
  expect(await nameOnProfile(app)).toBe('Countess');
  expect(await app.stored('kt_user_profile')).toMatchObject({ displayName: 'Countess', signedUp: true });
  app.backend.faults.clear();
  await app.open(PROFILE);
  // The profile page sends what the backend doesn't have yet. That happens in the background, so
  // the backend is asked until the name is there.
  await expect.poll(() => backendProfile(app)).toMatchObject({ found: true, profile: { displayName: 'Countess' } });
});

test('Back after signing up and in leads to where the driver came from, not to a form', async ({ app }) => {
  const { page } = app;
  // Opens settings first, so that the history holds a page under the form.
  const cameFrom = async (form: string) => {
    await app.open('/korvel-tambo-shell/settings');
    await app.open(form);
  };
  const goBack = async () => {
    // One step back has to reach settings. If the form still had an entry of its own in the
    // history, Back would stop there.
    await app.arrive(PROFILE);
    await page.goBack();
    await app.arrive('/korvel-tambo-shell/settings');
  };
  await cameFrom(SIGN_UP);
  await page.fill('#signUpFirstName', 'Ada');
  await page.tap('#signUpCreate');
  await goBack();
  // The answer is given by the test, so this sign-in needs neither an account nor a code.
  await page.route('**/driver-profile/signin', (route) => route.fulfill({ json: { ok: true, profile: { firstName: 'Ada', email: 'ada@example.com' } } }));
  await cameFrom(SIGN_IN);
  await signIn(app, 'ada@example.com', 'my secret');
  await app.pass(1);
  await goBack();
});

test('signing up can be left for the profile page', async ({ app }) => {
  await app.open(SIGN_IN);
  await app.page.getByText('Create a new account').tap();
  await app.arrive(SIGN_UP);
  // Back leads to the sign-in page the driver came from, while skipping leads to the profile and
  // stores none.
  await app.page.getByLabel('Back').tap();
  await app.arrive(SIGN_IN);
  await app.open(SIGN_UP);
  await app.page.getByText('Skip for now').tap();
  await app.arrive(PROFILE);
  expect(await app.stored('kt_user_profile')).toBeNull();
});

/**
 * Doesn't wait for the outcome, because some sign-ups are meant to be turned down; a caller that
 * expects success waits for the profile page. Tests further up can use it, since their bodies run
 * after the whole module.
 */
const signUp = async ({ page }: App, name: string, email: string) => {
  await page.fill('#signUpFirstName', name);
  await page.fill('#signUpEmail', email);
  await page.tap('#signUpCreate');
};

// With test.for the row arrives as one argument and the fixtures as the next, so the rows can be
// combined with the two phones.
test.for([
  ['signs up', 'bob@example.com'],
  ['signs up without an address', ''],
  ['signs in', 'bob@example.com'],
] as const)('the next driver of a phone, who %s, starts with nothing of the one before', async ([how, email], { app, otherPhone, mailbox }) => {
  // Gives the address an account in advance, with its name. In the first case it is therefore
  // already taken when the same address signs up on Ann's phone.
  await otherPhone.open(SIGN_UP);
  await signUp(otherPhone, 'Bob', 'bob@example.com');
  await otherPhone.arrive(PROFILE);

  await app.open(SIGN_UP);
  await signUp(app, 'Ann', 'ann@example.com');
  await app.arrive(PROFILE);
  // Tapping Home asks for the address in a dialog, and this is the text it gets.
  app.dialogs.answer('1 Willow Court');
  await app.page.locator('.kt-place', { hasText: 'Home' }).tap();
  await app.page.getByText('1 Willow Court').waitFor();
  await app.store('kt_saved_places', [{ id: 'home', type: 'home', name: 'Home', address: '1 Willow Court' }]);
  await app.store('kt_profile_avatar', '"data:ann"');
  // Kept now, because the id itself has to be gone from the phone after the handover.
  const annsId = await app.page.evaluate(() => localStorage.getItem('kt_device_id'));

  // Says yes to handing the phone over. The sign-in below is asked two questions and replaces this
  // with two answers.
  app.dialogs.answer(true);
  await app.open(how === 'signs in' ? SIGN_IN : SIGN_UP);
  if (how === 'signs in') {
    // The profile made on the other phone is his, the one on this phone isn't.
    app.dialogs.answer(false, true);
    await signIn(app, email, 'my secret');
    await app.page.fill('#signInCode', mailbox.latestCode());
    await app.page.keyboard.press('Enter');
    await app.page.getByText('Welcome back, Bob').waitFor();
    await app.pass(1);
  } else {
    await signUp(app, 'Bob', email);
  }
  await app.arrive(PROFILE);
  expect(await nameOnProfile(app)).toBe('Bob');
  await app.page.getByText('Set home address').waitFor();
  // The word boundary applies to 'ann' alone, so that a stored word with these letters in its
  // middle isn't taken for her name.
  expect(await app.page.evaluate(() => JSON.stringify(localStorage))).not.toMatch(RegExp(`\\bann|willow|${annsId}`, 'i'));
});

test('a driver who corrects the address keeps everything, and nobody else takes the phone over by a slip', async ({ app, mailbox }) => {
  await app.open(SIGN_UP);
  // The first address is a slip, and the second one below is another. Name and phone stay the
  // same, so the correction must go through without a handover.
  await signUp(app, 'Ann', 'ann@exmaple.com');
  await app.arrive(PROFILE);
  app.dialogs.answer('1 Willow Court');
  await app.page.locator('.kt-place', { hasText: 'Home' }).tap();
  await app.page.getByText('1 Willow Court').waitFor();

  await app.open(SIGN_UP);
  // Another name with another address looks like a new driver. No answer was set for the question,
  // and it has to leave everything as it was.
  await signUp(app, 'Bob', 'bob@example.com');
  expect(app.dialogs.texts.at(-1)).toContain("Ann's places");
  await signUp(app, 'Ann', 'ann@exampel.com');
  await app.arrive(PROFILE);
  await app.open(SIGN_UP);
  // Now only the name differs, so the page first asks whether it is the same person and then
  // whether the phone changes hands.
  await signUp(app, 'Bob', 'ann@exampel.com');
  expect(app.dialogs.texts.slice(-2)).toEqual([expect.stringContaining('Are you Ann'), expect.stringContaining('Hand this phone over')]);
  await app.open(PROFILE);
  await app.page.getByText('1 Willow Court').waitFor();

  await app.open(SIGN_IN);
  // An address without an account, on a phone that belongs to somebody: the code is right, but
  // with both questions declined no account is made.
  await signIn(app, 'ann@example.com', 'my secret');
  await app.page.fill('#signInCode', mailbox.latestCode());
  await app.page.keyboard.press('Enter');
  await app.page.getByText('There is no account for ann@example.com yet.').waitFor();
  // Nor does somebody else take the phone over.
  expect(app.dialogs.texts.slice(-2)).toEqual([expect.stringContaining('Are you Ann'), expect.stringContaining('Hand this phone over')]);
  // Yes to the first question joins the address to the driver of this phone. Her home is still
  // there afterwards, and the backend has the new address.
  app.dialogs.answer(true);
  await signIn(app, 'ann@example.com', 'my secret');
  // The second attempt sent a code of its own, so the newest has to be read again.
  await app.page.fill('#signInCode', mailbox.latestCode());
  await app.page.keyboard.press('Enter');
  await app.page.getByText('Welcome back, Ann.').waitFor();
  await app.pass(1);
  await app.arrive(PROFILE);
  await app.page.getByText('1 Willow Court').waitFor();
  expect(await backendProfile(app)).toMatchObject({ profile: { firstName: 'Ann', email: 'ann@example.com', signedIn: true } });
});

test('who signs in first, with a new address, has an account after one code and is asked for a name', async ({ app, mailbox }) => {
  await app.open(SIGN_IN);
  await signIn(app, 'gus@example.com', 'my secret');
  await app.page.fill('#signInCode', mailbox.latestCode());
  await app.page.keyboard.press('Enter');
  await app.page.getByText('✓ Signed in!').waitFor();
  await app.pass(1);
  // There is no name yet, so the way leads to the sign-up form and not to the profile.
  await app.arrive(SIGN_UP);
  expect(await app.page.inputValue('#signUpEmail')).toBe('gus@example.com');
  // Emptying the field mustn't take the address off the account, as the backend's profile shows at
  // the end.
  await app.page.fill('#signUpEmail', '');
  await app.page.fill('#signUpFirstName', 'Gus');
  await app.page.tap('#signUpCreate');
  await app.arrive(PROFILE);
  expect(await nameOnProfile(app)).toBe('Gus');
  expect(await backendProfile(app)).toMatchObject({ profile: { firstName: 'Gus', email: 'gus@example.com', signedIn: true } });
});

test("who takes over somebody's phone has an account after one code, too", async ({ app, mailbox }) => {
  await app.open(SIGN_UP);
  await signUp(app, 'Olga', 'olga@example.com');
  await app.arrive(PROFILE);
  await app.open(SIGN_IN);
  await signIn(app, 'pia@example.com', 'my secret');
  await app.page.fill('#signInCode', mailbox.latestCode());
  // Not Olga, and the phone is hers now.
  app.dialogs.answer(false, true);
  await app.page.keyboard.press('Enter');
  await app.page.getByText('✓ Signed in!').waitFor();
  await app.pass(1);
  await app.arrive(SIGN_UP);
  expect(await app.page.inputValue('#signUpEmail')).toBe('pia@example.com');
  // All of the phone's storage is searched, as the handover must leave no trace of the driver
  // before.
  expect(await app.page.evaluate(() => JSON.stringify(localStorage))).not.toMatch(/olga/i);
});

test("a sign-up that didn't reach the backend wins against a stranger's who typed the same address", async ({ app, otherPhone, mailbox }) => {
  // The other phone claims the address without ever proving it with a code.
  await otherPhone.open(SIGN_UP);
  await signUp(otherPhone, 'Mallory', 'ann@example.com');
  await otherPhone.arrive(PROFILE);

  // Ann's sign-up stays on her phone because of this fault. It is lifted only when the sign-in
  // page is open, so signing in is what has to carry her name over the one at the backend.
  app.backend.faults.set('/driver-profile', { status: 503 });
  await app.open(SIGN_UP);
  await signUp(app, 'Ann', 'ann@example.com');
  await app.arrive(PROFILE);
  await app.open(SIGN_IN);
  app.backend.faults.clear();
  await signIn(app, 'ann@example.com', 'my secret');
  await app.page.fill('#signInCode', mailbox.latestCode());
  await app.page.keyboard.press('Enter');
  await app.page.getByText('Welcome back, Ann.').waitFor();
});

test('saving a name or a number keeps what another phone has saved', async ({ app }) => {
  await app.open(SIGN_UP);
  await signUp(app, 'Bob', 'bob@example.com');
  await app.arrive(PROFILE);
  expect(await app.page.isVisible('#accountSignIn')).toBe(true);
  await app.screenshot('profile-not-signed-in');

  const deviceId = await app.page.evaluate(() => localStorage.getItem('kt_device_id'));
  // Stands for another phone of the same account: it writes under the same id, past the page, so
  // the page knows nothing of the number.
  await fetch(`http://127.0.0.1:${app.backend.port}/api/korvel-tambo/driver-profile`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ deviceId, phone: '555 0100' }),
  });
  await app.open('/korvel-tambo-shell/settings');
  await app.page.tap('#openEditProfile');
  await app.page.fill('#epDisplayName', 'Bobby');
  await app.page.tap('#epSaveBtn');
  await app.page.getByText('Profile updated!').waitFor();
  // Only the name was edited; the number has to survive although the page never changed it.
  expect(await backendProfile(app)).toMatchObject({ profile: { displayName: 'Bobby', phone: '555 0100' } });

  await fetch(`http://127.0.0.1:${app.backend.port}/api/korvel-tambo/driver-profile`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ deviceId, displayName: 'Sir Bob' }),
  });
  // Replies come late, so the sheet opens with the old name in it. Sending the whole form would
  // put 'Bobby' back over 'Sir Bob'.
  await app.phone.delayReplies({ '/driver-profile': 3 });
  await app.open('/korvel-tambo-shell/settings');
  await app.page.tap('#openEditProfile');
  await app.page.fill('#epPhone', '555 0150');
  // Closing the sheet is a step back, which would stop the way to another page.
  const isBack = app.page.evaluate(() => new Promise<void>((done) => addEventListener('popstate', () => done(), { once: true })));
  // Saved before the new name has come.
  await app.page.tap('#epSaveBtn');
  await app.pass(8);
  // The number is new and the name is the one from elsewhere, so only the edited field was saved.
  await expect.poll(() => backendProfile(app)).toMatchObject({ profile: { displayName: 'Sir Bob', phone: '555 0150' } });
  await isBack;
  await app.open('/korvel-tambo-shell/settings');
  await app.page.tap('#openEditProfile');
  // Typed before the late reply has come. The reply may fill the untouched name but must leave the
  // number alone.
  await app.page.fill('#epPhone', '555 0200');
  await app.pass(4);
  expect(await app.page.inputValue('#epDisplayName')).toBe('Sir Bob');
  await app.phone.delayReplies({});
  await app.page.tap('#epSaveBtn');
  await app.page.getByText('Profile updated!').waitFor();
  expect(await backendProfile(app)).toMatchObject({ profile: { displayName: 'Sir Bob', phone: '555 0200' } });

  await fetch(`http://127.0.0.1:${app.backend.port}/api/korvel-tambo/driver-profile`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ deviceId, firstName: 'Robert', phone: '' }),
  });
  await app.open('/korvel-tambo-shell/settings');
  await app.page.tap('#openEditProfile');
  // The sheet opens before the reply is in, hence the polling. A number emptied elsewhere has to
  // show as empty, not as the old one.
  await expect.poll(() => app.page.inputValue('#epFirstName')).toBe('Robert');
  expect(await app.page.inputValue('#epPhone')).toBe('');
});

test('a lost answer or a No leaves a way on, and on a signed-in phone another address is another driver', async ({ app, otherPhone, mailbox }) => {
  const { page } = app;
  await app.open(SIGN_UP);
  await signUp(app, 'Ann', 'ann.one@example.com');
  await app.arrive(PROFILE);
  await app.open(SIGN_IN);
  await signIn(app, 'ann.one@example.com', 'my secret');
  await page.fill('#signInCode', mailbox.latestCode());
  // The backend takes the code, but the page doesn't hear of it. The repeated request carries the
  // same code, which must not be refused as used.
  await app.phone.loseAnswers('/driver-profile/signin');
  await page.keyboard.press('Enter');
  // The page asks again by itself.
  await page.getByText('Welcome back, Ann.').waitFor();
  await app.pass(1);
  await app.arrive(PROFILE);
  app.dialogs.answer('1 Willow Court');
  await page.locator('.kt-place', { hasText: 'Home' }).tap();
  await page.getByText('1 Willow Court').waitFor();

  // The same address again, which doesn't get through, makes nobody else of her.
  app.backend.faults.set('/driver-profile', { status: 503 });
  await app.open(SIGN_UP);
  await signUp(app, 'Ann', 'ann.one@example.com');
  await app.arrive(PROFILE);
  await app.open(SIGN_UP);
  // Same name, other address: before signing in this would pass as a correction, but now the
  // address belongs to an account, so the page asks about a handover.
  await signUp(app, 'Ann', 'ann.two@example.com');
  expect(app.dialogs.texts.at(-1)).toContain("Ann's places");
  app.backend.faults.clear();

  await app.open(SIGN_IN);
  expect(await signIn(app, 'ann.two@example.com', 'another secret')).toContain('Enter the code');
  await page.fill('#signInCode', mailbox.latestCode());
  await page.keyboard.press('Enter');
  // The handover was declined, so no account came of that sign-up, and a right code alone doesn't
  // make one.
  await page.getByText('There is no account for ann.two@example.com yet.').waitFor();
  await app.open(SIGN_UP);
  app.dialogs.answer(true);
  await signUp(app, 'Ann', 'ann.two@example.com');
  await app.arrive(PROFILE);
  // This time the handover was accepted. The home belongs to the first account and has left the
  // phone.
  await page.getByText('Set home address').waitFor();

  await otherPhone.open(SIGN_UP);
  await signUp(otherPhone, 'Bob', 'bob@example.com');
  await otherPhone.arrive(PROFILE);
  await otherPhone.open(SIGN_IN);
  // The password is right, yet both questions are declined, so the phone has to stay with its
  // driver.
  expect(await signIn(otherPhone, 'ann.one@example.com', 'my secret')).toBe('Not signed in. Nothing on this phone has changed.');
  expect(otherPhone.dialogs.texts.slice(-2)).toEqual([expect.stringContaining('signing in as Ann (ann.one@example.com). Are you also Bob (bob@example.com)'), expect.stringContaining('Hand this phone over')]);
  // The answers are used in the order of the questions: not the same person, but the phone is
  // handed over. The form is still filled in, so the button is enough.
  otherPhone.dialogs.answer(false, true);
  await otherPhone.page.tap('#signInButton');
  await otherPhone.page.getByText('Welcome back, Ann.').waitFor();
  await otherPhone.pass(1);
  await otherPhone.arrive(PROFILE);
  // The home was entered on the first phone, which has since changed hands; it comes from the
  // account.
  await otherPhone.page.getByText('1 Willow Court').waitFor();
});

test('who goes by another name on a phone signs in there with all that it has', async ({ app, otherPhone, mailbox }) => {
  await otherPhone.open(SIGN_IN);
  await signIn(otherPhone, 'ann@example.com', 'my secret');
  await otherPhone.page.fill('#signInCode', mailbox.latestCode());
  await otherPhone.page.keyboard.press('Enter');
  await otherPhone.page.getByText('✓ Signed in!').waitFor();
  await otherPhone.pass(1);
  await otherPhone.arrive(SIGN_UP);
  await otherPhone.page.fill('#signUpFirstName', 'Ann');
  await otherPhone.page.tap('#signUpCreate');
  await otherPhone.arrive(PROFILE);

  await app.open(SIGN_UP);
  // No address is given, so the phone's profile has only a name that differs from the account's.
  await signUp(app, 'Annie', '');
  await app.arrive(PROFILE);
  app.dialogs.answer('1 Willow Court');
  await app.page.locator('.kt-place', { hasText: 'Home' }).tap();
  await app.page.getByText('1 Willow Court').waitFor();
  await app.open(SIGN_IN);
  app.dialogs.answer(true);
  expect(await signIn(app, 'ann@example.com', 'my secret')).toContain('Welcome back, Ann.');
  await app.pass(1);
  await app.arrive(PROFILE);
  // The account's name replaces the one used on the phone, while the home saved on the phone
  // remains.
  expect(await nameOnProfile(app)).toBe('Ann');
  await app.page.getByText('1 Willow Court').waitFor();
});

test('a capture that is on its way while its driver signs in with a code reaches their account', async ({ app, mailbox }) => {
  const told = { path: 'captures', body: { caption: 'Sunset' }, shown: {}, words: { taken: 'Saved to Trip Memory.', failed: 'Save failed' } };
  // Puts a capture into the queue of things to send before the page opens, as if it had been taken
  // just before.
  await app.store('kt_outbox', [{ kind: 'report', of: 'capture_1', at: Date.now(), told }]);
  let arrive = () => {};
  // Holds the upload until arrive is called, so that the sign-in surely overtakes it.
  const arrival = new Promise<void>((resolve) => (arrive = resolve));
  await app.page.route('**/captures', async (route) => {
    await arrival;
    // It may have been broken off.
    await route.continue().catch(() => {});
  });
  await app.open(SIGN_IN);
  const identity = () => app.page.evaluate(() => localStorage.getItem('kt_device_id'));
  const before = await identity();
  await signIn(app, 'ada@example.com', 'secret');
  await app.page.fill('#signInCode', mailbox.latestCode());
  await app.page.tap('#signInButton');
  // The upload is let go only once the phone has its new id; before that, the test would not cover
  // the change of identity.
  await app.until(async () => (await identity()) !== before);
  arrive();
  await app.page.waitForURL((url) => url.pathname !== SIGN_IN);
  const senders = () => app.backend.faults.received.filter(({ path }) => path === '/captures').map(({ headers }) => headers['x-device-id']);
  // Exactly one capture may have arrived, under the new id. An empty list would mean it was lost,
  // the old id that it missed the account, and two entries that it was sent twice.
  await expect.poll(senders).toEqual([await identity()]);
});
