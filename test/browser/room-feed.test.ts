/*
 * Drives the feed in a browser through the kit's `app`: signing in, likes, comments, menus, clips,
 * search, failed loads and long scrolling. Tests start either signed in on /feed or without
 * signing in on /original-feed-preview, then find cards by post id or by the top slot. Answers to
 * dialogs, backend faults and response waits have to be set up before the tap or event that needs
 * them. `app.pass` takes seconds, so an hour in the background is `pass(3600)`. Storage is
 * prepared before the page is opened again, because the page under test has to meet it while
 * loading.
 */
import { expect } from 'vitest';
import { type App, test } from '../kit/test.ts';

/**
 * The card in the top slot. Tests wait for it as the sign that posts have been drawn.
 */
const spotlight = '#topSpotlightSlot .postcard';

/**
 * Signs in through the login page and returns only when cards can be used. It also works over an
 * existing session, which the shared phone test relies on to switch people without logging out.
 */
async function signIn(app: App, name: string): Promise<void> {
  const { page } = app;
  await page.goto(new URL('/login', page.url()).href);
  await page.getByText(name).tap();
  await page.waitForURL(/\/feed\?t=/);
  await seeFeed(app);
}

/**
 * Kept apart from signIn because a reload needs the same wait: a menu opened before the clips have
 * settled would be closed again by their scroll.
 */
async function seeFeed({ page, pass }: App): Promise<void> {
  await page.waitForSelector(spotlight);
  // The clips scroll to their middle copy, and any scroll closes a menu.
  await pass(1);
}

/**
 * Can match several cards, since the endless feed repeats posts. A tap or a text read on more than
 * one match throws, so callers take `first()` unless they rely on a single copy. A count of 0
 * means that no copy is left.
 */
const cardOf = ({ page }: App, id: string) => page.locator(`.postcard[data-post-id="${id}"]`);

/**
 * The Delete entry is looked up on the whole page, not inside the card, so this needs the tapped
 * card's menu to be the one that is open. It returns without waiting for the deletion itself.
 */
async function pressDelete(app: App, id: string): Promise<void> {
  await cardOf(app, id).first().locator('.postcard-menu-btn').tap();
  await app.page.tap('[data-kr-delete]');
}

test('two people read, like, comment and delete, each only what is theirs', async ({ app, otherPhone: other }) => {
  await signIn(app, 'Nora Vale');
  await signIn(other, 'Otis Fern');
  // The test rests on the top post being Nora's: she can see its like count and delete it, while
  // Otis is offered neither.
  const own = (await app.page.locator(spotlight).getAttribute('data-post-id'))!;
  await app.screenshot('room-feed');

  // Only the author sees how many like a post.
  const like = (one: App) => cardOf(one, own).locator('[data-count="like"]');
  // Her button reads like "😉 12", so the part after the space is the number. With 12 before, the
  // reload further down has to show 13.
  const before = Number((await like(app).innerText()).split(' ')[1]);
  // The wait starts together with the tap, as a quick reply could otherwise arrive before anyone
  // listens.
  await Promise.all([other.page.waitForResponse(/\/react$/), like(other).tap()]);
  // Otis gets the sign without a number even after his own like. Only aria-pressed tells him that
  // it counted.
  expect(await like(other).innerText()).toBe('😉');
  await expect.poll(() => like(other).getAttribute('aria-pressed')).toBe('true');
  await app.page.reload();
  await seeFeed(app);
  await expect.poll(() => like(app).innerText()).toBe(`😉 ${before + 1}`);
  // A second tap on a liked post asks first. The answer is queued before the tap because the
  // dialog opens during it.
  other.dialogs.answer(true);
  await like(other).tap();
  await expect.poll(() => other.dialogs.texts).toEqual(['You already liked this post. Remove your like?']);
  await expect.poll(() => like(other).getAttribute('aria-pressed')).toBe('false');

  await cardOf(app, own).locator('[data-count="comment"]').tap();
  await app.page.fill('.feedSpeakSheetInput', 'Lovely <b>light</b>');
  await app.page.tap('[data-feed-speak-send]');
  // The tags have to come back as typed. Rendered as markup, the bubble's text would read "Lovely
  // light".
  expect(await app.page.innerText('.feedSpeakBubble')).toBe('Lovely <b>light</b>');
  expect(await cardOf(app, own).locator('[data-count="comment"]').innerText()).toBe('🤔 1');
  // Back is used up by closing the sheet, so the address must still be the feed's afterwards.
  await app.page.goBack();
  expect(await app.page.isVisible('.feedSpeakSheetInput')).toBe(false);
  expect(new URL(app.page.url()).pathname).toBe('/feed');

  // A menu without Delete is no protection: the platform must refuse, too.
  const menuButton = cardOf(other, own).locator('.postcard-menu-btn');
  // The menu's whole text is compared, so a Delete entry offered to Otis would fail here.
  await menuButton.tap();
  expect(await other.page.innerText('.krBodyPostMenu')).toBe('Report post');
  // Keys and screen readers click without a press.
  await menuButton.press('Enter');
  expect(await other.page.locator('.krBodyPostMenu').count()).toBe(0);
  await menuButton.press('Enter');
  expect(await other.page.innerText(':focus')).toBe('Report post');
  // Sent from Otis's page but with Nora's id in the header, which the card's author link gives
  // away. The 403 shows that naming the author is not enough to delete a post.
  const forged = await other.page.evaluate(async (id) => {
    const author = document.querySelector<HTMLAnchorElement>(`[data-post-id="${id}"] .postcard-author`)!;
    const userId = new URL(author.href).searchParams.get('userId')!;
    return (await fetch(`/posts/${id}`, { method: 'DELETE', headers: { 'X-User-Id': userId } })).status;
  }, own);
  expect(forged).toBe(403);

  // The answers are used in order: the first Delete is refused, the second accepted. The third
  // dialog, "Post deleted.", is a notice with nothing to choose.
  app.dialogs.answer(false, true);
  await pressDelete(app, own);
  expect(app.dialogs.texts).toEqual(['Delete this post?']);
  // Needs the card and its menu, so it also proves that the refused deletion left the post in
  // place.
  await pressDelete(app, own);
  await expect.poll(() => app.dialogs.texts).toEqual(['Delete this post?', 'Delete this post?', 'Post deleted.']);
  expect(await cardOf(app, own).count()).toBe(0);
  // Otis's page is loaded anew to show that the post is gone from the platform and not just from
  // Nora's screen.
  await other.page.reload();
  await other.page.waitForSelector(spotlight);
  expect(await cardOf(other, own).count()).toBe(0);
});

