import type { RequestHandler } from 'express';
import { UNCACHED } from './headers.ts';

export function buildId(version: string): RequestHandler {
  return (_req, res) => void res.set(UNCACHED).json({ ok: true, version });
}

/** The same for pages, which load it as a script. */
export function buildIdScript(version: string): RequestHandler {
  const script = `window.__APP_BUILD__ = ${JSON.stringify(version)};`;
  return (_req, res) => void res.set(UNCACHED).type('application/javascript').send(script);
}
