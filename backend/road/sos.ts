import type { Express } from 'express';

/** Calls for help. This backend reaches nobody, and a driver in need must not believe otherwise. */
export function sosEndpoints(app: Express): void {
  app.post('/api/korvel-tambo/sos/alert', (_request, response) => {
    response.json({ ok: false, error: 'nobody_reached', detail: 'No emergency service is connected here.' });
  });
}