test('the feed follows tabs and search', async ({ app }) => {
  await app.open('/original-feed-preview');
  const { page } = app;
  await page.waitForSelector(spotlight);
  await page.getByRole('button', { name: 'Work' }).tap();
  // An empty feed would pass this too, which is why the lines after it ask for a top card and for
  // more than three cards.
  await expect.poll(() => page.locator('.postcard:not(.mode-work)').count()).toBe(0);
  await page.waitForSelector(spotlight);
  expect(await page.locator('.postcard').count()).toBeGreaterThan(3);
  await page.fill('#feedSearchInput', 'bakery');
  // Read once, without polling: the filter has to be done when `fill` returns.
  expect(await page.locator('.postcard').count()).toBe(1);
  await page.fill('#feedSearchInput', 'no <i>such</i> thing');
  expect(await page.innerText('#feedList')).toBe('No results for “no <i>such</i> thing”.');
  await page.fill('#feedSearchInput', '');
  // Nobody has looked for it where the posts could not be loaded.
  app.backend.faults.set('/feed', { hang: true }, 1);
  // The request for this tab gets no reply at all, so the page itself has to give up waiting and
  // say so.
  await page.getByRole('button', { name: 'Social' }).tap();
  await app.until(async () => (await page.innerText('#feedList')) === 'Feed failed: no answer in time');
  // Right below the tabs, and no old posts between them.
  expect(await page.locator('.postcard').count()).toBe(0);
  await app.screenshot('room-feed-failed');
  // The notice must start less than 744 pixels from the top. Old cards left above it would push it
  // further down.
  expect((await page.locator('.feed-empty').boundingBox())!.y).toBeLessThan(844 - 100);
  await page.fill('#feedSearchInput', 'bakery');
  expect(await page.innerText('#feedList')).toBe('Feed failed: no answer in time');
  await page.fill('#feedSearchInput', '');
  // The fault was set for one request, so this second one gets its posts.
  await page.getByText('Try again').tap();
  await page.waitForSelector(spotlight);
  expect(await page.isVisible('#feedAgain')).toBe(false);
  // A link to a video is played in place.
  await page.getByRole('button', { name: 'All' }).tap();
  await page.fill('#feedSearchInput', 'paint dried');
  expect(await page.innerText('.postcard-copyText')).toBe('Made this while the paint dried');
  expect(await page.getAttribute('.postcard iframe', 'src')).toBe('/media/player/video/tide');

  // An hour in a pocket, and out of it without a connection: the posts stay until newer ones can be had.
  const see = (isHidden: boolean) =>
    page.evaluate((isHidden) => {
      // An own property hides the getter that `document` inherits. It must be configurable, or the
      // second call, which sets it back to false, would throw.
      Object.defineProperty(document, 'hidden', { configurable: true, value: isHidden });
      document.dispatchEvent(new Event('visibilitychange'));
    }, isHidden);
  await see(true);
  await app.pass(3600);
  app.backend.faults.set('/feed', { status: 503 }, 1);
  // Showing the page again sets off the request, so the wait has to be in place before that.
  const failed = page.waitForResponse('**/feed?*');
  await see(false);
  await failed;
  // Leaves the page a second to react to the 503. Without it the check could pass before an error
  // had any chance to replace the card.
  await app.pass(1);
  expect(await page.innerText('.postcard-copyText')).toBe('Made this while the paint dried');
  const renewed = page.waitForResponse('**/feed?*');
  // The browser was never really offline, so the event is sent by hand. The single fault is used
  // up by now, and the request it causes must succeed.
  await page.evaluate(() => window.dispatchEvent(new Event('online')));
  expect((await renewed).ok()).toBe(true);
});

