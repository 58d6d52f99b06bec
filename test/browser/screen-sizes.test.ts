/*
 * Checks on many screen sizes that what a driver needs can be seen and tapped, whatever else is on
 * the screen. The tests store a route, open a page, drive a stretch and then bring up enlarged
 * text, cards, notices or a traffic stop. `unreadable` does most of the measuring: it runs in the
 * page and returns the selectors that fail, so an empty list means success. After a change of size
 * the tests mostly let some time pass before they measure, since the page has to lay itself out
 * again.
 */
import { readFileSync } from 'node:fs';
import { expect } from 'vitest';
import { NETWORK_HEADER } from '../../gateway/networks.ts';
import { driveAlong, standAt, test } from '../kit/test.ts';
import { outOfReach } from './out-of-reach.ts';

const home = { lat: 42.3601, lng: -71.0589 };
const work = { lat: 42.3488, lng: -71.0852 };

const SIZES = [
  [390, 844],
  [360, 640],
  [844, 390],
  [640, 360],
  [320, 568],
] as const;
const PAGES = [
  ['/kt', '#ktManeuverBanner', '#ktEndRouteBtn'],
  ['/kt2', '#kt-clean-maneuver-hud', '#kt-inline-end-drive'],
] as const;

// Pairs each page with each size, two times five, so that a failure names the exact combination.
test.for(PAGES.flatMap(([path, ...shown]) => SIZES.map(([width, height]) => ({ path, width, height, shown }))))(
  'at $path on a screen of $width x $height every button stays in reach while driving',
  async ({ path, width, height, shown }, { app }) => {
    const [route] = await app.routes(home, work);
    await app.page.setViewportSize({ width, height });
    await app.store('kt_route_state', { active: true, destination: work, selectedRoute: route });
    await app.open(path);
    await app.drive(driveAlong(route!).slice(0, 70));
    // Waits until the sign shows a known limit, so that it takes up its room when the buttons are
    // measured.
    await app.page.locator('#ktLimitSign:not(.unknown)').waitFor();
    for (const part of shown) expect(await app.page.isVisible(part)).toBe(true);
    expect(await app.page.evaluate(outOfReach)).toEqual([]);
    await app.screenshot(`drive${path.replace('/', '-')}-${width}x${height}`);
  },
);

/** As many of the page's pixels as are left with text at 150 % and 200 %. */
const ENLARGED = [
  [260, 563],
  [195, 422],
] as const;
/** A small phone with text at 200 %. */
const SMALLEST = [180, 320] as const;
/** What comes first on the way: the next turn, SOS and End. */
const FIRST = [
  ['/kt', '#ktManeuverBanner', '#ktSosBtn', '#ktEndRouteBtn'],
  ['/kt2', '.kt-maneuver', '[data-action="action-sos"]', '#kt-inline-end-drive'],
  ['/korvel-tambo-map', '#topManeuverHud', '#ktBtnEndRoute'],
] as const;

/** Those that lie outside the screen, below something else, or cut their words off. */
const unreadable = (parts: readonly string[]) =>
  parts.filter((part) => {
    const element = document.querySelector(part)!;
    const { left, top, width, height } = element.getBoundingClientRect();
    // The topmost element at the point must be the part itself or something inside it. Outside the
    // screen `elementFromPoint` gives null, which counts as not seen.
    const isSeen = (x: number, y: number) => element.contains(document.elementFromPoint(left + width * x, top + height * y));
    // Looks at the part and everything inside it. Content may be 1 pixel wider than its box, for
    // rounding, and 4 pixels taller; height is ignored where the overflow is visible, as nothing
    // is cut off there.
    const isWhole = [element, ...element.querySelectorAll('*')].every(
      (part) => part.scrollWidth <= part.clientWidth + 1 && (getComputedStyle(part).overflowY === 'visible' || part.scrollHeight <= part.clientHeight + 4),
    );
    // Tests a cross of five points, the middle twice. For a button at left 100 and 200 wide, the
    // horizontal ones are at 120, 200 and 280, halfway down.
    return !isWhole || ![0.1, 0.5, 0.9].every((place) => isSeen(place, 0.5) && isSeen(0.5, place));
  });

/**
 * Enlarged text leaves a page fewer pixels: 390 x 844 divided by 1.5 is about 260 x 563, divided
 * by 2 it is 195 x 422. The smallest size, half of 360 x 640, is not asked of the third page.
 */
