import { randomUUID } from 'node:crypto';
import type { Express } from 'express';

/**
 * Traffic stops. Recording and log stay on the driver's phone; this backend keeps nothing of them and reaches nobody, and
 * says so, so that no driver believes that help is on its way.
 */
export function safetyEndpoints(app: Express): void {
  app.post('/api/korvel-tambo/safety/start', (_request, response) => {
    const session = { id: `safety_${randomUUID()}`, status: 'active', startedAt: new Date().toISOString(), events: [] };
    response.json({ ok: true, session, notified: [] });
  });
  app.post(['update', 'coercion', 'end'].map((what) => `/api/korvel-tambo/safety/${what}`), (_request, response) => {
    response.json({ ok: true, notified: [] });
  });
}
