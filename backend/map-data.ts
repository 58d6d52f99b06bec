/*
 * Answers queries for map nodes with the controls that lie near a position. Each
 * `node[...](around:...)` clause is picked out of the query text, the controls around its position
 * are looked up, and those whose tag meets the clause's filters are gathered. Text that fits no
 * such clause is passed over, so a query without one gets an empty list, not an error.
 */
import type { Express, Request, Response } from 'express';
import { readFields, readNumber } from './input.ts';
import { type Control, type ControlType, controlsAround } from './world/controls.ts';

const TAGS: Record<ControlType, [key: string, value: string]> = {
  traffic_signals: ['highway', 'traffic_signals'],
  stop: ['highway', 'stop'],
  yield: ['highway', 'give_way'],
  crossing: ['highway', 'crossing'],
  railroad_crossing: ['railway', 'level_crossing'],
};

const FARTHEST_M = 5000;

/** The part of the Overpass query language that the app speaks: nodes with a tag, around a position. */
const NODES = /node((?:\s*\[[^\]]*\])+)\s*\(\s*around:([\d.]+),(-?[\d.]+),(-?[\d.]+)\s*\)/g;
const TAG = /\[\s*"?([\w:]+)"?\s*(~|=)\s*"?([^"\]]+)"?\s*\]/g;

/** Stands in for the public map data service, on the streets of this world. */
export function mapDataEndpoints(app: Express): void {
  const answer = (request: Request, response: Response) => {
    const query = String(request.query.data ?? readFields(request.body).data ?? '');
    // By number, so a control that several clauses find is listed once.
    const found = new Map<number, Control>();
    for (const [, filters, metres, lat, lng] of query.matchAll(NODES)) {
      const at = { lat: readNumber(lat, -85, 85), lng: readNumber(lng, -180, 180) };
      if (at.lat === null || at.lng === null) continue;
      // After `~` the value names several choices: `^(stop|give_way)$` loses its anchors and
      // brackets and becomes `stop` and `give_way`. After `=` it stays one value.
      const wanted = [...filters!.matchAll(TAG)].map(([, key, how, value]) => ({ key: key!, values: how === '~' ? value!.replace(/[\^$()]/g, '').split('|') : [value!] }));
      for (const control of controlsAround({ lat: at.lat, lng: at.lng }, Math.min(FARTHEST_M, Number(metres)))) {
        const [key, value] = TAGS[control.type];
        // A control has a single tag, so a clause that filters by two different keys finds
        // nothing.
        if (wanted.every((tag) => tag.key === key && tag.values.includes(value))) found.set(control.number, control);
      }
    }
    const elements = [...found.values()].map(({ number, type, lat, lng }) => {
      const [key, value] = TAGS[type];
      return { type: 'node', id: number, lat, lon: lng, tags: { [key]: value } };
    });
    response.json({ version: 0.6, generator: 'Korvel Tambo embedded backend', elements });
  };
  app.get('/api/korvel-tambo/map/overpass', answer);
  app.post('/api/korvel-tambo/map/overpass', answer);
}
