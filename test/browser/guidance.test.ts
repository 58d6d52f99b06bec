/*
 * Browser tests of spoken and shown turn guidance on a made-up route of about 4.9 kilometres. At
 * load time the table of stretches is turned into a line of points and a list of steps. The tests
 * that need a route store it before they open the map page, so that the page finds a drive under
 * way. Readings along that line then bring out what is heard and what the banner shows, which are
 * compared by place and time. The last three tests store no route and call the voice and the
 * banner directly.
 */
import { expect } from 'vitest';
import { type LngLat, pointAt } from '../../lib/geo.ts';
import type { RouteStep } from '../../lib/route/route-step.ts';
import { driveAlong, inTurn, standAt, test } from '../kit/test.ts';

type Stretch = [type: string, modifier: string, instruction: string, step: RouteStep, heading: number, metres: number];

/**
 * Heading and metres belong to the stretch after the maneuver, not to the one before it: the turn
 * onto Elm Street comes after 450 metres, and its own 400 lead to the roundabout. The maneuvers
 * therefore lie at 0, 450, 850, 875, 1375, 1675, 4275, 4625 and 4925 metres.
 */
const way: Stretch[] = [
  ['depart', '', 'Head straight on Mill Lane', { name: 'Mill Lane' }, 0, 450],
  ['turn', 'right', 'Turn right onto Elm Street', { name: 'Elm Street' }, 90, 400],
  ['roundabout', 'right', 'Enter the roundabout, take the 2nd exit onto Elm Street', { name: 'Elm Circle' }, 120, 25],
  ['exit roundabout', 'right', 'Exit the roundabout onto Elm Street', { name: 'Elm Street' }, 90, 500],
  ['on ramp', 'slight right', 'toward Harbor', { destinations: 'Harbor, Airport' }, 120, 300],
  ['merge', 'slight left', 'Merge onto I-90', { ref: 'I-90' }, 90, 2600],
  ['off ramp', 'slight right', 'Take Exit 12 toward Docks', { exits: '12', destinations: 'Docks' }, 120, 350],
  ['turn', 'left', 'Turn left onto Dock Road', { name: 'Dock Road' }, 30, 300],
  ['arrive', 'right', 'Arrive at Harbor Cafe', { name: 'Dock Road' }, 0, 0],
];

const line: LngLat[] = [[-71.0589, 42.3601]];
const steps = way.map(([type, modifier, instruction, step, heading, metres], i): RouteStep => {
  // The end of the line so far is where this maneuver takes place, so it has to be read before the
  // stretch is appended. The arrival has 0 metres and adds no point, which leaves nine points for
  // nine steps.
  const location = line.at(-1)!;
  const { lat, lng } = pointAt(location[1], location[0], heading, metres);
  if (metres) line.push([lng, lat]);
  // The driver can't tell which steps came with a text.
  return { ...step, distance: metres, maneuver: { type, modifier, location, ...(type === 'roundabout' && { exit: 2 }), ...(i % 2 && { instruction }) } };
});
const [lng, lat] = line.at(-1)!;
const route = {
  active: true,
  startedAt: 1,
  destination: { name: 'Harbor Cafe', lat, lng },
  selectedRoute: { geometry: { type: 'LineString', coordinates: line }, steps },
};
/** What the road warns of is another matter, and would be heard in between. */
const WARNINGS = ['/road/speed-limit', '/road/traffic-controls', '/map/overpass', '/community-hazards', '/hazards/feed'];
const highway = (metres: number) => metres > 1700 && metres < 4200;

