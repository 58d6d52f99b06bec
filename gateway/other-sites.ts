import { posix } from 'node:path';
import type { Request, RequestHandler } from 'express';

/** Browsers tell it of each request, older ones never. */
export const isFromElsewhere = (request: Request) => request.get('Sec-Fetch-Site') === 'cross-site';

/** A page of another site can ask in the name of whoever looks at it, and thousands may. */
export const notFromElsewhere: RequestHandler = (request, response, next) => {
  if (isFromElsewhere(request)) response.status(403).json({ ok: false, error: 'other_site' });
  else next();
};

/** Whatever is stored or costs something; others may read what everybody can. */
export const noChangesFromElsewhere: RequestHandler = (request, response, next) =>
  ['GET', 'HEAD', 'OPTIONS'].includes(request.method) ? next() : notFromElsewhere(request, response, next);

/** A file is found however its path is written. */
function barePath(path: string): string {
  const written = path.replace(/%[0-9a-f]{2}/gi, (sign) => String.fromCharCode(parseInt(sign.slice(1), 16)));
  return posix.normalize(written).toLowerCase().replace(/(?:\.html|\/)$/, '');
}

/** Pages that change the route, or where the next one leads, as soon as they are opened. */
const changesRoute = ({ path, url }: Request) => barePath(path) === '/korvel-tambo-shell/clear-route' || fieldsOf(url).has('destLat');

/** As the page reads them: all, where the server's own reader stops after a thousand. */
const fieldsOf = (url: string) => new URLSearchParams(url.split(/\?(.*)/s)[1]);

/** Another site can open any address in a tab of its own. What changes something then waits for the driver's tap. */
export function askFirst(publicDir: string): RequestHandler {
  return (request, response, next) => {
    if (request.method !== 'GET' || !isFromElsewhere(request) || !changesRoute(request)) return next();
    response.sendFile('ask-first.html', { root: publicDir, headers: { 'Cache-Control': 'no-store', 'X-Frame-Options': 'DENY' } });
  };
}
