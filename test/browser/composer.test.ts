/*
 * Takes posts from the composer's form to the feed and checks them at three places: as the backend
 * lists them, as the page sent them, and as the phone keeps its own copies under kt_feed_posts_v1.
 * The open helper stores a signed-up profile and a position before it loads the page. The tests
 * then fill in the form, submit it and wait for the feed or for a message that says why the post
 * was not taken.
 */
import { readFileSync } from 'node:fs';
import { expect } from 'vitest';
import { picture } from '../kit/picture.ts';
import { type App, test } from '../kit/test.ts';

const COMPOSER = '/korvel-tambo-shell/create-post';
const home = { lat: 42.3601, lng: -71.0589 };

async function open(app: App): Promise<void> {
  // Without a signed-up profile the page leads to the sign-up instead, as the last test shows.
  await app.store('kt_user_profile', { displayName: 'Ada', signedUp: true });
  await app.phone.moveTo(home);
  await app.open(COMPOSER);
}

/** Posts as other drivers read them. */
async function posted({ backend }: App) {
  const reply = await fetch(`http://127.0.0.1:${backend.port}/api/korvel-tambo/ride-posts-feed`);
  return ((await reply.json()) as { posts: Array<Record<string, unknown>> }).posts;
}
/**
 * The bodies as they reached the backend, which can show fields that the feed leaves out or
 * changes.
 */
const sentBodies = ({ backend }: App) => backend.faults.received.filter(({ path }) => path === '/ride-posts').map(({ body }) => body as Record<string, unknown>);

test('a photo is posted once, with its place, and leads to the feed', async ({ app }) => {
  const { page } = app;
  await open(app);
  const label = page.locator('#cpLocLabel');
  // The place is looked up after loading. Its input may be read only once the label shows a
  // result, as the card in the feed is compared with it later.
  await expect.poll(() => label.innerText()).toMatch(/ · /);
  const place = await page.inputValue('#cpLocInput');
  expect(await page.isDisabled('#cpSubmit')).toBe(true);
  await app.screenshot('composer');

  await page.setInputFiles('#cpFileLib', await picture(app, 1600, 1200));
  await page.locator('#cpPreview img').waitFor();
  expect(await page.isVisible('#cpMediaBtns')).toBe(false);
  await page.tap('#cpRemoveMedia');
  // With the photo gone and no caption there is nothing to post, so the button is locked again.
  expect(await page.isDisabled('#cpSubmit')).toBe(true);
  await page.setInputFiles('#cpFileLib', await picture(app, 1600, 1200));
  // Waits for decoding, as the natural size is unknown before the image has loaded. The photo is
  // scaled by 1080 / 1600 = 0.675, which turns 1200 into 810 and keeps its shape.
  const size = await page.locator('#cpPreview img').evaluate((image: HTMLImageElement) => image.decode().then(() => [image.naturalWidth, image.naturalHeight]));
  expect(size).toEqual([1080, 810]);
  await page.fill('#cpCaption', ' Sunset ');
  await app.screenshot('composer-photo');
  await page.tap('#cpSubmit');
  // A card has no text before it is drawn.
  await app.arrive('/korvel-tambo-shell/road-feed');

  const [post] = await posted(app);
  // The caption loses its outer spaces, and the position is rounded to two decimals: 42.3601
  // becomes 42.36 and -71.0589 becomes -71.06.
  expect(post).toMatchObject({ caption: 'Sunset', lat: 42.36, lng: -71.06, mediaType: 'image', locationShared: false });
  expect(await page.locator('.place').first().innerText()).toBe(`📍 ${place}`);
  const [body] = sentBodies(app);
  // The photo travels in one field of the body; a second copy would double the upload.
  expect(Object.values(body!).filter((value) => String(value).startsWith('data:image/jpeg'))).toHaveLength(1);
  expect(body!['deviceId']).toMatch(/^ktd-/);
  expect(await app.stored('kt_feed_posts_v1')).toMatchObject([{ caption: 'Sunset', mediaType: 'image', mediaDataUrl: null, location: place }]);
});

test('a post that is not taken stays, and sent again it is one post', async ({ app }) => {
  const { page } = app;
  const { faults } = app.backend;
  await open(app);
  await page.fill('#cpCaption', 'Ice <b>on</b> the bridge');
  await page.fill('#cpLocInput', 'By the old mill');
  // What was typed is there again after a look at another page, and can be posted.
  await app.open('/korvel-tambo-shell/road-feed');
  await page.goBack();
  await app.arrive(COMPOSER);
  // Refuses a single request, so the next attempt reaches the service again.
  faults.set('/ride-posts', { status: 503 }, 1);
  await page.tap('#cpSubmit');
  await page.getByText('Not posted: the service did not take it.').waitFor();
  await app.screenshot('composer-refused');

  // A lost answer leaves the page unable to tell whether its post arrived. Posting again is then
  // right for the driver, but may bring the same post twice.
  await app.phone.loseAnswers('/ride-posts');
  await page.tap('text=Post again');
  await page.getByText('Not posted: no connection').waitFor();
  expect(await page.inputValue('#cpCaption')).toBe('Ice <b>on</b> the bridge');
  await page.tap('text=Post again');
  await page.waitForURL(/road-feed\?t=/);
  // Matching against an array also compares its length, so a duplicate would fail here. The tags
  // in the caption come back as plain text, unchanged.
  expect(await posted(app)).toMatchObject([{ caption: 'Ice <b>on</b> the bridge', placeName: 'By the old mill' }]);
  expect(await app.stored('kt_feed_posts_v1')).toHaveLength(1);
});

