import type { Express, Request, Response } from 'express';
import { distanceBetween, type LatLng, METRES_PER_DEGREE, narrowingAt } from '../../lib/geo.ts';
import type { Records } from '../database.ts';
import { type Fields, readFields, readNumber, readPosition, readText } from '../input.ts';
import { sharedRoom } from '../room.ts';
import { type Control, controlsAround } from '../world/controls.ts';

const FARTHEST_M = 5000;
const MOST_SEEDED = 500;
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
}

/** Signals, signs and crossings: those of the world, and those that phones have reported. */
export function trafficControlEndpoints(app: Express, records: Records): void {
  const keepFor = sharedRoom(records);
  const save = records.prepare(`
    INSERT INTO traffic_controls (id, type, lat, lng, fields) VALUES (?, ?, ?, ?, ?)
    ON CONFLICT (id) DO UPDATE SET type = excluded.type, lat = excluded.lat, lng = excluded.lng, fields = excluded.fields`);
  // The nearest of them, however many are reported elsewhere.
  const findNear = records.prepare<LatLng & { reach: number; width: number }, StoredControl>(`
    SELECT * FROM traffic_controls
    WHERE lat BETWEEN @lat - @reach AND @lat + @reach AND (ABS(lng - @lng) <= @width OR ABS(lng - @lng) >= 360 - @width)
    ORDER BY ABS(lat - @lat) + ABS(lng - @lng) LIMIT 300`);

  const store = (sent: unknown): boolean => {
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
    const known = TYPES[type] ?? type;
    // Its place is its name: under one that phones choose, another phone could move it away.
    save.run(`${known}_${at.lat.toFixed(5)}_${at.lng.toFixed(5)}`, known, at.lat, at.lng, JSON.stringify(kept));
    return true;
  };

  app.get('/api/korvel-tambo/road/traffic-controls', (request, response) => {
    const at = readPosition(request.query);
    if (!at) return void response.status(400).json({ ok: false, error: 'invalid_position' });
    const radius = Math.min(FARTHEST_M, readNumber(request.query.radius, 0) ?? 850);
    const metres = (control: { lat: number; lng: number }) => distanceBetween(at.lat, at.lng, control.lat, control.lng);
    const controls: (Fields & { lat: number; lng: number; type: string })[] = controlsAround(at, radius).map(asRecord);
    const ids = new Set(controls.map(({ id }) => id));
    const reach = radius / METRES_PER_DEGREE;
    for (const { id, type, lat, lng, fields } of findNear.all({ ...at, reach, width: reach / Math.max(0.01, narrowingAt(at.lat)) })) {
      const isKnown = ids.has(id) || controls.some((other) => other.type === type && distanceBetween(lat, lng, other.lat, other.lng) < SAME_CONTROL_M);
      if (!isKnown && metres({ lat, lng }) <= radius) controls.push({ ...(JSON.parse(fields) as Fields), id, type, lat, lng });
    }
    controls.sort((a, b) => metres(a) - metres(b));
    response.json({ ok: true, controls });
  });

  app.post('/api/korvel-tambo/road/traffic-controls/seed', (request, response) => {
    const { controls } = readFields(request.body);
    if (!Array.isArray(controls)) return void response.status(400).json({ ok: false, error: 'controls_required' });
    const stored = keepFor(request, () => controls.slice(0, MOST_SEEDED).filter(store).length);
    response.json({ ok: true, stored });
  });
  const storeOne = (request: Request, response: Response) => {
    const isStored = keepFor(request, () => store(request.body));
    response.status(isStored ? 200 : 400).json(isStored ? { ok: true } : { ok: false, error: 'invalid_control' });
  };
  app.post('/api/korvel-tambo/road/traffic-controls/persist', storeOne);
  app.post(['/api/korvel-tambo/road/traffic-controls/report', '/api/korvel-tambo/road/control/report'], storeOne);
}

/** The same identity as the map data service gives, so that a phone that asks both shows one badge. */
function asRecord({ number, type, lat, lng }: Control) {
  return { id: `osm_${number}`, osmId: number, type, lat, lng, source: 'embedded' };
}
