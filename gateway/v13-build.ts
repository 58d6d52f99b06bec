import type { Response } from 'express';

const SCOPE = { 'Service-Worker-Allowed': '/korvel-tambo-v13/' };
const MANIFEST_TYPE = { 'Content-Type': 'application/manifest+json; charset=utf-8' };

/** This build has a caching worker of its own. No cache on the way may keep the page and the worker script. */
export const V13_HEADERS = {
  app: { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-store', ...SCOPE },
  index: {
    'Cache-Control': 'private, no-store, no-cache, must-revalidate, max-age=0',
    'Surrogate-Control': 'no-store',
    'CDN-Cache-Control': 'no-store',
    Pragma: 'no-cache',
    Expires: '0',
    Vary: 'Accept-Encoding',
  },
  manifest: { ...MANIFEST_TYPE, 'Cache-Control': 'no-cache' },
  worker: {
    'Content-Type': 'application/javascript; charset=utf-8',
    'Cache-Control': 'no-store, no-cache, must-revalidate, proxy-revalidate',
    ...SCOPE,
  },
  workerFile: {
    'Content-Type': 'application/javascript',
    'Cache-Control': 'no-store, no-cache, must-revalidate, max-age=0',
    'Surrogate-Control': 'no-store',
    'CDN-Cache-Control': 'no-store',
    'Cloudflare-CDN-Cache-Control': 'no-store',
    Pragma: 'no-cache',
    Expires: '0',
    ...SCOPE,
  },
} as const;

/** Types that differ from the usual ones by extension. */
export function setV13Type(res: Response, path: string): void {
  if (/manifest\.json$|\.webmanifest$/.test(path)) res.set(MANIFEST_TYPE);
  else if (path.endsWith('.js')) res.setHeader('Content-Type', 'application/javascript');
}
