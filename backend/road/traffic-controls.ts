import type { Express, Request, Response } from 'express';
import { distanceBetween, type LatLng } from '../../lib/geo.ts';
import { own } from '../../lib/own.ts';
import { drivenOnEarlierDay } from '../account/driver-stats.ts';
import { phoneOf } from '../account/drives.ts';
import type { Records } from '../database.ts';
import { owners } from '../drivers.ts';
import { type Fields, readFields, readNumber, readPosition, readText } from '../input.ts';
import { networkOf, sharedRoom } from '../room.ts';
import type { Control, Streets } from '../streets.ts';
import { besideSame } from './beside.ts';
import { NEAR_PLACE, type NearPlace, nearPlace } from './near-place.ts';

const FARTHEST_M = 5000;
const MOST_SEEDED = 500;
/** Of one network, and not confirmed by another. Beyond it the oldest are forgotten. */
const MOST_UNCONFIRMED = 2000;
/** A stored control this near to one of the same type is the same one. */
const SAME_CONTROL_M = 12;

/** One name for each type, whichever name it was sent under. */
const TYPES: Record<string, string> = { level_crossing: 'railroad_crossing', railway_crossing: 'railroad_crossing' };

interface StoredControl {
  id: string;
  type: string;
  lat: number;
  lng: number;
  fields: string;
  /** Whose report it is, until another driver has confirmed it. */
  reporter: string | null;
  network: string | null;
}

interface Reporter {
  deviceId: string;
  network: string;
}

/**
 * Signals, signs and crossings: those of the map, and those that phones have reported. A false railway would drown the
 * warnings of true ones, so what a driver reports only they get, until one of another network reports the same. Both
 * have driven on an earlier day: any machine can have two addresses, and what is confirmed stays.
 */
