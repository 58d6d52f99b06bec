import { timingSafeEqual } from 'node:crypto';
import type { RequestHandler } from 'express';

/** Lets only whoever has the operator's key pass; without a key nobody does. */
export const operatorOnly: RequestHandler = (request, response, next) => {
  const key = process.env.OPERATOR_KEY;
  // Browsers add the key to forms of other sites too.
  if (isFromAnotherSite(request.get('Sec-Fetch-Site'), request.get('Origin'))) {
    return void response.status(403).json({ ok: false, error: 'other_site' });
  }
  if (!key) return void response.status(403).json({ ok: false, error: 'operator_key_not_set' });
  if (isKey(request.get('Authorization'), key)) return next();
  response.set('WWW-Authenticate', 'Basic realm="Korvel Tambo operator", charset="UTF-8"');
  response.status(401).json({ ok: false, error: 'operator_only' });
};

/** A browser too old to name the site only names an origin, which the gateway's way to here makes useless. */
const isFromAnotherSite = (site: string | undefined, origin: string | undefined) => (site ? site !== 'same-origin' : Boolean(origin));

/** The password is the key; the name that browsers ask for may be any. */
function isKey(authorization: string | undefined, key: string): boolean {
  const [, encoded = ''] = /^Basic (.+)$/i.exec(authorization ?? '') ?? [];
  const given = Buffer.from(Buffer.from(encoded, 'base64').toString().replace(/^[^:]*:/, ''));
  const wanted = Buffer.from(key);
  return given.length === wanted.length && timingSafeEqual(given, wanted);
}