test('a drive to the door: each maneuver is announced in its turn, and the banner shows the same one', async ({ app }) => {
  for (const path of WARNINGS) app.backend.faults.set(path, { refuse: 'none' });
  await app.store('kt_route_state', route);
  await app.open('/kt?nav=1');
  await app.pass(3);
  const track = driveAlong(line, { limit: (metres) => (highway(metres) ? 27 : 13) });
  const { heard, read } = await app.drive(track, { watch: { banner: '#ktManeuverText' } });

  expect(app.heard.map(({ text }) => text)).toEqual([
    'Route started. Head straight on Mill Lane.',
    'in 1450 feet, turn right onto Elm Street.',
    'in 500 feet, turn right onto Elm Street.',
    'Now, turn right.',
    'in 1300 feet, enter the roundabout, take the 2nd exit onto Elm Street.',
    'in 500 feet, enter the roundabout, take the 2nd exit onto Elm Street.',
    'Now, enter the roundabout, take the 2nd exit.',
    'in 1600 feet, take the ramp on the right toward Harbor.',
    'in 500 feet, take the ramp on the right toward Harbor.',
    'Now, take the ramp on the right.',
    'in 500 feet, merge onto I-90.',
    'In 1 and a half miles, take Exit 12 toward Docks.',
    'In three quarters of a mile, take Exit 12 toward Docks.',
    'in 1050 feet, take Exit 12 toward Docks.',
    'Now, take Exit 12.',
    'in 1100 feet, turn left onto Dock Road.',
    'in 500 feet, turn left onto Dock Road.',
    'Now, turn left.',
    'in 1000 feet, arrive at Harbor Cafe.',
    'in 400 feet, arrive at Harbor Cafe.',
    'You have arrived.',
  ]);

  const maneuversAt = steps.map((_, i) => steps.slice(0, i).reduce((sum, { distance }) => sum + distance!, 0));
  const onTheWay = heard.filter(({ text, metres }) => metres > 5 && !/You have arrived/.test(text));
  for (const { text, metres, at } of onTheWay) {
    const feet = Number(/in (\d+) feet/.exec(text)?.[1]);
    // For a call 300 metres along, the next maneuver lies at 450, so 150 metres or 492 feet are
    // left, and a spoken 500 passes with an error of 8.
    const left = (maneuversAt.find((maneuver) => maneuver > metres)! - metres) * 3.28;
    if (feet) expect(Math.abs(left - feet), text).toBeLessThan(100);
    const banner = read.banner.findLast((shown) => shown.at <= at)!.text.replace(/^Now /, '');
    // Which text contains the other depends on the call. One with a distance carries the full text
    // of the banner, while the short "Now, turn right." is only a part of it, once "Now, " and the
    // full stop are cut off.
    if (feet) expect(text.toLowerCase()).toContain(banner.toLowerCase());
    else if (text.startsWith('Now, ')) expect(banner.toLowerCase()).toContain(text.slice(5, -1).toLowerCase());
  }
});

test('in stop-and-go traffic the driver is not told of the turn at every start', async ({ app }) => {
  for (const path of WARNINGS) app.backend.faults.set(path, { refuse: 'none' });
  await app.store('kt_route_state', route);
  await app.open('/kt?nav=1');
  // Seven stops between 180 and 360 metres make seven starts before one turn. The expected calls
  // at 700 and 250 feet show that a new start alone brings no new call.
  const stops = [180, 210, 240, 270, 300, 330, 360].map((metres) => ({ metres, seconds: 8 }));
  const { heard } = await app.drive(driveAlong(line, { stops }), { each: ({ metres }) => metres < 430 });
  expect(heard.map(({ text }) => text)).toEqual([
    'in 1450 feet, turn right onto Elm Street.',
    'in 700 feet, turn right onto Elm Street.',
    'in 250 feet, turn right onto Elm Street.',
    'Now, turn right.',
  ]);
});

test('who stands in a tunnel hears of the turn again on the way to it, and reads no speed that nobody measures', async ({ app }) => {
  for (const path of WARNINGS) app.backend.faults.set(path, { refuse: 'none' });
  await app.store('kt_route_state', route);
  await app.open('/kt?nav=1');
  const track = driveAlong(line);
  const speed = () => app.page.innerText('#ktSpeedVal');
  await app.drive(track.slice(0, 12));
  expect(await speed()).toBe('30');
  // A minute without readings: the last 30 is out of date by then, and dashes have to take its
  // place.
  await app.pass(60);
  expect(await speed()).toBe('--');
  const { heard } = await app.drive(track.slice(12), { each: ({ metres }) => metres < 260 });
  expect(await speed()).toBe('30');
  expect(heard.map(({ text }) => text)).toEqual(['in 500 feet, turn right onto Elm Street.']);
  // A phone that stands may tell nothing more.
  await app.phone.moveTo({ ...track[40]!, speed: 0 });
  await app.pass(20);
  expect(await speed()).toBe('0');
});

test('a phone that stops and falls silent is back where it stood after two minutes, also for warnings', async ({ app }) => {
  for (const path of WARNINGS) app.backend.faults.set(path, { refuse: 'none' });
  await app.store('kt_route_state', route);
  await app.open('/kt?nav=1');
  const track = driveAlong(line).slice(0, 24);
  const { lat, lng } = track.at(-1)!;
  await app.drive(inTurn(track, standAt({ lat, lng }, 60)));
  const driver = () => app.page.evaluate(() => [...window.KTState!.userPos!, window.KTState!.speedMph]);
  // Longitude comes first, as in userPos, and the speed last. Three digits let a coordinate be off
  // by less than 0.0005 degrees, which in latitude is about 55 metres.
  const there = [expect.closeTo(lng, 3), expect.closeTo(lat, 3), 0];
  // After 60 seconds position and speed don't match the stop yet; 65 more make 125, just past the
  // two minutes.
  await app.pass(60);
  expect(await driver()).not.toEqual(there);
  await app.pass(65);
  expect(await driver()).toEqual(there);
});

