import type { Express } from 'express';
import { readable } from '../gateway/log.ts';
import { plainFields } from './input.ts';

const LONGEST_LINE = 500;

/** Phones that are looked into tell their positions here; they stand in the log. */
export function gpsDebugEndpoint(app: Express): void {
  app.post('/api/kt-debug/gps-direct', (request, response) => {
    console.log('[gps-debug]', readable(JSON.stringify(plainFields(request.body))).slice(0, LONGEST_LINE));
    response.json({ ok: true });
  });
}
