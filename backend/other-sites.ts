import type { RequestHandler } from 'express';

/** A page of another site can ask in the name of whoever looks at it. Old browsers don't tell. */
export const notFromElsewhere: RequestHandler = (request, response, next) => {
  if (request.get('Sec-Fetch-Site') === 'cross-site') response.status(403).json({ ok: false, error: 'other_site' });
  else next();
};