const sizesOf = (path: string) => (path === '/korvel-tambo-map' ? ENLARGED : [...ENLARGED, SMALLEST]);

test.for(FIRST.flatMap(([path, ...parts]) => sizesOf(path).map(([width, height]) => ({ path, width, height, parts }))))(
  'at $path with enlarged text, on $width x $height, the next turn, SOS and End come first',
  async ({ path, width, height, parts }, { app }) => {
    const [route] = await app.routes(home, work);
    await app.page.setViewportSize({ width, height });
    await app.store('kt_route_state', { active: true, destination: work, selectedRoute: route });
    await app.store('ktAudioEnabled', '1');
    await app.open(path);
    const way = driveAlong(route!);
    // The two slices join at reading 20, so the page sees one drive. It is measured twice because
    // the banner can differ far from a turn and near it.
    await app.drive(way.slice(0, 20));
    expect(await app.page.evaluate(unreadable, parts), 'far from the turn').toEqual([]);
    await app.drive(way.slice(20, 45));
    expect(await app.page.evaluate(unreadable, parts), 'near it').toEqual([]);
    await app.screenshot(`enlarged${path.replace('/', '-')}-${width}x${height}`);
    // Lying down, the smallest has no room for the whole text of a turn.
    if (width === SMALLEST[0]) return;
    await app.page.setViewportSize({ width: height, height: width });
    await app.pass(1);
    await app.screenshot(`enlarged${path.replace('/', '-')}-${height}x${width}`);
    expect(await app.page.evaluate(unreadable, parts), 'on its side').toEqual([]);
  },
);

/** With the bars of a browser above and below. */
const SMALL_PHONE = { width: 375, height: 553 };

test.for(FIRST)('at %s nothing covers the next turn, SOS and End on a small phone, nor when it enlarges text', async ([path, ...parts], { app }) => {
  const [route] = await app.routes(home, work);
  await app.page.setViewportSize(SMALL_PHONE);
  await app.store('kt_route_state', { active: true, destination: work, selectedRoute: route });
  await app.store('ktAudioEnabled', '1');
  await app.open(path);
  await app.drive(driveAlong(route!).slice(0, 20));
  for (const size of ['100%', '130%', '200%']) {
    // As phones do it.
    await app.page.evaluate((size) => document.body.style.setProperty('-webkit-text-size-adjust', size), size);
    // The comparison with 375 comes first, then its result is compared with `isLarger`. At 100%
    // the page must be at least 375 wide; at 130% and 200% it must have become narrower, the sign
    // that the page has reacted to the larger text.
    await app.until(() => app.page.evaluate((isLarger) => innerWidth < 375 === isLarger, size !== '100%'));
    await app.pass(1);
    expect(await app.page.evaluate(unreadable, parts), size).toEqual([]);
  }
});

