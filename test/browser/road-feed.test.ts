/*
 * Takes the road feed through its whole life in browser pages: posting, reacting, commenting,
 * driving to a post, editing and deleting. The first test runs two phones against a backend that
 * both see, so one driver's post reaches the other. The rest use one phone, and their lists of
 * posts and hazards come mostly from `list`, which has to be in place before the load it should
 * answer. Because a Playwright route added later is asked before an earlier one, tests can change
 * an answer halfway. Cards are read as text, after a wait wherever the page still has to draw
 * them.
 */
import { expect } from 'vitest';
import { record, stopAndSay } from '../kit/recording.ts';
import { type App, driveAlong, test } from '../kit/test.ts';

const FEED = '/korvel-tambo-shell/road-feed';
const HERE = { lat: 42.361234, lng: -71.056789 };
const NEARBY = { lat: 42.3555, lng: -71.064 };

/**
 * This reads the cards that are there at this moment and doesn't wait for any, so callers wait for
 * a text or a number of cards first.
 */
const shown = (app: App) => app.page.locator('#feed .card').allInnerTexts();
/**
 * The first match is taken, since each card may have a counter of its own. The tests expect a
 * count of nothing as an empty text, not as 0.
 */
const count = (app: App, action: string) => app.page.innerText(`[data-count=${action}] >> nth=0`);

/** Answers the feed's two lists in place of the backend. */
async function list(app: App, posts: object[], hazards: object[] = []): Promise<void> {
  // The trailing star also takes in a query string. The answers are made in the browser, so these
  // requests never reach the backend, and faults set there stay unseen for as long as the route
  // stands.
  await app.page.route('**/ride-posts-feed*', (route) => route.fulfill({ json: { ok: true, posts } }));
  await app.page.route('**/hazards/feed*', (route) => route.fulfill({ json: { ok: true, results: hazards } }));
}

test('what one driver posts, another likes, discusses and drives to', async ({ app: ada, otherPhone: ben }) => {
  // The recording is made at HERE, and the route that Ben takes near the end is checked against
  // this same latitude.
  await record(ada, '#ktCameraBtn', HERE);
  await stopAndSay(ada, 'post sunset over the harbor done');
  // The answer has to be ready before the tap, because the dialog opens while the tap is being
  // handled.
  ada.dialogs.answer(true);
  await ada.page.tap('[data-action=post]');
  await ada.until(async () => (await ada.page.textContent('#ktKorvelBubble')) === 'Posted to Road Feed.');

  const { page } = ben;
  await ben.open(FEED);
  await ben.phone.moveTo(NEARBY);
  await ben.until(async () => (await shown(ben)).length === 1);
  expect((await shown(ben))[0]).toMatch(/sunset over the harbor/i);
  await ben.screenshot('road-feed');

  await page.tap('[data-action=like]');
  await ben.until(async () => (await count(ben, 'like')) === '1');
  // A dislike takes the place of the like. Once the 1 has moved over, the like count must already
  // be empty, so it is read without another wait.
  await page.tap('[data-action=dislike]');
  await ben.until(async () => (await count(ben, 'dislike')) === '1');
  expect(await count(ben, 'like')).toBe('');

  await page.tap('[data-action=comment]');
  await page.getByText('No comments yet. Be the first.').waitFor();
  // The fault holds for one request only: the first tap on the post button fails and the second
  // goes through. What was typed must survive the failure, so that the driver can simply tap
  // again.
  ben.backend.faults.set('/feed/comments', { status: 503 }, 1);
  await page.fill('#ktCommentInput', 'Lovely!');
  await page.tap('#ktCommentPost');
  await ben.until(async () => (await page.inputValue('#ktCommentInput')) === 'Lovely!');
  expect(ben.dialogs.texts).toEqual(['Comment failed: planned_fault']);
  await page.tap('#ktCommentPost');
  // A comment still on its way has the class `sending`, so this waits for the confirmed one.
  // Exactly one also means that the failed attempt left no second copy behind.
  await ben.until(async () => (await page.locator('.kt-comment:not(.sending)').count()) === 1);
  expect(await page.inputValue('#ktCommentInput')).toBe('');
  await ben.screenshot('comments');
  await page.tap('#ktCommentClose');
  expect(await count(ben, 'comment')).toBe('1');

  await page.tap('[data-connect-id]');
  await page.getByText('Requested').waitFor();

  // A place to arrive at has the name of its street, not the caption.
  expect(await page.getAttribute('[data-go-lat]', 'data-go-name')).toMatch(/^[A-Z]\w+ [A-Z]\w+, [A-Z]\w+$/);
  await page.context().setOffline(true);
  await page.tap('[data-go-lat]');
  await page.getByText('No connection. Tap again').waitFor();
  await page.context().setOffline(false);
  // The way back from the routes leads to the feed, not to a map that opens the routes again.
  await page.tap('[data-go-lat]');
  await ben.arrive('/korvel-tambo-shell/route-picker');
  await page.goBack();
  await ben.arrive(FEED);
  await page.tap('[data-go-lat]');
  await ben.arrive('/korvel-tambo-shell/route-picker');
  // The page has changed since the last reading, so the phone reports its place again before a
  // route is expected. The same is done once more after the drive page opens.
  await ben.phone.moveTo(NEARBY);
  await ben.until(() => page.isVisible('.kt-route-card.selected'));
  await page.tap('#kt-start-route-btn');
  await ben.arrive('/kt');
  await ben.phone.moveTo(NEARBY);
  await ben.until(() => page.evaluate(() => window.KTNav!.active));
  const route = await ben.stored<{ selectedRoute: { geometry: { coordinates: [number, number][] } } }>('kt_route_state');
  const way = route!.selectedRoute.geometry.coordinates;
  // Coordinates are stored as longitude, latitude, so index 1 is the latitude. Three digits allow
  // a difference of less than 0.0005 degrees, about 55 metres: the route may end on the street
  // beside the post.
  expect(way.at(-1)![1]).toBeCloseTo(HERE.lat, 3);
  await ben.drive(driveAlong(way).slice(0, 10));
  expect(ben.heard.length).toBeGreaterThan(0);

  await ada.open(FEED);
  // The card's text has line breaks between its parts, and `[^]` matches those too, where a dot
  // would not.
  expect((await shown(ada))[0]).toMatch(/Edit post[^]*Delete post/);
  // Both answers are laid ready here, ahead of the edit and the deletion that follow.
  ada.dialogs.answer('Dusk', true);
  await ada.page.tap('[data-edit-post-id]');
  await ada.until(async () => (await ada.page.innerText('.post-info .desc')) === 'Dusk');
  // Ben's page loads while the post still exists. It can lose the post only through a later load
  // of that same page, which the event below sets off.
  await ben.open(FEED);
  await ada.page.tap('[data-delete-post-id]');
  await ada.page.getByText('No feed items yet.').waitFor();
  // Ben's phone comes back out of a pocket.
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await page.getByText('No feed items yet.').waitFor();
});