test('the menu of a card low on the screen opens above its button', async ({ app }) => {
  const { page } = app;
  await page.setViewportSize({ width: 844, height: 390 });
  await signIn(app, 'Nora Vale');
  const button = page.locator(`${spotlight} .postcard-menu-btn`);
  // Puts the button at the lower edge of the low screen, which leaves no room for a menu beneath
  // it.
  await button.evaluate((one) => one.scrollIntoView({ block: 'end' }));
  await button.tap();
  const [menu, { y }] = [(await page.locator('.krBodyPostMenu').boundingBox())!, (await button.boundingBox())!];
  expect(menu.y).toBeGreaterThanOrEqual(0);
  // The menu's lower edge may touch the button's top but not cover it, and the check before it
  // keeps the menu from being cut off at the top of the screen.
  expect(menu.y + menu.height).toBeLessThanOrEqual(y);
});

test('a finger draws the clips, a tap opens one, and two taps on a video do', async ({ app }) => {
  const { page } = app;
  await app.open('/original-feed-preview');
  const rail = page.locator('#clipsRow').first();
  await rail.scrollIntoViewIfNeeded();
  const scrolled = () => rail.evaluate((row) => row.scrollLeft);
  // The row starts scrolled to its middle copy, so only the difference from here tells how far the
  // finger moved it.
  const before = await scrolled();
  const { x, y, width, height } = (await rail.boundingBox())!;
  // Runs from 60 pixels inside the right edge to 60 inside the left. On a row 390 wide that is
  // 270, which is `width - 120`, and the precision of -1 allows less than 5 pixels of error.
  await app.drag({ x: x + width - 60, y: y + height / 2 }, { x: x + 60, y: y + height / 2 });
  expect((await scrolled()) - before).toBeCloseTo(width - 120, -1);
  // Lifting the finger after a drag must not count as a tap on the clip below it.
  expect(new URL(page.url()).pathname).toBe('/original-feed-preview');
  await app.pass(1);
  await page.touchscreen.tap(x + 100, y + height / 2);
  await page.waitForURL(/\/korvel-clips\?clip=post-\d+&mode=/);

  await app.open('/original-feed-preview');
  const band = page.locator('[data-clip-eligible] .postcard-track').first();
  await band.scrollIntoViewIfNeeded();
  const media = (await band.boundingBox())!;
  for (let tap = 0; tap < 2; tap++) await page.touchscreen.tap(media.x + 50, media.y + 30);
  await page.waitForURL(/\/korvel-clips\?clip=post-\d+&mode=/);
  // Back leads to the post, not to the top of the feed.
  await page.goBack();
  await app.arrive('/original-feed-preview');
  // The card has to be back where it was tapped, within 5 pixels. It is polled because the feed
  // needs time to draw and scroll again.
  await expect.poll(async () => (await band.boundingBox())?.y).toBeCloseTo(media.y, -1);
});

