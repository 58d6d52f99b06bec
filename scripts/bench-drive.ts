import { openApp } from '../test/kit/app.ts';
import { launchBrowser } from '../test/kit/browser.ts';
import type { Built } from '../test/kit/build.ts';
import { startServers } from '../test/kit/servers.ts';
import { driveAlong, type Reading } from '../test/kit/track.ts';

const HOME = { lat: 42.3601, lng: -71.0589 };
const DESTINATION = { name: 'Harbor Cafe', lat: 42.3488, lng: -71.0852 };
/** The first seconds find code that the browser hasn't made fast yet. */
const WARM_UP_S = 20;
const MEASURED_S = 60;
/** The event in which a position comes: the browser's recording has it by its name. */
const POSITION = 'bench-position';

/** A piece of work in the browser's recording. */
interface TraceEvent {
  name: string;
  pid: number;
  tid: number;
  /** Of the processor, µs: a busy machine makes them hardly longer. */
  tdur?: number;
  args?: { data?: { type?: string } };
}

/** Drives through a town on the map page, with the map drawn. Answers the processor time of each position and of each task, ms. */
export async function measureDrive(built: Built): Promise<{ positions: number[]; tasks: number[] }> {
  const servers = await startServers(built);
  const browser = await launchBrowser({ ...built, optimises: true });
  try {
    const app = await openApp(browser, built, servers);
    const [route] = await app.routes(HOME, DESTINATION);
    await app.store('kt_route_state', { active: true, startedAt: Date.now(), destination: DESTINATION, selectedRoute: route });
    await app.phone.moveTo(HOME);
    await app.open('/kt?nav=1');
    await app.phone.watch(true);
    await app.phone.attend(true);
    const drive = async (readings: Reading[]) => {
      for (const reading of readings) {
        await app.page.evaluate(arriveIn, [POSITION, reading] as const);
        await app.pass(1);
      }
    };
    const track = driveAlong(route!);
    await drive(track.slice(0, WARM_UP_S));
    await browser.startTracing(app.page, { categories: ['toplevel', 'devtools.timeline'] });
    await drive(track.slice(WARM_UP_S, WARM_UP_S + MEASURED_S));
    const { traceEvents } = JSON.parse((await browser.stopTracing()).toString()) as { traceEvents: TraceEvent[] };
    const positions = traceEvents.filter(({ args }) => args?.data?.type === POSITION);
    const { pid, tid } = positions[0]!;
    const tasks = traceEvents.filter((event) => event.pid === pid && event.tid === tid && event.name.endsWith('RunTask'));
    const timesOf = (events: TraceEvent[]) => events.map(({ tdur = 0 }) => tdur / 1000);
    return { positions: timesOf(positions), tasks: timesOf(tasks) };
  } finally {
    await browser.close();
    await servers.close();
  }
}

function arriveIn([event, reading]: readonly [string, Reading]): void {
  document.addEventListener(event, () => void window.phone.moveTo(reading), { once: true });
  document.dispatchEvent(new Event(event));
}
