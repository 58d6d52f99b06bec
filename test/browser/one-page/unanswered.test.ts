/*
 * Lets two backend paths hang for good and checks that the rest of the drive goes on: the call for
 * help goes out once, a new route is asked for and announced. The hanging paths are set before the
 * page opens, so they hold from its first request.
 */
import { expect } from 'vitest';
import { pointAt } from '../../../lib/geo.ts';
import { type App, driveAlong, standAt, test } from '../../kit/test.ts';

const home = { lat: 42.3601, lng: -71.0589 };
const work = { name: 'Work', address: '', lat: 42.3488, lng: -71.0852 };

const asked = ({ backend }: App, path: string) => backend.faults.received.filter((request) => request.path === path).length;

test('a backend that leaves what it is told unanswered costs nobody a call for help, a new route or the map', async ({ app }) => {
  for (const what of ['seed', 'persist']) app.backend.faults.set(`/road/traffic-controls/${what}`, { hang: true });
  const [route] = await app.routes(home, work);
  await app.phone.moveTo(home);
  await app.open('/kt2');
  await app.page.evaluate((place) => window.KT2!.searchExecuteAutoNav!(place), work);
  await app.drive(driveAlong(route!).slice(0, 20));
  // Proves that a request is really hanging by now; without it the rest would show nothing.
  expect(asked(app, '/road/traffic-controls/persist')).toBeGreaterThan(0);

  // Counted before leaving the route, so the later check sees only whether further requests
  // followed.
  const routes = asked(app, '/route');
  await app.page.evaluate(() => void (window.KT2 as { sosTrigger?: () => unknown }).sosTrigger!());
  // Standing at a point away from the drive is what makes a new route necessary.
  await app.drive(standAt(pointAt(home.lat, home.lng, 60, 400), 12));
  expect(asked(app, '/sos/alert')).toBe(1);
  expect(asked(app, '/route')).toBeGreaterThan(routes);
  expect(app.heard.map(({ text }) => text)).toContain('Route updated.');
});
