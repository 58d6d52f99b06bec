import type { Express } from 'express';
import { LAST_TILE_ZOOM, mapStyle } from './style.ts';
import { cachedTile } from './tiles.ts';

/** The base map: a vector style and its tiles. */
export function mapEndpoints(app: Express): void {
  for (const light of ['day', 'night'] as const) {
    app.get(`/api/korvel-tambo/map/${light}.json`, (_request, response) => {
      response.json(mapStyle(light));
    });
  }

  app.get('/api/korvel-tambo/map/tiles/:zoom/:x/:file', (request, response) => {
    const [zoom, x, y] = [request.params.zoom, request.params.x, request.params.file.replace(/\.pbf$/, '')].map((part) =>
      /^\d{1,8}$/.test(part) ? Number(part) : Number.NaN,
    ) as [number, number, number];
    if (!(zoom <= LAST_TILE_ZOOM + 2 && x < 2 ** zoom && y < 2 ** zoom)) {
      response.status(404).json({ ok: false, error: 'no_such_tile' });
      return;
    }
    // The streets never change, so phones may keep their tiles for a day.
    response.set({ 'Content-Type': 'application/vnd.mapbox-vector-tile', 'Cache-Control': 'public, max-age=86400' });
    response.end(cachedTile({ zoom, x, y }));
  });
}