test('who empties the place tells none, and neither does their video', async ({ app }) => {
  const place = '+42.3601-071.0589/';
  const video = readFileSync(new URL('../../backend/platform/uploads/clips/ember.mp4', import.meta.url));
  // Where cameras note it.
  video.write(place, video.indexOf('udta') + 40);
  await open(app);
  await app.page.setInputFiles('#cpFileLib', { name: 'ride.mp4', mimeType: 'video/mp4', buffer: video });
  await expect.poll(() => app.page.locator('#cpPreview video').evaluate((shown: HTMLVideoElement) => shown.videoWidth)).toBeGreaterThan(0);
  // Waits until the page has filled in the place by itself; emptied sooner, the input could be
  // filled again after the test cleared it.
  await expect.poll(() => app.page.inputValue('#cpLocInput')).not.toBe('');
  await app.page.fill('#cpLocInput', '');
  await app.page.fill('#cpCaption', 'Somewhere');
  await app.page.tap('#cpSubmit');
  await app.page.waitForURL(/road-feed\?t=/);
  const posts = await posted(app);
  expect(posts).toMatchObject([{ caption: 'Somewhere', placeName: '', road: '', city: '', state: '', locationTitle: '', lat: null, lng: null }]);
  const sent = await fetch(new URL(String(posts[0]!['mediaVideoUrl']), `http://127.0.0.1:${app.backend.port}`));
  const bytes = Buffer.from(await sent.arrayBuffer());
  // The same length with the place gone means that its bytes were overwritten and not cut out,
  // which would have shifted everything behind them.
  expect([bytes.length, bytes.includes(place)]).toEqual([video.length, false]);
});

test('a video that is too large is refused when it is chosen', async ({ app }) => {
  await open(app);
  await app.page.locator('#cpFileLib').evaluate((input: HTMLInputElement) => {
    const chosen = new DataTransfer();
    // The file is made inside the page, which spares handing 45 MB to the browser. Its content is
    // all zeros, so only name, type and size can lead to the refusal.
    chosen.items.add(new File([new ArrayBuffer(45_000_001)], 'long.mov', { type: 'video/quicktime' }));
    input.files = chosen.files;
    // Setting files from a script fires no event, so the change has to be announced by hand.
    input.dispatchEvent(new Event('change'));
  });
  await app.page.getByText('This video is too large').waitFor();
  expect(await app.page.isDisabled('#cpSubmit')).toBe(true);
});

test('a video that is too large for the way there is not offered to be sent again', async ({ app }) => {
  const { page } = app;
  await open(app);
  // The answer is HTML and not JSON, so the page has to go by the status 413 and can't count on a
  // readable body.
  await page.route('**/ride-posts', (route) => route.fulfill({ status: 413, contentType: 'text/html', body: '<h1>413 Request Entity Too Large</h1>' }));
  const video = readFileSync(new URL('../../backend/platform/uploads/clips/ember.mp4', import.meta.url));
  await page.setInputFiles('#cpFileLib', { name: 'ride.mp4', mimeType: 'video/mp4', buffer: video });
  await page.locator('#cpPreview video').waitFor();
  await page.tap('#cpSubmit');
  await page.getByText('Not posted: it is too large for the way there. Choose a shorter video.').waitFor();
  // The same video would fail in the same way, so unlike after a 503 there is no button to try
  // again.
  expect(await page.isVisible('#cpAgain')).toBe(false);
  await app.screenshot('composer-too-large');
});

test('fifty posts with photos leave the phone room for other records', async ({ app }) => {
  const picture = `data:image/jpeg;base64,${'A'.repeat(40_000)}`;
  await app.store('kt_profile_avatar', picture);
  // Fifty posts with two pictures of about 40,000 characters each come to some 4 million, close to
  // what browsers usually grant a site in localStorage.
  await app.store('kt_feed_posts_v1', Array.from({ length: 50 }, (_, index) => ({ id: `post_${index}`, avatar: picture, mediaDataUrl: picture })));
  await open(app);
  await app.page.fill('#cpCaption', 'One more');
  await app.page.tap('#cpSubmit');
  await app.page.waitForURL(/road-feed\?t=/);
  const copies = await app.stored<object[]>('kt_feed_posts_v1');
  expect(copies).toHaveLength(50);
  // The new post goes in front and the list stays at 50, so post_49 drops out and post_48 is last.
  // Copies stored earlier lose their pictures too.
  expect(copies!.at(-1)).toEqual({ id: 'post_48', avatar: '', mediaDataUrl: null });
  // Less than half of one picture, so not a single one can be left in the list.
  expect(JSON.stringify(copies).length).toBeLessThan(20_000);
});

test('who has not signed up is led there', async ({ app }) => {
  // COMPOSER is only a path, so it is resolved against the address the page is already at.
  await app.page.goto(new URL(COMPOSER, app.page.url()).href);
  await app.page.waitForURL(/signup\?t=/);
});
