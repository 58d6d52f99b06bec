/**
 * Plays a drive in a browser window for whoever wants to watch: `npm run drive`, or `npm run drive -- 4` for four
 * times as fast. Without a display it takes pictures of the drive instead.
 */
import type { RouteStep } from '../lib/route/route-step.ts';
import { hasDisplay } from './prepare.mjs';
import { openApp, SCREENSHOTS } from '../test/kit/app.ts';
import { launchBrowser } from '../test/kit/browser.ts';
import { buildAll, removeBuilt } from '../test/kit/build.ts';
import { startServers } from '../test/kit/servers.ts';
import { driveAlong } from '../test/kit/track.ts';

const HOME = { lat: 42.3601, lng: -71.0589 };
const DESTINATION = { name: 'Harbor Cafe', lat: 42.3488, lng: -71.0852 };

const speed = hasDisplay ? Number(process.argv[2]) || 1 : undefined;

// What the driver hears would be lost among the gateway's log lines.
const print = console.log;
console.log = () => {};

const built = await buildAll();
const servers = await startServers(built);
const browser = await launchBrowser({ ...built, visible: hasDisplay });
try {
  const app = await openApp(browser, built, servers);
  const [route] = await app.routes(HOME, DESTINATION);
  const steps = route!.steps!;
  await app.store('kt_route_state', { active: true, startedAt: Date.now(), destination: DESTINATION, selectedRoute: route });
  await app.phone.moveTo(HOME);
  await app.phone.watch(hasDisplay);
  await app.open('/kt?nav=1');
  print(`A drive to ${DESTINATION.name}: ${steps.length} steps, ${route!.distanceMeters} m.`);
  if (!hasDisplay) print(`There is no display to watch it on, so pictures go to ${SCREENSHOTS}.`);

  const phases = hasDisplay ? [] : phasesOf(steps);
  let printed = 0;
  await app.drive(driveAlong(route!), {
    speed,
    async each({ at, metres }) {
      for (const { text } of app.heard.slice(printed)) print(`${clock(at)}  ${text}`);
      printed = app.heard.length;
      if (phases[0] && metres >= phases[0].metres) await app.screenshot(`drive-${phases.shift()!.name}`);
    },
  });
  await app.pass(2);
  if (!hasDisplay) await app.screenshot('drive-arrived');
} finally {
  await browser.close();
  await servers.close();
  await removeBuilt(built);
}

/** What a driver sees on the way to the turn with the longest way before it. */
function phasesOf(steps: RouteStep[]): Array<{ name: string; metres: number }> {
  const lengths = steps.map(({ distance = 0 }) => distance);
  const longest = lengths.indexOf(Math.max(...lengths));
  const start = lengths.slice(0, longest).reduce((sum, length) => sum + length, 0);
  const turn = start + lengths[longest]!;
  return [
    { name: 'start', metres: 0 },
    { name: 'far', metres: start + lengths[longest]! * 0.4 },
    { name: 'approaching', metres: turn - 150 },
    { name: 'turning', metres: turn - 10 },
  ];
}

function clock(seconds: number): string {
  return `${Math.floor(seconds / 60)}:${String(Math.floor(seconds % 60)).padStart(2, '0')}`;
}