test('red lights before a turn, police at it, and a phone that tells neither speed nor course: the turn stays in view and is called', async ({ app }) => {
  for (const path of WARNINGS) app.backend.faults.set(path, { refuse: 'none' });
  const [lng, lat] = steps[1]!.maneuver!.location!;
  const results = [{ id: 'report-1', type: 'police', lat, lng }];
  // Answers in the browser, ahead of the fault that the loop has set for the same path at the
  // backend.
  await app.page.route('**/community-hazards?*', (request) => request.fulfill({ json: { ok: true, results } }));
  await app.store('kt_route_state', route);
  await app.open('/kt?nav=1');
  await app.pass(3);
  const stops = [422, 442].map((metres) => ({ metres, seconds: 20 }));
  // Without speed and course the page has only positions and times to go by. The factor 0.97 draws
  // the readings together, so that 100 seconds of the track take 97.
  const track = driveAlong(line, { stops }).map((reading) => ({ ...reading, at: reading.at * 0.97, speed: null, heading: null }));
  const watch = { text: '#ktManeuverText', distance: '#ktManeuverDist', note: '#ktManeuverNote' };
  const { heard, read } = await app.drive(track, { watch, each: ({ metres }) => metres < 480 });

  const lines = heard.map(({ text }) => text);
  expect(lines).toEqual([
    'in 1450 feet, turn right onto Elm Street.',
    expect.stringMatching(/^Hazard ahead: police/),
    expect.stringMatching(/^in [45]00 feet, turn right onto Elm Street\.$/),
    'Now, turn right.',
    expect.stringMatching(/^in \d+ feet, enter the roundabout/),
  ]);
  expect(read.note.map(({ text }) => text)).toContain('⚠️ Hazard ahead: police');
  const beforeTurn = read.text.filter(({ metres }) => metres > 20 && metres < 455);
  expect(beforeTurn.filter(({ text }) => !/turn right onto Elm Street/i.test(text))).toEqual([]);
  // What is left to the turn at the two stops: 450 - 422 = 28 metres or 92 feet, and 450 - 442 = 8
  // metres or 26 feet. The extra metre in the search admits a reading just past the stop.
  for (const [metres, feet] of [[422, 92], [442, 26]] as const) {
    const shown = read.distance.findLast((moment) => moment.metres <= metres + 1)!.text;
    expect(Math.abs(Number.parseInt(shown) - feet), `${metres} m: ${shown}`).toBeLessThan(25);
  }
});

test('an urgent line cuts off the one being said, and those that wait come after it', async ({ app }) => {
  await app.open('/kt');
  // Four calls in one evaluation leave the voice no time in between. The police line interrupts
  // the first, its repetition is dropped, and "Later" waits until the others are through. Texts
  // are put right on the way: "18 17 ft" is heard as 1800 feet, and 984 as 1000.
  await app.page.evaluate(() => {
    window.ktSpeak!('In 18 17 ft turn left');
    window.ktSpeakOnce!('Later');
    window.KT2!.voiceSpeak!('Police in 984 feet');
    window.KT2!.voiceSpeak!('Police in 984 feet');
  });
  await app.pass(10);
  expect(app.heard.map(({ text, cut }) => [text, cut])).toEqual([
    ['in 1800 feet turn left', true],
    ['Police in 1000 feet', false],
    ['Later', false],
  ]);
});

test('the banner leaves the bubble and the buttons free, however long the road names', async ({ app }) => {
  await app.open('/kt');
  const overlaps = await app.page.evaluate(() => {
    document.body.classList.add('ktRouteActive');
    const road = 'onto Doctor Martin Luther King Junior Memorial Boulevard (US 1)';
    window.KTManeuverHUD!.show('↱', `At the intersection, turn right ${road}`, '272 ft', `Turn left ${road}`, 'commit');
    window.ktShowBubble!('Hazard reported.', 4000);
    const box = (id: string) => document.getElementById(id)!.getBoundingClientRect();
    // An element without height counts as an overlap too, or one that isn't shown could pass
    // unnoticed. An empty result means that both are there and begin no higher than the banner's
    // lower edge.
    return ['ktKorvelBubble', 'ktRightRail'].filter((id) => !box(id).height || box(id).top < box('ktManeuverBanner').bottom);
  });
  expect(overlaps).toEqual([]);
});

test('between fixes the distance runs down, and a banner that is shown again while it fades stays', async ({ app }) => {
  await app.open('/kt');
  const banner = app.page.locator('#ktManeuverBanner');
  const show = () => app.page.evaluate(() => window.KTManeuverHUD!.show('↰', 'Turn left', '656 ft', '', 'commit'));
  const hide = () => app.page.evaluate(() => window.KTManeuverHUD!.hide());

  await show();
  // 200 metres are the 656 feet shown, and 10 is what they lose each second: after three whole
  // seconds 170 metres are left, which makes 558 feet.
  await app.page.evaluate(() => window.KTManeuverHUD!.startCountdown(200, 10));
  await app.pass(3.1);
  expect(await banner.innerText()).toContain('558 ft');

  await hide();
  // The banner is shown again while the first fade still runs. The end of that fade must not hide
  // it, hence the two seconds before the look.
  await app.pass(0.3);
  await show();
  await app.pass(2);
  expect(await banner.isVisible()).toBe(true);
  await hide();
  await app.pass(0.6);
  expect(await banner.isVisible()).toBe(false);
});
