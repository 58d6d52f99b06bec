import { type PhoneReading, toReading } from '../lib/gps-fix.ts';
import { pause } from '../lib/pause.ts';
import { courseOf } from '../lib/route/follow-route.ts';
import { newRoute, withNewRoute } from '../lib/route/new-route.ts';
import { isOver, type LastDriven } from '../lib/route/parking.ts';
import { forwardOrigin, fromDriver } from '../lib/route/reroute-origin.ts';
import { lineOf } from '../lib/route/route-line.ts';
import { destinationOf, readRoute, type RouteRecord } from '../lib/route/route-record.ts';
import { fetchForwardRoute } from './forward-route.ts';
import { watchPosition } from './position.ts';
import { forgetRoute, preferencesOnTheWay, storedRoute, storeRoute } from './records/route-store.ts';

const TRY_AGAIN_MS = 10_000;

/** A drive of which the device had room for no more than where it leads, once the tab that knew the way has ended. */
function driveWithoutWay(): RouteRecord | null {
  const record = storedRoute();
  return record?.active && record.selectedRoute && !readRoute(record) ? record : null;
}

const nextReading = () =>
  new Promise<PhoneReading>((resolve) => {
    const watch = watchPosition({
      onReading(coords) {
        watch?.stop();
        resolve(toReading(coords, Date.now()));
      },
    });
  });

/** Finds a new way for a stored drive that has lost its own, and goes on with it, unless the drive is over or another one begins. */
export async function findWayAnew(leftAt: LastDriven | null, goOn: () => void): Promise<void> {
  const record = driveWithoutWay();
  const destination = destinationOf(record?.destination ?? record?.selectedRoute?.destination ?? null);
  if (!record || !destination?.lat || !destination.lng) return;
  if (isOver(record, destination, leftAt, Date.now(), lineOf([]))) {
    forgetRoute();
    return;
  }
  const { type: kind, isAlternate } = record.selectedRoute!;
  const wishes = { preferences: preferencesOnTheWay(record), kind, isAlternate, via: record.via };
  const isWanted = () => {
    const stored = driveWithoutWay();
    return stored !== null && stored.startedAt === record.startedAt;
  };
  while (isWanted()) {
    const reading = await nextReading();
    const origin = forwardOrigin({ ...reading, heading: courseOf(reading) }, 'WAY_LOST')!;
    const answer = await fetchForwardRoute(origin, destination, wishes).catch(() => null);
    const route = answer && newRoute({ routes: [fromDriver(answer, origin)] });
    if (!isWanted()) return;
    if (route) {
      if (storeRoute(withNewRoute(record, route))) goOn();
      return;
    }
    await pause(TRY_AGAIN_MS);
  }
}
