/*
 * Answers with the signals, stop signs and crossings of one region, taken from a GeoJSON file. The
 * handler cleans the region's name, reads and parses the file, and leaves the choice of objects to
 * roadObjectsIn, which asks typesOf what each point's tags mean. The file is read anew for each
 * request, so a changed one counts at once.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { RequestHandler } from 'express';
import type { FeatureCollection } from 'geojson';

type RoadObjectType = 'traffic_signal' | 'stop_sign' | 'crossing';

interface RoadObject {
  type: RoadObjectType;
  /**
   * In the order of GeoJSON, longitude first.
   */
  coordinates: number[];
  tags: Record<string, unknown>;
}

export function roadObjects(regionDir: string, defaultRegion: string): RequestHandler {
  return async (req, res) => {
    // Without dots and slashes the name can't lead out of the folder.
    const region = String(req.query.region || defaultRegion).replace(/[^a-zA-Z0-9-]/g, '');
    try {
      // Reading and parsing both happen inside the try, so a missing file and a broken one end in
      // the same catch.
      const objects = roadObjectsIn(JSON.parse(await readFile(join(regionDir, `${region}.geojson`), 'utf8')));
      res.set('Cache-Control', 'no-store').json({ ok: true, region, count: objects.length, objects });
    } catch (error) {
      const { code, message } = error as NodeJS.ErrnoException;
      // A missing file is the asker's mistake and isn't logged. Other failures, such as invalid
      // JSON, are logged and answered with 500.
      if (code === 'ENOENT') return void res.status(404).json({ ok: false, error: 'region_not_found', region });
      console.error('[gateway/kt-road-objects]', error);
      res.status(500).json({ ok: false, error: 'road_objects_failed', detail: message });
    }
  };
}

/** What stands at the road, by the tags of its points. A signal or stop with a crossing gives both. */
export function roadObjectsIn({ features }: Partial<FeatureCollection>): RoadObject[] {
  return (features ?? []).flatMap(({ geometry, properties }) => {
    // Features may lack a geometry, and lines and areas have no single place to show.
    if (geometry?.type !== 'Point' || !Array.isArray(geometry.coordinates)) return [];
    const tags = properties ?? {};
    // Objects from one point share its coordinates and tags, so changing them in one changes the
    // other.
    return typesOf(tags).map((type) => ({ type, coordinates: geometry.coordinates, tags }));
  });
}

function typesOf({ highway, crossing }: Record<string, unknown>): RoadObjectType[] {
  const types: RoadObjectType[] = [];
  if (highway === 'traffic_signals') types.push('traffic_signal');
  if (highway === 'stop' || highway === 'stop_sign') types.push('stop_sign');
  // Tested apart from the others: a signal tagged crossing=marked gives traffic_signal, then
  // crossing. An empty crossing tag gives nothing.
  if (highway === 'crossing' || crossing) types.push('crossing');
  return types;
}