test('hostile and malformed posts do no harm to the others', async ({ app }) => {
  const post = (id: string, fields: object) => ({ id, status: 'public', visibilityScope: 'public_feed', ...fields });
  // URL parsers drop tabs, so this is still a script address although a plain comparison with
  // "javascript:" misses it.
  const script = 'java\tscript:window.hurt=1';
  const posts = [
    post('first', { body: 'The newest one' }),
    null,
    post('frame', { body: 'Frame', media: [{ type: 'spotify', url: script }, { type: 'video', url: script }, 5, null] }),
    post('<img src=x onerror=hurt=1>', { title: '<img src=x onerror=hurt=1>', body: '"><script>hurt=1</script>', authorDisplayName: '<b onclick=hurt=1>Eve</b>', authorAvatarUrl: script }),
    post('\ud800', { body: { no: 'text' }, title: 'Half a sign', media: 'none', createdAt: 'never', mode: ['x'] }),
    post('last', { body: 'The oldest one', media: [{ type: 'spotify', url: 'https://example.com/player' }] }),
  ];
  await app.page.route('**/feed?mode=*', (route) => route.fulfill({ json: { posts } }));
  await app.open('/original-feed-preview');
  await app.page.waitForSelector(spotlight);
  // Six entries give five names: null is skipped, and posts without a display name are called
  // "User". The name with tags is shown as it was written.
  expect(await app.page.locator('.postcard-user').allInnerTexts()).toEqual(['User', 'User', '<b onclick=hurt=1>Eve</b>', 'User', 'User']);
  // Both script addresses in the "frame" post must yield no frame, so the https one is alone.
  expect(await app.page.locator('iframe').evaluateAll((frames) => frames.map((frame) => (frame as HTMLIFrameElement).src))).toEqual(['https://example.com/player']);
  // Each piece of script in these posts would create a global `hurt`, so its absence shows that
  // none of them ran.
  expect(await app.page.evaluate(() => 'hurt' in window)).toBe(false);
});

test('comments outlive an unreadable record, and one that has no room stays in its field', async ({ app }) => {
  const { page } = app;
  await app.open('/original-feed-preview');
  const id = (await page.locator('#feedList .postcard').first().getAttribute('data-post-id'))!;
  // Not valid JSON, so the page has to fall back to the readable record under the other key.
  await app.store('kr.korvelClips.speakPieces.v1', '{half');
  await app.store('kr.speakPieces.v1', { [id]: [{ id: 'piece_1', text: 'An old one', user: 'You' }], elsewhere: [{ id: 'piece_2', text: 'Another' }] });
  await app.open('/original-feed-preview');
  // The endless feed shows a post more than once.
  await page.evaluate(() => scrollTo(0, document.body.scrollHeight));
  await app.pass(1);
  const counts = () => cardOf(app, id).locator('[data-count="comment"]').allInnerTexts();
  await cardOf(app, id).first().locator('[data-count="comment"]').tap();
  const send = async (text: string) => {
    await page.fill('.feedSpeakSheetInput', text);
    await page.tap('[data-feed-speak-send]');
  };
  await page.getByText('🤔 Reply').tap();
  await send('A reply');
  expect(await page.locator('.feedSpeakBubble').allInnerTexts()).toEqual(['An old one', 'A reply']);
  expect((await counts()).length).toBeGreaterThan(1);
  // The set folds equal texts together: every copy of the card must show the old comment and the
  // reply as 2.
  expect(new Set(await counts())).toEqual(new Set(['🤔 2']));
  // Saving the reply writes to the first key, and must carry over the comments of other posts
  // instead of just those of the open one.
  expect(await app.stored('kr.korvelClips.speakPieces.v1')).toMatchObject({ elsewhere: [{ text: 'Another' }] });

  await app.phone.refuseToStore('*');
  await send('No room for this');
  expect(app.dialogs.texts).toEqual(['Not saved: this device is out of storage.']);
  expect(await page.inputValue('.feedSpeakSheetInput')).toBe('No room for this');
});