test('a weak connection is told from an empty road, and late answers change nothing', async ({ app }) => {
  const { page } = app;
  const { faults } = app.backend;
  // No number of times is given, so both faults last for the whole test. The routes of `list`
  // merely hide them, and taking a route away further down brings the failure back without setting
  // it again.
  for (const path of ['/ride-posts-feed', '/hazards/feed']) faults.set(path, { status: 503 });
  await app.open(FEED);
  await page.getByText('The feed could not be loaded.').waitFor();
  await app.screenshot('feed-failed');

  await list(app, [{ postId: '1', caption: 'First' }]);
  await page.tap('text=Try again');
  await page.getByText('First').waitFor();

  // A list that never came isn't an empty one.
  await page.unroute('**/hazards/feed*');
  await page.reload();
  await page.getByText('First').waitFor();
  await page.tap('[data-tab=hazards]');
  await page.getByText('The feed could not be loaded.').waitFor();
  // The tab itself says that loading failed, so the separate notice, meant for a list that is
  // still on show, must stay hidden.
  expect(await page.isVisible('#feedNotice')).toBe(false);

  // The next load fails, and says so without taking the list away.
  await page.tap('[data-tab=posts]');
  await app.until(() => page.isVisible('#feedNotice'));
  expect(await shown(app)).toHaveLength(1);

  // Of two loads, the older one is answered last.
  await page.unroute('**/ride-posts-feed*');
  await list(app, [{ postId: '2', caption: 'Newest' }]);
  let answerLate = () => {};
  // The function given to a promise runs at once, so `answerLate` is the real resolver before
  // anything can call it.
  const isLate = new Promise<void>((resolve) => (answerLate = resolve));
  await page.route(
    '**/ride-posts-feed*',
    async (route) => {
      await isLate;
      await route.fulfill({ json: { ok: true, posts: [{ postId: '0', caption: 'Outdated' }] } });
    },
    { times: 1 },
  );
  // The first tap starts the load that is held back by the route above, which serves one request
  // only. The second tap starts another, which falls through to `list` and is answered at once
  // with the newest post.
  await page.tap('[data-tab=posts]');
  await page.tap('[data-tab=all]');
  await page.getByText('Newest').waitFor();
  // The wait is set up before the answer is let go; the other way round, the response could pass
  // unnoticed.
  const late = page.waitForResponse('**/ride-posts-feed*');
  answerLate();
  await late;
  // The page gets time to act on the late answer. Checked at once, the list would look right even
  // if the outdated post were about to replace it.
  await app.pass(1);
  expect((await shown(app)).join()).toContain('Newest');

  await page.fill('#feedSearch', 'nothing like it');
  await page.getByText('Nothing found for “nothing like it”.').waitFor();
});

