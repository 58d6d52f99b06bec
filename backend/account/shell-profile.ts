/*
 * Serves the profile, places and settings of the one-page app, and counts the controls around a
 * position. Except for that count, a request is first tied to a driver by drivers.asking, and what
 * follows works on the records of that device or its owner. Writes run inside keepFor, and a name
 * or a list of places is stored with change times read from the body. Places are replaced as a
 * whole list, so a phone can send along the list it knows and is turned away when the stored one
 * differs.
 */
import type { Express } from 'express';
import { changedKeys, type ListedPlace } from '../../lib/places/merge-places.ts';
import type { Records } from '../database.ts';
import { driverRecords } from '../drivers.ts';
import { plainFields, readChangeTimes, readFields, readPosition, readText } from '../input.ts';
import { sharedRoom } from '../room.ts';
import { driverFaces } from '../social/public-profiles.ts';
import type { Streets } from '../streets.ts';
import { driverSettings } from './driver-settings.ts';
import { driverFigures } from './driver-stats.ts';
import { keptBlocks } from './kept-blocks.ts';
import { LONGEST_PLACES, PLACE_TIMES_BLOCK, PLACES_BLOCK } from './one-page-places.ts';
import { placeRecords } from './place-records.ts';
import { profileRecords } from './profile-records.ts';

/**
 * Has to stay in ascending order, because findLast takes the last entry whose start is reached:
 * level 7 gives Road Regular, level 10 Road Guide. A level below 1 would find no entry, and
 * reading its title would throw.
 */
const TITLES = [
  { from: 1, title: 'New Driver' },
  { from: 5, title: 'Road Regular' },
  { from: 10, title: 'Road Guide' },
];
/** More than fit into the list. */
const MOST_TIMES = 1000;
const FARTHEST_M = 5000;

/** What the one-page app asks of a driver under names of its own. The driver is who asks, never who is named. */
export function shellProfileEndpoints(app: Express, records: Records, streets: Streets): void {
  const drivers = driverRecords(records);
  const keepFor = sharedRoom(records);
  const profiles = profileRecords(records);
  const faceOf = driverFaces(records, drivers);
  const figuresOf = driverFigures(records);
  const settings = driverSettings(records);

  const blocks = keptBlocks(records);
  const { listOf } = placeRecords(records);

  /** Remembers of each place when the driver has changed or removed it, for phones that have done so, too, and say it later. */
  function keepPlaces(owner: string, places: ListedPlace[], changeTimeOf: (key: string) => number): void {
    // Read before the writes below, since the changed keys come from comparing the old list with
    // the new one.
    const before = listOf(owner);
    const changed = new Map(changedKeys(before.places, places).map((key) => [key, changeTimeOf(key)]));
    const times = Object.entries(before.times).filter(([key]) => !changed.has(key));
    blocks.write(owner, PLACES_BLOCK, { places }, LONGEST_PLACES);
    // Changed keys have been taken out of the old times and are added again at the end, so the cut
    // falls on entries that have gone longer without a change. With 998 old times and 5 changed
    // ones, the first 3 go.
    blocks.write(owner, PLACE_TIMES_BLOCK, Object.fromEntries([...times, ...changed].slice(-MOST_TIMES)));
  }

  app.get('/api/korvel-tambo/user/profile', (request, response) => {
    const asker = drivers.asking(request);
    if (!asker) return void response.status(400).json({ ok: false, error: 'device_required' });
    const { displayName, firstName } = profiles.ofDevice(asker.deviceId) ?? {};
    const { places, times } = listOf(asker.owner);
    const { milesDriven, totalTrips, totalHours, driverRating, driverLevel, xpCurrent, xpTarget } = figuresOf(asker.deviceId);
    // Change times leave as ages in milliseconds, which mean the same whatever the phone's own
    // clock says. A time ahead of the server's clock counts as 0.
    response.json({
      ok: true,
      name: displayName || firstName || '',
      avatar: faceOf(asker.id).avatar,
      level: driverLevel,
      title: TITLES.findLast(({ from }) => driverLevel >= from)!.title,
      xp: xpCurrent,
      xpMax: xpTarget,
      driverId: asker.id,
      signedIn: profiles.isSignedIn(asker.deviceId),
      savedPlaces: places,
      placesChangedAgo: Object.fromEntries(Object.entries(times).map(([key, at]) => [key, Math.max(0, Date.now() - at)])),
      stats: { milesDriven, trips: totalTrips, hours: totalHours, rating: driverRating },
    });
  });

  app.post('/api/korvel-tambo/user/profile/update', (request, response) => {
    const asker = drivers.asking(request);
    const name = readText(readFields(request.body).name, 60);
    if (!asker || !name) return void response.status(400).json({ ok: false, error: asker ? 'name_required' : 'device_required' });
    keepFor(request, () => profiles.save(asker.deviceId, { displayName: name }, readChangeTimes(request.body)));
    response.json({ ok: true });
  });

  app.post('/api/korvel-tambo/user/saved-places', (request, response) => {
    const asker = drivers.asking(request);
    // The known list is optional, and without it the new places are stored with no comparison.
    // With it, the JSON texts have to be equal, so the order of the places and of their fields
    // counts as well.
    const { places, known } = readFields(request.body);
    if (!asker || !Array.isArray(places)) return void response.status(400).json({ ok: false, error: asker ? 'places_required' : 'device_required' });
    // Another phone has been quicker, and this one doesn't know its places yet.
    const isOutdated = Array.isArray(known) && JSON.stringify(known.map(plainFields)) !== JSON.stringify(listOf(asker.owner).places);
    if (isOutdated) return void response.status(409).json({ ok: false, error: 'places_changed' });
    keepFor(request, () => keepPlaces(asker.owner, places.map(plainFields) as object[] as ListedPlace[], readChangeTimes(request.body)));
    response.json({ ok: true });
  });

  // Without a device the preferences are empty, whereas saving them answers 400.
  app.get('/api/korvel-eye/behavior/preferences', (request, response) => {
    const asker = drivers.asking(request);
    response.json({ ok: true, preferences: asker ? settings.onePage(asker.deviceId) : {} });
  });
  app.post('/api/korvel-eye/behavior/update', (request, response) => {
    const asker = drivers.asking(request);
    if (!asker) return void response.status(400).json({ ok: false, error: 'device_required' });
    // The device id says who asks and must not end up among the settings. All other fields except
    // unsentFor are passed on as settings, under the same one-page key as unsentFor, so that the
    // two can be matched.
    const { deviceId: _, unsentFor, ...sent } = readFields(request.body);
    keepFor(request, () => settings.keep(asker.deviceId, { 'one-page': sent, unsentFor: { 'one-page': unsentFor } }));
    response.json({ ok: true });
  });

  app.get('/api/korvel-tambo/road/traffic-intel', async (request, response) => {
    const at = readPosition(request.query);
    if (!at) return void response.status(400).json({ ok: false, error: 'invalid_position' });
    // A missing, zero or unreadable radius becomes 700, and 9000 is cut to 5000.
    const radius = Math.min(FARTHEST_M, Number(request.query.radius) || 700);
    response.json({ ok: true, counts: { controls: (await streets.controlsAround(at, radius)).length } });
  });
}
