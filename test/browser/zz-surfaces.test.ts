import { appendFileSync } from 'node:fs';
const say = (...a: unknown[]) => appendFileSync('/tmp/zz-surf.log', a.join(' ') + '\n');
import { pointAt, type LngLat } from '../../lib/geo.ts';
import { driveAlong, test } from '../kit/test.ts';

const start = { lat: 42.3601, lng: -71.0589 };
const pts = [start];
for (let i = 0; i < 4; i++) { const a = pts.at(-1)!; pts.push(pointAt(a.lat, a.lng, i % 2 ? 90 : 0, i === 0 ? 1200 : 600)); }
const line: LngLat[] = pts.map(({ lat, lng }) => [lng, lat]);
const route = { active: true, destination: { name: 'Cafe', ...pts.at(-1)! }, selectedRoute: { geometry: { type: 'LineString', coordinates: line }, steps: [
  { name: 'A Street', distance: 1200, maneuver: { type: 'depart', location: line[0]! } },
  { name: 'B Street', distance: 600, maneuver: { type: 'turn', modifier: 'right', location: line[1]! } },
  { name: 'C Street', distance: 600, maneuver: { type: 'turn', modifier: 'left', location: line[2]! } },
  { name: 'D Street', distance: 600, maneuver: { type: 'turn', modifier: 'right', location: line[3]! } },
  { name: 'D Street', distance: 0, maneuver: { type: 'arrive', location: line[4]! } },
] } };


for (const [from, to] of [[{ lat: 42.3601, lng: -71.0589 }, [240, 6000]], [{ lat: 42.30, lng: -71.2 }, [30, 15000]], [{ lat: 41.9, lng: -71.5 }, [100, 9000]]] as const)
test('zz real '+to[1], async ({ app }) => {
  const end = pointAt(from.lat, from.lng, to[0], to[1]);
  const [r] = await app.routes(from, end);
  await app.store('kt_korvel_eye_settings_v1', { korvelEyeAwareness: true });
  await app.store('kt_route_state', { active: true, destination: { name: 'Work', ...end }, selectedRoute: r });
  await app.open('/kt');
  say('ROUTE', to[1], r!.steps!.map((s) => Math.round(s.distance!)).join(' '));
  let was = ''; let since = 0; let shot = false;
  await app.drive(driveAlong(r!), { each: async ({ metres, at, position }) => {
    const now = await app.page.evaluate(() => window.KT2!.currentSurface!);
    if (now !== was) { say(was, at - since, 's; now', now, 'at', Math.round(metres), 'm', Math.round(position.speed! * 2.237), 'mph'); was = now; since = at; }
    if (now === 'eye' && at - since === 4 && !shot && to[1] === 15000) { shot = true; await app.screenshot('zz-eye-route'); }
  } });
});

test('zz refused tap', async ({ app }) => {
  await app.open('/kt');
  await app.phone.moveTo({ ...start, speed: 0, heading: null, accuracy: 5 });
  await app.phone.refuse('camera');
  await app.pass(3);
  await app.page.locator('#ktTabEye').tap();
  await app.pass(3);
  await app.screenshot('zz-refused');
});