test('names, words and addresses of strangers are only text', async ({ app }) => {
  const { page } = app;
  // The quotes of both kinds would end an attribute and the tags would add elements, so one string
  // tries each place where text could turn into markup. If any of it ran, `hacked` would appear on
  // the window.
  const evil = '<img src=x onerror="window.hacked=1">"\'><script>window.hacked=1</script>';
  const asked: string[] = [];
  // Listening starts before the page opens, so that requests made during loading are caught as
  // well.
  page.on('request', (request) => asked.push(request.url()));
  const post = { postId: evil, posterId: evil, displayName: evil, caption: evil, avatar: 'http://10.0.0.1/a', mediaImageUrl: 'javascript:window.hacked=1', state: evil };
  const hazard = { hazardId: 'h', label: evil, description: evil, mediaVideoUrl: 'http://10.0.0.1/b.mp4', confidence: evil, lat: evil, lng: evil };
  await list(app, [post, null as never, { ...post, caption: 'a\n'.repeat(1000) }], [hazard, { ...hazard, source: 'korvel_eye', title: evil }]);
  await app.open(`${FEED}?post=${encodeURIComponent(evil)}`);
  expect(await page.innerText('.post-info .desc >> nth=0')).toBe(evil);
  // Five entries go in, one of them null and others with the same id; three cards come out.
  expect(await shown(app)).toHaveLength(3);
  // Everybody gets past it.
  expect((await page.locator('.post-card >> nth=1').boundingBox())!.height).toBeLessThan(2000);
  await page.tap('[data-action=comment] >> nth=0');
  await page.tap('#ktCommentClose');
  await page.tap('[data-tab=korvel]');
  await app.pass(1);
  expect(await page.evaluate(() => 'hacked' in window)).toBe(false);
  expect(asked.filter((url) => url.includes('10.0.0.1'))).toEqual([]);
});

test('a shared link brings its post to the front, or says that it has gone', async ({ app }) => {
  // The post named by the link comes second in the list and has no date, so it can't reach the
  // front by itself.
  await list(app, [{ postId: 'a', caption: 'Newer', createdAt: '2026-06-05T12:00:00Z' }, { postId: 'b', caption: 'Shared' }]);
  await app.open(`${FEED}?post=b`);
  expect((await shown(app))[0]).toContain('Shared');
  // The id is the same, but it is asked for as a hazard, and the list of hazards is empty. The
  // post with that id must not stand in for it.
  await app.open(`${FEED}?hazard=b`);
  expect(await app.page.innerText('#feed')).toMatch(/^The hazard that was shared with you is no longer in the feed\./);
});

test('a phone that kept its identity in an earlier place still owns its posts', async ({ app }) => {
  await app.store('kt_earlier_record', { deviceId: 'ktd-earlier-00000001' });
  // One post has the stored id and one has not, so a single edit button shows both that the
  // earlier identity counts and that it doesn't cover everybody's posts.
  await list(app, [{ postId: '1', posterId: 'ktd-earlier-00000001' }, { postId: '2', posterId: 'somebody' }]);
  await app.open(FEED);
  expect(await app.page.locator('[data-edit-post-id]').count()).toBe(1);
});

