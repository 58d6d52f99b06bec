/*
 * Generates a round trip on the Drive screen, starts the first one offered and follows it home,
 * through a missed turn, an opened page and a long gap in positions. The places that the loop
 * passes are read from the page at the beginning and compared with the line after the reroute.
 * Start and destination coincide, so arrival can't be told from the position alone.
 */
import { expect } from 'vitest';
import { distanceBetween, type LatLng, type LngLat } from '../../../lib/geo.ts';
import { type App, driveAlong, goingStraightAfter, test } from '../../kit/test.ts';

const HOME = { lat: 42.3601, lng: -71.0589 };

/**
 * Each step is boiled down to its type and modifier, such as "turn left", so that stops and
 * U-turns can be found by pattern.
 */
const route = ({ page }: App) =>
  page.evaluate(() => {
    const { active, routeGeometry, routeSteps, distance } = window.KT2!.routeGet!();
    const types = routeSteps.map(({ maneuver }) => `${maneuver?.type} ${maneuver?.modifier}`);
    return { active, line: (routeGeometry?.coordinates ?? []) as LngLat[], types, distance, first: routeSteps[0]?.distance ?? 0 };
  });
/**
 * Measures to the points of the line and not to the stretches between them, so the result can be
 * larger than the true distance, which the limit of 400 m below has to allow for.
 */
const nearest = (line: LngLat[], { lat, lng }: LatLng) => Math.min(...line.map((at) => distanceBetween(at[1], at[0], lat, lng)));

test('a loop has neither stops nor turns back on the way, and after a missed turn still leads by its places and home', async ({ app }) => {
  await app.phone.moveTo(HOME);
  await app.open('/kt2');
  await app.pass(1);
  await app.page.tap('#kt-bottom-nav >> text=Drive');
  await app.pass(1);
  // Into a direction in which the loop comes back by the street that the driver enters when they miss the first turn.
  await app.page.evaluate(() => void (Math.random = () => 0.125));
  await app.page.tap('[data-dur="30"]');
  await app.page.tap('#od-generate-btn');
  await app.until(() => app.page.isVisible('.kt-od-start-btn'));
  expect(await app.page.locator('.kt-od-card').count()).toBe(3);
  await app.page.tap('.kt-od-start-btn >> nth=0');
  await app.pass(1);
  const banner = () => app.page.textContent('[data-hud="maneuver-primary"]');
  expect(await banner()).toMatch(/^Mommy Route · [\d.]+ mi · \d+ min$/);
  const loop = await route(app);
  // One departure and one arrival: a stop at a place on the way would add more of them.
  expect(loop.types.filter((type) => /arrive|depart/.test(type)).length).toBe(2);
  expect(loop.types.filter((type) => type.includes('uturn'))).toEqual([]);
  const places = await app.page.evaluate(() => window.KT2!.journey!.ahead.places);
  expect(places.length).toBe(2);

  // Standing at the end of the loop is no arrival.
  await app.pass(5);
  expect(app.heard.map(({ text }) => text)).toEqual([expect.stringMatching(/^Starting your Mommy Route\. .+ miles, about .+ minutes\. Enjoy the drive\. \w+/)]);

  expect(await banner()).not.toContain('Mommy Route');

  // The phone may end the page, and it is the same loop afterwards.
  await app.open('/kt2');
  await app.pass(2);
  expect((await route(app)).line).toEqual(loop.line);

  await app.drive(driveAlong(goingStraightAfter(loop.line, loop.first, 500), { limit: () => 12 }).slice(0, -12));
  const again = await route(app);
  expect(again.line).not.toEqual(loop.line);
  for (const place of places) expect(nearest(again.line, place)).toBeLessThan(400);

  // Most of the way the phone tells no position.
  const home = driveAlong(again.line, { limit: () => 20 });
  await app.drive(home.slice(0, 40));
  await app.pass(130);
  // After 130 seconds without a position the phone reappears for the last 90 readings, and the
  // arrival must still be noticed.
  await app.drive(home.slice(-90));
  expect(app.heard.at(-1)!.text).toBe('You have arrived at your starting point.');
  await app.pass(4);
  expect((await route(app)).active).toBe(false);
});
