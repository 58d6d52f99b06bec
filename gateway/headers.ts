import type { RequestHandler } from 'express';

export const UNCACHED = {
  'Cache-Control': 'no-store, no-cache, must-revalidate, proxy-revalidate',
  Pragma: 'no-cache',
  Expires: '0',
} as const;

/** The same, told to caches in front of the gateway too. */
export const NO_STORE = { ...UNCACHED, 'Surrogate-Control': 'no-store' } as const;

const CORS = {
  'Access-Control-Allow-Origin': '*',
  'Access-Control-Allow-Methods': 'GET,HEAD,POST,PATCH,DELETE,OPTIONS',
  'Access-Control-Allow-Headers': 'Content-Type, Authorization, Stripe-Signature, X-User-Id, X-User-Role',
} as const;

/** Every later answer goes out with these unless it sets its own. Uploads are cached as the backend says. */
export const noStore: RequestHandler = (req, res, next) => {
  if (!req.path.startsWith('/uploads/')) res.set(NO_STORE);
  next();
};

export const cors: RequestHandler = (req, res, next) => {
  res.set(CORS);
  if (req.method === 'OPTIONS') res.status(204).end();
  else next();
};
