/*
 * Puts things before the camera and checks what the Eye says, asks and reports about them. One
 * group of tests lets the phone see a picture while driving a straight road; the other, through
 * driveToWork, feeds detections into the page second by second. Results are read in three places:
 * the spoken lines, the proposal on the screen, and the requests that the backend received. Much
 * depends on counts, since a thing that stays in view must not be told or asked again and again.
 */
import { expect } from 'vitest';
import { type LngLat, pointAt } from '../../lib/geo.ts';
import { type App, driveAlong, during, test } from '../kit/test.ts';

const start = { lat: 42.3601, lng: -71.0589 };
const end = pointAt(start.lat, start.lng, 0, 4000);
const road = driveAlong([start, end].map(({ lat, lng }): LngLat => [lng, lat]));
const QUESTION = 'I noticed pedestrian detected near roadway. Should I report this?';

const lines = ({ heard }: App) => heard.map(({ text }) => text);
const asks = (app: App) => lines(app).filter((line) => line === QUESTION).length;
const isAsked = ({ page }: App) => page.isVisible('#ktHazardProposal');
const reports = ({ backend }: App) =>
  backend.faults.received.filter(({ method, path }) => method === 'POST' && path === '/community-hazards').map(({ body }) => body);

/**
 * The setting and the picture are in place before the page opens. The drive ends at the reading
 * where the question appears, so the tests begin with an open proposal.
 */
async function driveTowardsSomebody(app: App): Promise<void> {
  await app.store('kt_korvel_eye_settings_v1', { korvelEyeAwareness: true });
  await app.phone.see('🧍🏿‍♂️');
  await app.open('/kt');
  await app.drive(road, { each: async () => !(await isAsked(app)) });
}

test('the Eye asks about somebody on the road, and one word reports them', async ({ app }) => {
  await driveTowardsSomebody(app);
  await app.screenshot('hazard-proposal');
  // The answer is given only once the microphone listens.
  await app.until(() => app.page.evaluate(() => document.getElementById('ktMicOrb')!.classList.contains('listening')));
  await app.phone.say('yes');
  await app.until(() => lines(app).includes('Hazard reported.'));
  expect(reports(app)).toEqual([expect.objectContaining({ type: 'pedestrian', source: 'korvel_eye', confidence: 1, lat: expect.any(Number) })]);
  expect(await isAsked(app)).toBe(false);

  // They are still there, and the driver knows.
  await app.drive(road.slice(120));
  // The rest of the road brings no second question, though the same picture is still before the
  // camera.
  expect(asks(app)).toBe(1);
  expect(lines(app).filter((line) => line.startsWith('I see'))).toEqual([]);
  app.backend.faults.set('/community-hazards', { refuse: 'evidence_required' });
  // Puts up a proposal directly, as the Eye wouldn't ask about the same person again.
  await app.page.evaluate(() => window.ktProposeHazard!('pedestrian', 'Somebody'));
  await app.page.tap('#ktHazardConfirm');
  await app.until(() => lines(app).at(-1) === "The report wasn't accepted.");
});

test('a proposal that nobody answers goes away, and a muted Eye only shows it', async ({ app }) => {
  await app.store('kt_eye_voice_muted', '1');
  await driveTowardsSomebody(app);
  // On a busy machine the drive ends a second or two after the question.
  await app.pass(17);
  expect(await isAsked(app)).toBe(true);
  // Turning the voice on while the proposal is open must not make the question sound late.
  await app.page.evaluate(() => void (window.KT2!._eyeMuted = false));
  await app.pass(4);
  expect(await isAsked(app)).toBe(false);
  // Both lists in one check: nothing was spoken and nothing was reported.
  expect([...lines(app), ...reports(app)]).toEqual([]);
});

test('a report that the Eye files stands in the hazard feed, and a refused one says why', async ({ app }) => {
  await app.open('/kt');
  await app.drive(road.slice(0, 3));
  const file = () =>
    app.page.evaluate(() => {
      // Turns success and failure alike into a string, the id or the error's message, so a refusal
      // can be compared and doesn't break off the test.
      return window.KT2!.eyeCreateKorvelReport!({ label: 'Object in Road', hazardType: 'debris' }).then(
        ({ hazardId }) => hazardId,
        (error: Error) => error.message,
      );
    });
  const id = await file();
  const listed = await app.page.evaluate(async () => (await fetch('/api/korvel-tambo/hazards/feed')).json());
  expect(listed.results).toContainEqual(expect.objectContaining({ hazardId: id, type: 'debris', label: 'Object in Road', source: 'korvel_eye', lat: expect.any(Number) }));
  await app.until(() => lines(app).includes('Korvel Eye report created.'));
  // The same hazard at the same place is refused the second time.
  expect(await file()).toBe('duplicate_hazard_claim');
});