test('Back leads to the tab and the card that the driver left', async ({ app }) => {
  const { page } = app;
  // Captions repeat their words 0 to 8 times, so the cards differ in height and a place can't be
  // restored by counting cards. Posts 0, 9, 18, 27 and 36 repeat them 0 times and drop out of the
  // search for "the road", which leaves 35.
  const posts = Array.from({ length: 40 }, (_, index) => ({ postId: `${index}`, caption: `Post ${index} ${'on the road '.repeat(index % 9)}`, lat: 42, lng: -71, locationShared: true }));
  await list(app, posts);
  await app.open(FEED);
  await page.tap('[data-tab=posts]');
  await page.fill('#feedSearch', 'the road');
  await app.pass(1);
  const button = page.locator('[data-go-lat] >> nth=30');
  await button.scrollIntoViewIfNeeded();
  // The box is measured from the top of the visible window, so an equal value means that the card
  // is back where the driver saw it.
  const place = async () => (await button.boundingBox())!.y;
  const before = await place();
  await button.tap();
  await app.arrive('/korvel-tambo-shell/route-picker');
  await page.goBack();
  await app.arrive(FEED);
  // A page scrolls to whole pixels only, and so does each step of the way.
  await expect.poll(async () => Math.abs((await place()) - before)).toBeLessThanOrEqual(2);
  expect([await page.innerText('.tab.active'), await page.inputValue('#feedSearch')]).toEqual(['Posts', 'the road']);

  // Out of a pocket the feed is loaded anew, and not every phone holds its place by itself.
  await page.addStyleTag({ content: '* { overflow-anchor: none }' });
  const read = page.locator('.card', { hasText: 'Post 30 ' });
  const top = async () => (await read.boundingBox())!.y;
  const here = await top();
  await page.unroute('**/ride-posts-feed*');
  // The new caption contains "the road" as well, so it passes the search that is still filled in
  // and really does push the other cards down.
  await list(app, [{ postId: 'new', caption: 'New on the road' }, ...posts]);
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await page.getByText('New on the road').waitFor({ state: 'attached' });
  await expect.poll(async () => Math.abs((await top()) - here)).toBeLessThanOrEqual(2);
});

test('only videos that are seen play, and one that is tapped is heard until it is out of sight', async ({ app }) => {
  const { page } = app;
  await list(
    app,
    Array.from({ length: 12 }, (_, index) => ({ postId: `${index}`, mediaVideoUrl: '/assets/korvel-eye/korvel-eye-loop.mp4', mediaType: 'video' })),
  );
  await app.open(FEED);
  const videos = (is: 'playing' | 'heard' | 'loaded') =>
    page.locator('#feed video').evaluateAll(
      (all, is) => {
        // The function runs inside the page and sees nothing of this file, so the ways are defined
        // in it and `is` is handed over as an argument. A `readyState` above 0 means that at least
        // the metadata has been loaded.
        const ways = { playing: (one: HTMLVideoElement) => !one.paused, heard: (one: HTMLVideoElement) => !one.muted, loaded: (one: HTMLVideoElement) => one.readyState > 0 };
        return (all as HTMLVideoElement[]).flatMap((video, index) => (ways[is](video) ? [index] : []));
      },
      is,
    );
  await expect.poll(() => videos('playing')).toEqual([0]);
  await page.tap('#feed video >> nth=0');
  expect(await videos('heard')).toEqual([0]);

  await page.locator('#feed video >> nth=11').evaluate((video) => video.scrollIntoView({ block: 'center' }));
  await expect.poll(() => videos('playing')).toEqual([11]);
  // This isn't polled: by the time the last video plays, the tapped one must be muted already.
  expect(await videos('heard')).toEqual([]);
  // Back at `readyState` 0, the first video no longer holds what it had loaded, so a long feed
  // doesn't pile up videos.
  await expect.poll(() => videos('loaded')).not.toContain(0);
});

test('the button for a new post is always there, and never lies over what else can be pressed', async ({ app }) => {
  // `more` is spread last, so it can replace any of the defaults, as it does with the poster
  // below.
  const post = (id: number, more: object = {}) => ({ _id: String(id), posterId: 'ben', posterName: 'Ben', caption: `Road ${id}`, ...HERE, createdAt: '2026-01-01', ...more });
  await app.store('kt_device_id', 'ktd-ada');
  // With a picture and all controls that a card can have.
  const own = post(0, { posterId: 'ktd-ada', mediaImageUrl: '/images/korvel-tambo-icon-512.png' });
  await list(app, [own, ...[1, 2, 3, 4, 5].map((id) => post(id))]);
  await app.phone.moveTo(NEARBY);
  await app.open(FEED);
  await app.until(async () => (await shown(app)).length === 6);
  const covered = () =>
    app.page.evaluate(() => {
      const button = document.getElementById('fabCreate')!;
      // They take real time.
      for (const move of button.getAnimations()) move.finish();
      return [...document.querySelectorAll('#feed button')].filter((other) => {
        const { left, top, width, height } = other.getBoundingClientRect();
        // A button counts as covered when the topmost element at its centre belongs to the round
        // button. For a centre outside the window `elementFromPoint` gives null, which `contains`
        // answers with false, so cards out of view don't count.
        return button.contains(document.elementFromPoint(left + width / 2, top + height / 2));
      }).length;
    });
  // Twelve places are tried, from 0 to 550 pixels. At each the button may step aside for a while,
  // but it has to come back to where it covers nothing.
  for (let at = 0; at < 600; at += 50) {
    await app.page.evaluate((at) => scrollTo(0, at), at);
    await app.until(async () => (await covered()) === 0 && (await app.page.isVisible('#fabCreate:not(.in-the-way)')));
  }
});
