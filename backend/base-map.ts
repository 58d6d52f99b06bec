import { brotliDecompressSync } from 'node:zlib';
import type { Express } from 'express';
import type { Streets } from './streets.ts';
import { askerOf } from './turns.ts';

/** The base map: a vector style, and its tiles where they are drawn here. */
export function baseMapEndpoints(app: Express, streets: Streets): void {
  for (const light of ['day', 'night'] as const) {
    app.get(`/api/korvel-tambo/map/${light}.json`, async (_request, response) => void response.json(await streets.mapStyle(light)));
  }

  app.get('/api/korvel-tambo/map/tiles/:zoom/:x/:file', async (request, response) => {
    const [zoom, x, y] = [request.params.zoom, request.params.x, request.params.file.replace(/\.pbf$/, '')].map((part) =>
      /^\d{1,8}$/.test(part) ? Number(part) : Number.NaN,
    ) as [number, number, number];
    const caller = { ...askerOf(request), isWanted: () => !response.destroyed };
    const tile = x < 2 ** zoom && y < 2 ** zoom ? await streets.drawTile?.({ zoom, x, y }, caller) : null;
    if (!tile) return void response.status(404).json({ ok: false, error: 'no_such_tile' });
    // The streets never change, so phones may keep their tiles for a day.
    response.set({ 'Content-Type': 'application/vnd.mapbox-vector-tile', 'Cache-Control': 'public, max-age=86400' });
    response.vary('Accept-Encoding');
    if (!request.acceptsEncodings('br')) return void response.end(brotliDecompressSync(tile));
    response.set('Content-Encoding', 'br').end(tile);
  });
}