export function trafficControlEndpoints(app: Express, records: Records, streets: Streets): void {
  const keepFor = sharedRoom(records);
  const isKnown = drivenOnEarlierDay(records);
  const ownerOf = owners(records);
  const reporterOf = (request: Request) => {
    const phone = phoneOf(request);
    return phone && ownerOf(phone);
  };
  // The names of networks are new: one from before may be any of them.
  records.exec('UPDATE traffic_controls SET network = NULL WHERE reporter IS NOT NULL');
  const add = records.prepare(`
    INSERT OR IGNORE INTO traffic_controls (id, type, lat, lng, fields, reporter, network)
    VALUES (@id, @type, @lat, @lng, @fields, @deviceId, @network)`);
  const setReporter = records.prepare('UPDATE traffic_controls SET reporter = @deviceId, network = @network WHERE id = @id');
  const forgetOldest = records.prepare(`
    DELETE FROM traffic_controls WHERE rowid IN (
      SELECT rowid FROM traffic_controls WHERE network = ? AND reporter IS NOT NULL ORDER BY rowid DESC LIMIT -1 OFFSET ${MOST_UNCONFIRMED})`);
  // The nearest of them, however many are reported elsewhere.
  const findNear = records.prepare<NearPlace & { deviceId: string | null }, StoredControl>(`
    SELECT * FROM traffic_controls WHERE ${NEAR_PLACE} AND (reporter IS NULL OR reporter = @deviceId)
    ORDER BY ABS(lat - @lat) + ABS(lng - @lng) LIMIT 300`);
  const findSame = records.prepare<NearPlace & { type: string }, StoredControl>(`
    SELECT * FROM traffic_controls WHERE ${NEAR_PLACE} AND type = @type ORDER BY reporter IS NULL DESC`);

  const confirm = (known: StoredControl, reporter: Reporter): void => {
    const isBelieved = known.network !== null && isKnown({ deviceId: known.reporter! });
    if (!isBelieved) setReporter.run({ id: known.id, ...reporter });
    else if (known.reporter !== reporter.deviceId && known.network !== reporter.network)
      setReporter.run({ id: known.id, deviceId: null, network: null });
  };

  /** `onMap` are the controls that need no report. */
  const store = (sent: unknown, reporter: Reporter, onMap: ReturnType<typeof besideSame>): boolean => {
    const fields = readFields(sent);
    const at = readPosition(fields);
    const type = readText(fields.type, 40)?.toLowerCase();
    if (!at || !type) return false;
    const kept: Fields = {
      source: readText(fields.source, 60) ?? '',
      label: readText(fields.label) ?? '',
      confidence: readNumber(fields.confidence, 0, 1),
      status: readText(fields.status, 40) ?? 'reported',
    };
    const known = own(TYPES, type) ?? type;
    const isSame = (other: LatLng & { type: string }) =>
      other.type === known && distanceBetween(at.lat, at.lng, other.lat, other.lng) < SAME_CONTROL_M;
    // Pages report what they got from here, too.
    if (onMap.has({ type: known, ...at })) return true;
    const stored = findSame.all({ ...nearPlace(at, SAME_CONTROL_M), type: known }).find(isSame);
    // Its place is its name: under one that phones choose, another phone could move it away.
    const id = `${known}_${at.lat.toFixed(5)}_${at.lng.toFixed(5)}`;
    if (!stored) add.run({ id, type: known, ...at, fields: JSON.stringify(kept), ...reporter });
    else if (stored.reporter !== null && isKnown(reporter)) confirm(stored, reporter);
    return true;
  };

  app.get('/api/korvel-tambo/road/traffic-controls', async (request, response) => {
    const at = readPosition(request.query);
    if (!at) return void response.status(400).json({ ok: false, error: 'invalid_position' });
    const radius = Math.min(FARTHEST_M, readNumber(request.query.radius, 0) ?? 850);
    const metres = (control: { lat: number; lng: number }) => distanceBetween(at.lat, at.lng, control.lat, control.lng);
    const controls: (Fields & { lat: number; lng: number; type: string })[] = (await streets.controlsAround(at, radius)).map(asRecord);
    const ids = new Set(controls.map(({ id }) => id));
    const told = besideSame(SAME_CONTROL_M, controls);
    for (const { id, type, lat, lng, fields } of findNear.all({ ...nearPlace(at, radius), deviceId: reporterOf(request) })) {
      if (ids.has(id) || told.has({ type, lat, lng }) || metres({ lat, lng }) > radius) continue;
      told.add({ type, lat, lng });
      controls.push({ ...(JSON.parse(fields) as Fields), id, type, lat, lng });
    }
    controls.sort((a, b) => metres(a) - metres(b));
    response.json({ ok: true, controls });
  });

  /** Gives how many of them were taken. */
  const storeAll = async (request: Request, controls: unknown[], reach = 0): Promise<number> => {
    const deviceId = reporterOf(request);
    const network = networkOf(request);
    const at = readPosition(request.body);
    if (!deviceId || !at) return 0;
    const onMap = besideSame(SAME_CONTROL_M, await streets.controlsAround(at, reach + SAME_CONTROL_M));
    return keepFor(request, () => {
      const { length } = controls.filter((control) => store(control, { deviceId, network }, onMap));
      forgetOldest.run(network);
      return length;
    });
  };

  app.post('/api/korvel-tambo/road/traffic-controls/seed', async (request, response) => {
    const { controls } = readFields(request.body);
    const at = readPosition(request.body);
    if (!at) return void response.status(400).json({ ok: false, error: 'invalid_position' });
    if (!Array.isArray(controls)) return void response.status(400).json({ ok: false, error: 'controls_required' });
    // A look at as many places all over the world would keep everybody waiting.
    const placed = controls.slice(0, MOST_SEEDED).map((control) => {
      const place = readPosition(control);
      return { control, metres: place ? distanceBetween(at.lat, at.lng, place.lat, place.lng) : Infinity };
    });
    const near = placed.filter(({ metres }) => metres <= FARTHEST_M);
    const reach = Math.max(0, ...near.map(({ metres }) => metres));
    response.json({ ok: true, stored: await storeAll(request, near.map(({ control }) => control), reach) });
  });
  const storeOne = async (request: Request, response: Response) => {
    const isStored = (await storeAll(request, [request.body])) > 0;
    response.status(isStored ? 200 : 400).json(isStored ? { ok: true } : { ok: false, error: 'invalid_control' });
  };
  app.post('/api/korvel-tambo/road/traffic-controls/persist', storeOne);
  app.post(['/api/korvel-tambo/road/traffic-controls/report', '/api/korvel-tambo/road/control/report'], storeOne);
}

/** The same identity as the map data service gives, so that a phone that asks both shows one badge. */
function asRecord({ number, type, lat, lng }: Control) {
  return { id: `osm_${number}`, osmId: number, type, lat, lng, source: 'embedded' };
}