test('a comment is its author’s alone on a shared phone, and Back keeps one that is being typed', async ({ app }) => {
  const { page } = app;
  await signIn(app, 'Nora Vale');
  const id = (await page.locator('#feedList .postcard').first().getAttribute('data-post-id'))!;
  const button = cardOf(app, id).locator('[data-count="comment"]').first();
  // Taken before Nora writes anything. Otis must see this same text later, so her comment may not
  // be counted for him.
  const publicCount = await button.innerText();
  const openSheet = async () => {
    await button.tap();
    return page.locator('.feedSpeakBubble').allInnerTexts();
  };
  await openSheet();
  await page.fill('.feedSpeakSheetInput', 'For myself');
  await page.goBack();
  await openSheet();
  expect(await page.inputValue('.feedSpeakSheetInput')).toBe('For myself');
  await page.tap('[data-feed-speak-send]');
  await page.fill('.feedSpeakSheetInput', 'Not this');
  // Back kept the draft, whereas Cancel throws it away: the field is empty when the sheet opens
  // again.
  await page.getByText('Cancel').tap();
  expect(await openSheet()).toEqual(['For myself']);
  expect(await page.inputValue('.feedSpeakSheetInput')).toBe('');

  await signIn(app, 'Otis Fern');
  expect(await button.innerText()).toBe(publicCount);
  expect(await openSheet()).toEqual([]);
  await page.fill('.feedSpeakSheetInput', 'By Otis');
  await page.tap('[data-feed-speak-send]');
  await signIn(app, 'Nora Vale');
  expect(await openSheet()).toEqual(['For myself']);
});

test('the feed shows where storage can not be read, and writes over nothing', async ({ app }) => {
  const key = 'kr.korvelClips.speakPieces.v1';
  await app.store(key, { elsewhere: [] });
  // Runs before the page's own scripts on the next load, so even their first read of storage
  // throws.
  await app.page.addInitScript(() => {
    Storage.prototype.getItem = () => {
      throw new Error('blocked');
    };
  });
  await app.open('/original-feed-preview');
  await app.page.waitForSelector(spotlight);
  expect(await app.page.locator('[data-can-manage="1"]').count()).toBe(0);
  await app.page.locator('[data-count="comment"]').first().tap();
  await app.page.waitForSelector('.feedSpeakSheetEmpty');
  // Reads the entry as a property because getItem now throws here as well. Opening the sheet must
  // not have saved an empty record over the unreadable one.
  expect(await app.page.evaluate((key) => localStorage[key], key)).toBe('{"elsewhere":[]}');
});

test('a minute of scrolling leaves about a hundred cards, and the way back is there', async ({ app }) => {
  const { page } = app;
  await signIn(app, 'Nora Vale');
  const size = () =>
    page.evaluate(() => ({ cards: document.querySelectorAll('.postcard').length, frames: document.querySelectorAll('iframe').length, height: document.body.scrollHeight }));
  // Keeps the highest counts of the whole run. Looking only at the end would miss a peak in
  // between.
  const most = { cards: 0, frames: 0 };
  // Thirty rounds of 6000 pixels ask for up to 180,000, of which more than 100,000 must have been
  // reached.
  for (let second = 0; second < 60; second += 2) {
    await page.evaluate(() => scrollBy(0, 6000));
    await app.pass(2);
    const { cards, frames } = await size();
    Object.assign(most, { cards: Math.max(most.cards, cards), frames: Math.max(most.frames, frames) });
  }
  expect((await size()).height).toBeGreaterThan(100_000);
  expect(most.cards).toBeLessThan(130);
  expect(most.frames).toBeLessThan(15);

  // What was deleted meanwhile doesn't come back.
  app.dialogs.answer(true);
  const own = await page.locator('.postcard:has([data-can-manage="1"])').last().getAttribute('data-post-id');
  await page.evaluate((id) => window.krDeletePostById!(id!), own);
  // Far above the last position, where cards have been taken out and must be drawn again.
  await page.evaluate(() => scrollTo(0, 4000));
  // Runs inside the page, so it can use only its argument and the page's globals. On a screen 844
  // high, a card from 700 to 1100 counts and one from 900 on does not.
  const isInView = (cards: Element[]) => cards.map((card) => card.getBoundingClientRect()).some(({ top, bottom }) => top < innerHeight && bottom > 0);
  await app.until(() => page.locator('.postcard').evaluateAll(isInView));
  expect(await cardOf(app, own!).count()).toBe(0);
});

test('a suspended person sees a countdown in place of the feed', async ({ app }) => {
  const { page } = app;
  // signIn can't be used here: it waits for a top card, and this person gets none.
  await page.goto(new URL('/login', page.url()).href);
  await page.getByText('Rex Storm').tap();
  await page.waitForSelector('#korvelEyeTimer');
  await app.screenshot('room-suspended');
  // Accepts 1:00 and 0:59 down to 0:50, so the countdown has to be read within its first ten
  // seconds.
  expect(await page.innerText('#korvelEyeTimer')).toMatch(/^(1:00|0:5\d)$/);
  expect(await page.locator('.postcard').count()).toBe(0);
});
