import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { pointAt } from '../../lib/geo.ts';
import { type Answer, photo, startTestBackend } from '../test-backend.ts';

const here = { lat: 42.36, lng: -71.06 };
const reporter = 'ktd-who-reported-it';
const report = { type: 'pothole', label: 'Pothole ahead', ...here, heading: 88, source: 'user', deviceId: reporter, evidenceImage: photo };

let backend: Awaited<ReturnType<typeof startTestBackend>>;
beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  backend = await startTestBackend();
});
afterEach(async () => {
  vi.useRealTimers();
  await backend.close();
});

const all = async (): Promise<Answer[]> => (await backend.ask('/community-hazards')).results;

test('listed with their heading, refused without evidence, without a place or twice, hidden when dismissed at once', async () => {
  const { ask } = backend;
  const { hazardId } = await ask('/community-hazards', report);
  expect(await ask('/community-hazards', { ...report, deviceId: 'another-driver-0001' })).toMatchObject({ error: 'duplicate_hazard_claim' });
  expect(await ask('/community-hazards', { ...report, type: 'ice', evidenceImage: '' })).toMatchObject({ ok: false, error: 'evidence_required' });
  expect(await ask('/community-hazards', { ...report, type: 'ice', source: 'korvel_eye', lat: null })).toMatchObject({ ok: false, error: 'place_required' });
  await ask('/community-hazards', { ...report, type: 'police', source: 'korvel_eye', status: 'dismissed_by_driver' });

  expect(await all()).toHaveLength(1);
  expect((await all())[0]).toMatchObject({ hazardId, type: 'pothole', headingDeg: 88, ...here });
  expect(JSON.stringify(await all())).not.toContain(reporter);

  const near = pointAt(here.lat, here.lng, 90, 500);
  const feed = `/hazards/feed?lat=${near.lat}&lng=${near.lng}&limit=20&radius=`;
  expect((await ask(`${feed}1500`)).results[0]._distM).toBe(500);
  expect((await ask(`${feed}400`)).results).toEqual([]);
});

test('a thousand reports elsewhere silence no warning here', async () => {
  await backend.ask('/community-hazards', report);
  const flood = Array.from({ length: 1100 }, (_, i) => ({ type: `police ${i}`, source: 'korvel_eye', lat: -40, lng: 20 }));
  for (const one of flood) await backend.ask('/community-hazards', one);
  for (const path of ['/hazards/feed', '/community-hazards']) {
    expect((await backend.ask(`${path}?lat=${here.lat}&lng=${here.lng}&radius=1500&limit=20`)).results).toMatchObject([{ type: 'pothole' }]);
  }
});

test('a report is as sure as drivers say who were there: one vote each, and none of its own', async () => {
  const { hazardId } = await backend.ask('/community-hazards', { ...report, confidence: 1 });
  const vote = (deviceId: string, how: 'confirm' | 'dismiss') => backend.phone(deviceId).ask(`/community-hazards/${hazardId}/${how}`, {});
  const [first, second] = ['ktd-the-first-driver', 'ktd-the-second-driver'];
  for (const driver of [reporter, first, second]) await backend.phone(driver).drive(here);
  expect((await all())[0].confidence).toBe(0.7);

  expect(await backend.ask(`/community-hazards/${hazardId}/dismiss`, {})).toMatchObject({ error: 'drive_first' });
  expect(await vote('ktd-a-made-up-name', 'dismiss')).toMatchObject({ error: 'drive_first' });
  expect(await vote(reporter, 'confirm')).toMatchObject({ error: 'own_report' });
  for (let again = 0; again < 3; again++) await vote(first, 'dismiss');
  expect(await all()).toMatchObject([{ confidence: 0.47, confirmations: 0, dismissals: 1 }]);
  await vote(first, 'confirm');
  expect(await all()).toMatchObject([{ confidence: 0.8, confirmations: 1, dismissals: 0 }]);
  await vote(first, 'dismiss');
  await vote(second, 'dismiss');
  expect(await all()).toEqual([]);
});

test('all names of one network have one vote, which others join, and none for a report of their own', async () => {
  const home = 'the network of a reporter';
  const { hazardId } = await backend.phone(reporter, home).ask('/community-hazards', report);
  const drivers = [['ktd-at-the-reporters', home], ['ktd-an-invented-name-1', 'a'], ['ktd-an-invented-name-2', 'a'], ['ktd-somebody-else', 'b']];
  const [relative, first, second, other] = drivers.map(([deviceId, network]) => backend.phone(deviceId!, network));
  const vote = async (phone: typeof first, how: 'confirm' | 'dismiss') => {
    await phone!.drive(here);
    expect(await phone!.ask(`/community-hazards/${hazardId}/${how}`, {})).toEqual({ ok: true });
    return (await all()).map(({ confirmations, confidence }) => [confirmations, confidence]);
  };
  expect(await vote(relative, 'confirm')).toEqual([[0, 0.7]]);
  expect(await vote(first, 'dismiss')).toEqual([[0, 0.47]]);
  expect(await vote(second, 'dismiss')).toEqual([[0, 0.47]]);
  expect(await vote(other, 'dismiss')).toEqual([]);
});

test('the dislikes of a hazard in the feed are those of drivers, once for each network', async () => {
  const { hazardId } = await backend.ask('/community-hazards', report);
  const dislike = (phone: ReturnType<typeof backend.phone>) =>
    phone.ask('/feed/interactions', { targetType: 'hazard_report', targetId: hazardId, action: 'dislike' });
  const phones = ['ktd-the-first-driver', 'ktd-the-second-driver'].map((deviceId) => backend.phone(deviceId, 'a'));
  // So far in no time, only an invented drive goes.
  for (const phone of phones) await phone.drive(here, 3);
  expect(await dislike(phones[0]!)).toMatchObject({ ok: false, error: 'drive_first' });
  for (const phone of phones) await phone.drive(here);
  await phones[0]!.ask(`/community-hazards/${hazardId}/dismiss`, {});
  for (const phone of phones) expect(await dislike(phone)).toMatchObject({ ok: true, counts: { dislike: 1 } });
});

test('photos go away with what they show', async () => {
  const isThere = async (path: string) => (await fetch(new URL(path, backend.address('')))).ok;
  await backend.ask('/community-hazards', report);
  const [{ imageUrl }] = await all();
  expect(await isThere(imageUrl)).toBe(true);
  vi.advanceTimersByTime(7 * 3_600_000);
  await backend.ask('/community-hazards', report);
  expect(await isThere(imageUrl)).toBe(false);
});