test('no card covers the next turn, SOS and End, nor the bar of a traffic stop', async ({ app }) => {
  const [route] = await app.routes(home, work);
  const way = driveAlong(route!);
  // Skips the path and the first selector, which leaves the buttons for SOS and End.
  const [, , ...parts] = FIRST[1];
  const { lat, lng } = way[60]!;
  const evidenceImage = `data:image/webp;base64,${readFileSync('backend/social/pictures/rain.webp', 'base64')}`;
  // Reported under another network and another device, so that for the page it is somebody else's
  // hazard. It is sent before the page opens and lies at reading 60, on the way still to be
  // driven.
  await fetch(`http://127.0.0.1:${app.backend.port}/api/korvel-tambo/community-hazards`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', [NETWORK_HEADER]: 'another' },
    body: JSON.stringify({ type: 'accident', lat, lng, deviceId: 'ktd-another-driver', evidenceImage }),
  });
  await app.store('kt_route_state', { active: true, destination: work, selectedRoute: route });
  await app.open('/kt2');
  await app.drive(way.slice(0, 30));
  const { page } = app;
  const command = (words: string) => page.evaluate((words) => void window.KT2!.eyeCommand!(words), words);
  // Each entry has the card, the way to bring it up and the control that closes it. The last one
  // drives past the hazard at reading 60, stops at 63 and numbers the readings from 0 again, so
  // that the stand follows the drive without a gap.
  const cards: Array<[card: string, open: () => Promise<unknown>, last: string]> = [
    ['#kt-hazard-confirm-popup', () => command('report a disabled vehicle').then(() => page.getByRole('button', { name: 'Disabled' }).tap()), '#kt-hz-dismiss'],
    ['#ktEyeTrafficConfirm', () => page.evaluate(() => window.KT2!.eyeDetectedTrafficControl!('level_crossing')), '#ktEyeDismissTraffic'],
    ['.kt-question-card', () => command('the speed limit is 45'), '[data-no]'],
    ['.kt-hazard-alert.here', () => app.drive([...way.slice(30, 64), ...standAt(way[63]!, 1)].map((reading, at) => ({ ...reading, at }))), 'footer button'],
  ];
  for (const isStopped of [false, true]) {
    if (isStopped) {
      await page.evaluate(() => void window.KT2!.trafficStopStart!());
      await page.tap('#kt-safety-hide-btn');
    }
    // Another driver's hazard is passed only once.
    for (const [card, open, last] of isStopped ? cards : cards.slice(0, -1)) {
      await open();
      await page.locator(card).waitFor();
      // If card and control both have an id, the card's is dropped: `#kt-hazard-confirm-popup
      // #kt-hz-dismiss` becomes `#kt-hz-dismiss`, while `.kt-question-card [data-no]` stays as it
      // is. During a stop its End button must stay free, too.
      const controls = [...parts, `${card} ${last}`.replace(/^#\S+ (?=#)/, ''), ...(isStopped ? ['#kt-safety-end-btn'] : [])];
      for (const [width, height] of SIZES.slice(0, 4)) {
        await page.setViewportSize({ width, height });
        await app.pass(0.5);
        if (isStopped) await app.screenshot(`stop${card.replace(/\W+/g, '-')}-${width}x${height}`);
        // Card and width are compared along with the result only so that a failure tells where it
        // happened.
        expect([card, width, await page.evaluate(unreadable, controls)]).toEqual([card, width, []]);
      }
      // Back to the tall screen, where the card is closed before the next one is opened.
      await page.setViewportSize({ width: 390, height: 844 });
      await page.locator(`${card} ${last}`).last().tap();
    }
  }
});

test('no notice covers SOS, End, the speed, nor the choice of hazards, also during a traffic stop', async ({ app }) => {
  const [route] = await app.routes(home, work);
  await app.store('kt_route_state', { active: true, destination: work, selectedRoute: route });
  await app.open('/kt2');
  await app.drive(driveAlong(route!).slice(0, 30));
  const { page } = app;
  // This question stays open until it is dismissed near the end, so the notices have to find room
  // beside it.
  await page.evaluate(() => window.KT2!.eyeDetectedTrafficControl!('level_crossing'));
  const covered = async (text: string, parts: string[]) => {
    await page.evaluate((text) => window.KT2!.hudShowToast!(text), text);
    // `elementFromPoint` looks through elements that don't take pointer events. Without this line
    // a notice that lets taps through would hide a button and still pass.
    await page.locator('#kt-toast').evaluate((notice) => (notice.style.pointerEvents = 'auto'));
    return page.evaluate(unreadable, parts);
  };
  const names = 'Not notified: Mum, Dad, Christopher Wells, Alexandra Young, Jonathan Brown, Grandma Rosa.';
  const sos = '[data-action="action-sos"]';
  const sizes = SIZES.slice(0, 3);
  for (const [width, height] of sizes) {
    await page.setViewportSize({ width, height });
    await app.pass(0.5);
    expect([width, await covered(names, [sos, '#kt-inline-end-drive', '#ktSpeedDisplay'])]).toEqual([width, []]);
  }
  await page.evaluate(() => window.KT2!.hazardOpen!());
  for (const isStopped of [false, true]) {
    if (isStopped) {
      await page.evaluate(() => void window.KT2!.trafficStopStart!());
      await page.tap('#kt-safety-hide-btn');
      // Its own notices go first.
      await app.pass(7);
    }
    for (const [width, height] of sizes) {
      await page.setViewportSize({ width, height });
      await app.pass(0.5);
      const parts = [sos, '.kt-hz-close', '[data-hazard-type="police"]', '[data-hazard-type="pothole"]'];
      expect([isStopped, width, await covered('Voice unavailable — tap a report type.', parts)]).toEqual([isStopped, width, []]);
    }
  }
  await page.tap('.kt-hz-close');
  await page.tap('#ktEyeDismissTraffic');
  // Without a route there is no End button to keep free, so the last round leaves it out.
  await page.evaluate(() => window.KT2!.routeStop!());
  for (const [width, height] of sizes) {
    await page.setViewportSize({ width, height });
    await app.pass(0.5);
    expect([width, await covered(names, [sos, '#ktSpeedDisplay'])]).toEqual([width, []]);
  }
});

test.for([
  ['/kt', '#ktManeuverText', '#ktSosBtn', '#ktEndRouteBtn'],
  ['/kt2', '.kt-maneuver', '[data-action="action-sos"]', '#kt-inline-end-drive'],
] as const)('at %s neither the notice of a lost SOS nor its sign covers the next turn, the speed, SOS and End', async ([path, ...parts], { app }) => {
  const [route] = await app.routes(home, work);
  await app.store('kt_route_state', { active: true, destination: work, selectedRoute: route });
  await app.open(path);
  await app.drive(driveAlong(route!).slice(0, 40));
  const { page } = app;
  // The alert can't be sent, which brings up the notice of the failure.
  await page.route('**/sos/alert', (route) => route.abort());
  await page.evaluate(() => void window.KT2!.sosTrigger!());
  await page.locator('#kt-sos-failed').waitFor();
  // The order matters: the button tapped at the end of the first round puts the notice away, and
  // the smaller sign is measured after that.
  for (const shown of ['#kt-sos-failed', '#kt-sos-sign']) {
    for (const [width, height] of SIZES) {
      await page.setViewportSize({ width, height });
      await app.pass(0.5);
      await app.screenshot(`${shown.slice(4)}${path.replace('/', '-')}-${width}x${height}`);
      // The last child of the notice or sign is checked as well, so it can't make room by cutting
      // itself off.
      expect([width, await page.evaluate(unreadable, [...parts, '#ktSpeedDisplay', `${shown} > :last-child`])]).toEqual([width, []]);
    }
    await page.tap(`${shown} button`);
  }
});

test('on a small phone nothing covers SOS during a traffic stop, while another SOS is still tried', async ({ app }) => {
  const { page } = app;
  await page.setViewportSize({ width: 360, height: 640 });
  await page.route('**/sos/alert', (route) => route.abort());
  // Taken from the phone's clock, so that the open SOS is recent for the page. Its requests keep
  // failing, which keeps the sign on the screen.
  const now = await app.phone.now();
  await app.store('kt_open_sos', { ts: now, isSent: false, triedAt: now });
  await app.open('/kt2');
  await app.drive(standAt(home, 5));
  await page.evaluate(() => void window.KT2!.trafficStopStart!());
  await page.tap('#kt-safety-hide-btn');
  await app.pass(7);
  await app.screenshot('sos-sign-traffic-stop');
  // If the sign were missing, the check below would pass without proving anything.
  expect(await page.isVisible('#kt-sos-sign')).toBe(true);
  expect(await page.evaluate(unreadable, ['[data-action="action-sos"]'])).toEqual([]);
});

test('a driver who stands keeps the own place on the screen when the phone is turned', async ({ app }) => {
  const [route] = await app.routes(home, work);
  const way = driveAlong(route!).slice(0, 40);
  await app.open('/kt');
  await app.drive(way);
  // While the driver stands, no movement moves the map along, so the turned screen alone must make
  // the page put the arrow in its place again.
  await app.drive(standAt(way.at(-1)!, 3));
  // Compares the middle of the arrow with the given point and allows a distance of less than 5
  // pixels.
  const isAt = async (x: number, y: number) => {
    const arrow = (await app.page.locator('canvas.maplibregl-marker').boundingBox())!;
    return Math.hypot(arrow.x + arrow.width / 2 - x, arrow.y + arrow.height / 2 - y) < 5;
  };
  // Upright, 195 is the middle of a screen 390 wide. On its side the arrow belongs at 540, right
  // of the middle at 422, where the banner leaves room.
  expect(await isAt(195, 582)).toBe(true);
  await app.page.setViewportSize({ width: 844, height: 390 });
  // Beside the next maneuver's banner.
  await app.until(() => isAt(540, 289), 5);
  await app.screenshot('turned-while-standing');
  await app.page.setViewportSize({ width: 390, height: 844 });
  await app.until(() => isAt(195, 582), 5);
});
