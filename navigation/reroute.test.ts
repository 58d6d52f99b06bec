/*
 * Runs the installed rerouting on a made-up page with a fake clock. `drive` puts the page's
 * globals in place and installs it; the tests then send fixes, move the clock on and look at the
 * route requests, the shared state or the spoken words. The route runs 2 km due east, so metres to
 * the north of it are metres off the route.
 */
import { expect, test, vi } from 'vitest';
import { type LngLat, pointAt } from '../lib/geo.ts';
import { setOut } from '../lib/route/journey.ts';
import { lineOf } from '../lib/route/route-line.ts';
import { madeUp } from '../test/kit/made-up-page.ts';
import { installReroute } from './reroute.ts';

const START = { lat: 42, lng: -71 };
const END = pointAt(START.lat, START.lng, 90, 2000);

/** A drive on a page without a connection. */
function drive(more: Parameters<typeof madeUp>[0] = {}) {
  // The clock must be faked before installReroute, so that its timers and times follow the test.
  // It starts at the same moment as the `ts` of the first test's fix.
  vi.useFakeTimers({ now: 1e12 });
  for (const kind of ['log', 'warn'] as const) vi.spyOn(console, kind).mockImplementation(() => {});
  const routeGeometry: LngLat[] = [[START.lng, START.lat], [END.lng, END.lat]];
  const route = { active: true, destination: END, routeGeometry };
  const journey = setOut({ steps: [], line: lineOf(routeGeometry), maneuversAlong: [], destination: END });
  const heard: Record<string, () => void> = {};
  // Keeps one listener per event, so a test can fire the event by calling it.
  const on = (event: string, listener: () => void) => void (heard[event] = listener);
  const shared = madeUp({ journey, routeGet: () => route, on, ...more });
  // Requests fail the way fetch does without a network, unless a test gives another answer.
  const ktFetchRoute = vi.fn(() => Promise.reject(new TypeError('Failed to fetch')));
  vi.stubGlobal('window', Object.assign(new EventTarget(), { KT2: shared, ktFetchRoute }));
  vi.stubGlobal('location', { search: '' });
  vi.stubGlobal('document', { body: { classList: { add: () => {} } } });
  installReroute();
  return { route, heard, ktFetchRoute };
}

test('a phone that stands beside the route and tells so only once gets a new one', async () => {
  const fix = { ...pointAt(START.lat, START.lng, 0, 150), speed: 0, heading: 0, accuracy: 5, ts: 1e12 };
  // No fix is sent through onGps here: the reading is only there on the page, so the request has
  // to come from time passing.
  const { ktFetchRoute } = drive({ gpsPosition: fix, newestReading: fix });
  await vi.advanceTimersByTimeAsync(5000);
  expect(ktFetchRoute).toHaveBeenCalled();
});

test('a driver who lost one route in a dead spot is on the next one from its start', async () => {
  const { heard } = drive();
  const { rerouteController, rerouteState } = window.KT2!;
  const lose = async () => {
    for (let second = 0; second < 4; second += 1) {
      // The driver moves away northwards from 100 m to 139 m, 13 m a second, which fits the 30 mph
      // given.
      rerouteController!.onGps({ ...pointAt(START.lat, START.lng, 0, 100 + 13 * second), speed: 30, heading: 1, accuracy: 5 });
      await vi.advanceTimersByTimeAsync(1000);
    }
    expect(rerouteState).toMatchObject({ isWithoutRoute: true, hasNoConnection: true });
  };
  // The lost state must end in three ways, each after a fresh loss: a route starts, a fix is back
  // on the line, or the journey is gone.
  const found = { isWithoutRoute: false, hasNoConnection: false };

  await lose();
  heard['route:started']!();
  expect(rerouteState).toMatchObject(found);

  await lose();
  rerouteController!.onGps({ ...START, speed: 30, heading: 90, accuracy: 5 });
  expect(rerouteState).toMatchObject(found);

  await lose();
  window.KT2!.journey = null;
  rerouteController!.onGps({ ...START, speed: 0, heading: 90, accuracy: 5 });
  expect(rerouteState).toMatchObject(found);
});

test('on a ship that keeps off the line of its ferry the driver hears of a new way once', async () => {
  const voiceSpeak = vi.fn();
  const { route, ktFetchRoute } = drive({ voiceSpeak, routeSwapRoute: () => true });
  // The new route has the same line as the old one, so the ship is still off it after the swap.
  const answer = { distance: 2000, duration: 300, geometry: { type: 'LineString', coordinates: route.routeGeometry }, legs: [] };
  ktFetchRoute.mockResolvedValue({ routes: [answer] } as never);
  // 250 m is beyond the 240 m from which a deviation can become a major one.
  const abeam = pointAt(START.lat, START.lng, 0, 250);
  for (let second = 0; second < 60; second += 1) {
    window.KT2!.rerouteController!.onGps({ ...pointAt(abeam.lat, abeam.lng, 90, 8 * second), speed: 18, heading: 90, accuracy: 5 });
    await vi.advanceTimersByTimeAsync(1000);
  }
  // Several requests show that rerouting went on, so the single announcement isn't due to a single
  // reroute.
  expect(ktFetchRoute.mock.calls.length).toBeGreaterThan(1);
  expect(voiceSpeak.mock.calls).toEqual([['Route updated.']]);
});

test('a driver whose clock is put back is still led on after a missed turn', async () => {
  const { ktFetchRoute } = drive();
  window.KT2!.rerouteController!.onGps({ ...START, speed: 30, heading: 90, accuracy: 5 });
  // The clock goes back an hour after the first fix, so a wait measured from that fix's time would
  // outlast the four seconds driven here.
  vi.setSystemTime(1e12 - 3_600_000);
  for (let second = 0; second < 4; second += 1) {
    window.KT2!.rerouteController!.onGps({ ...pointAt(START.lat, START.lng, 0, 100 + 13 * second), speed: 30, heading: 1, accuracy: 5 });
    await vi.advanceTimersByTimeAsync(1000);
  }
  expect(ktFetchRoute).toHaveBeenCalled();
});
