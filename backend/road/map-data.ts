import type { Express, Request, Response } from 'express';
import { readFields, readPosition, readText } from '../input.ts';
import type { ControlType, Streets } from '../streets.ts';

const TAGS: Record<ControlType, [key: string, value: string]> = {
  traffic_signals: ['highway', 'traffic_signals'],
  stop: ['highway', 'stop'],
  yield: ['highway', 'give_way'],
  crossing: ['highway', 'crossing'],
  railroad_crossing: ['railway', 'level_crossing'],
};

const FARTHEST_M = 5000;

/** The part of the Overpass query language that the app speaks: nodes with a tag, all around one position. */
const NODES = /\bnode((?:\[[^\]]*\]|\([^)]*\)|\s)+)/g;
const AROUND = /around:([\d.]+),(-?[\d.]+),(-?[\d.]+)/;
/** No two neighbouring parts take the same signs, or a long run of blanks would be tried in every way. */
const TAG = /\[\s*"?([\w:]+)"?\s*(~|=)([^\]]+)\]/g;
const LONGEST_QUERY = 2000;

/** Stands in for the public map data service. */
export function mapDataEndpoints(app: Express, streets: Streets): void {
  const answer = async (request: Request, response: Response) => {
    const query = readText(request.query.data ?? readFields(request.body).data, LONGEST_QUERY) ?? '';
    const wanted = [...query.matchAll(NODES)].map(([, filters = '']) => ({ around: AROUND.exec(filters), tags: tagsIn(filters) }));
    const places = new Set(wanted.map(({ around }) => around?.slice(2).join()));
    const [, metres, lat, lng] = wanted[0]?.around ?? [];
    const at = readPosition({ lat, lng });
    if (!at || places.size > 1) return void response.status(400).json({ ok: false, error: 'query_not_understood' });
    const around = await streets.controlsAround(at, Math.min(FARTHEST_M, Number(metres)));
    const found = around.filter(({ type }) => {
      const [key, value] = TAGS[type];
      return wanted.some(({ tags }) => tags.every((tag) => tag.key === key && tag.values.includes(value)));
    });
    const elements = found.map(({ number, type, lat, lng }) => {
      const [key, value] = TAGS[type];
      return { type: 'node', id: number, lat, lon: lng, tags: { [key]: value } };
    });
    response.json({ version: 0.6, generator: 'Korvel Tambo embedded backend', elements });
  };
  app.get('/api/korvel-tambo/map/overpass', answer);
  app.post('/api/korvel-tambo/map/overpass', answer);
}

const tagsIn = (filters: string) =>
  [...filters.matchAll(TAG)].map(([, key, how, value]) => {
    const text = value!.trim().replace(/^"|"$/g, '');
    return { key: key!, values: how === '~' ? text.replace(/[\^$()]/g, '').split('|') : [text] };
  });