test('what the Eye sees is reported where it is, however weak the signal', async ({ app }) => {
  await app.open('/kt');
  const propose = (type: string) => app.page.evaluate((type) => window.ktProposeHazard!(type, 'Somebody'), type);
  // No reading has come in yet, so there is no place to report. The proposal stays open after the
  // failed attempt.
  await propose('animal');
  await app.page.tap('#ktHazardConfirm');
  await app.until(() => lines(app).includes("Your phone couldn't tell where this was."));
  expect(await isAsked(app)).toBe(true);

  // The map takes no reading as weak as these.
  const way = road.slice(0, 60);
  // From reading 10 on the accuracy is 60 m. The map's own position is thus left behind, and the
  // reports below must carry the place of the last reading.
  await app.drive(during(way, [10, 60], { accuracy: 60 }));
  await propose('pedestrian');
  await app.page.tap('#ktHazardConfirm');
  await app.until(() => lines(app).includes('Hazard reported.'));
  await app.page.evaluate(() => window.KT2!.eyeCreateKorvelReport!({ hazardType: 'debris' }));
  const { lat, lng } = way.at(-1)!;
  // Looks for "community" anywhere in the path, which is wider than reports(), and expects both
  // filings in the order in which they were made.
  const filed = app.backend.faults.received.filter(({ method, path }) => method === 'POST' && path.includes('community')).map(({ body }) => body);
  expect(filed).toMatchObject([{ type: 'pedestrian', lat, lng }, { type: 'debris', lat, lng }]);
});

test('the Eye tells once of a signal that it keeps seeing', async ({ app }) => {
  await app.store('kt_korvel_eye_settings_v1', { korvelEyeAwareness: true });
  await app.phone.see('🚦');
  await app.open('/kt');
  await app.drive(road.slice(0, 150));
  // The list holds everything that was said on the drive, so a second mention would fail here.
  expect(lines(app)).toEqual([expect.stringContaining('traffic light')]);
});

/** Drives to work, with these before the camera in every pass of the detector, by the second. */
async function driveToWork(app: App, seenAt: (second: number) => string[]) {
  const work = { name: 'Work', lat: 42.3688, lng: -71.0702 };
  const [route] = await app.routes(start, work);
  await app.store('kt_route_state', { active: true, destination: work, selectedRoute: route });
  // Whoever is moving already hears of the first turn in the second in which the page is ready.
  await app.phone.moveTo(start);
  await app.open('/kt');
  await app.pass(2);
  await app.page.evaluate(() => {
    // Passes one set of detections on in three ways: into the page's memory, as an event, and as
    // the answer of detectOnce. A look that the page starts itself therefore sees the same until
    // the next call changes it.
    const look = (seen: string[]) => {
      const detections = seen.map((name) => ({ class: name, score: 0.9, bbox: [0, 0, 10, 10] as [number, number, number, number] }));
      window.KTVisionSceneMemory = [{ ts: Date.now(), predictions: detections }];
      window.dispatchEvent(new CustomEvent('kt:vision:detections', { detail: { detections, source: 'test', ts: Date.now() } }));
      window.KTVision!.detectOnce = async () => look(seen);
    };
    Object.assign(window, { look });
  });
  const { heard, read } = await app.drive(driveAlong(route!), {
    watch: { banner: '#ktManeuverText' },
    each: async ({ at }) => {
      // Looks are made at seconds 0, 8, 16 and so on. What seenAt gives for a second in between is
      // never shown.
      if (at % 8) return;
      await app.page.evaluate((seen) => (window as unknown as { look(seen: string[]): void }).look(seen), seenAt(at));
      // A second look is over before the next fix.
      await app.pass(0.3);
    },
  });
  return { heard: heard.map(({ text }) => text), read: read.banner.map(({ text }) => text) };
}

test('people along the whole way are mentioned once and take no turn away from the driver', async ({ app }) => {
  // The first drive has nobody on the road and serves as the measure for the second.
  const alone = await driveToWork(app, () => []);
  const among = await driveToWork(app, () => ['person']);
  const warning = 'Hazard ahead: pedestrian';
  expect(among.heard.filter((line) => line === warning)).toHaveLength(1);
  // Whether a change of the limit is told depends on the second in which the limits are looked up.
  const turnsOf = ({ heard }: typeof alone) => heard.filter((line) => line !== warning && !line.includes('speed limit'));
  expect(turnsOf(among)).toEqual(turnsOf(alone));
  expect(among.read).toEqual(alone.read);
  // Makes sure that turns were spoken at all, as two empty lists would be equal too.
  expect(alone.heard.filter((line) => line.includes('turn')).length).toBeGreaterThan(3);
});

test('an animal is asked about within the seconds that it is there, and each one that comes later is warned of', async ({ app }) => {
  await app.store('kt_korvel_eye_settings_v1', { korvelEyeAwareness: true });
  // 48, 96 and 144 are multiples of 8 and so fall on a look. The dog seen at 48 is gone with the
  // look at 56, which makes each one a new arrival.
  const { heard } = await driveToWork(app, (second) => ([48, 96, 144].includes(second) ? ['dog'] : []));
  expect(heard.filter((line) => line === 'Hazard ahead: animal')).toHaveLength(3);
  const question = 'I noticed animal detected on or near road. Should I report this?';
  // A set, because the question may be heard more than once while its wording has to stay the
  // same.
  expect(new Set(heard.filter((line) => line.startsWith('I noticed')))).toEqual(new Set([question]));
  // Whoever is asked first hears the question twice: the warning cuts it off.
  expect(heard.indexOf('Hazard ahead: animal')).toBeLessThan(heard.indexOf(question));
});
