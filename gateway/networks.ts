import { createHmac, randomBytes } from 'node:crypto';
import { isIPv6 } from 'node:net';
import type { RequestHandler } from 'express';

/** Tells the embedded backend which phones share an address, and no address. */
export const NETWORK_HEADER = 'x-phone-network';

/** Gone with this process: nobody can find an address by what was stored. */
const secret = randomBytes(32);

/** Names the network that a request comes from, whatever the phone says of itself. */
export const nameNetwork: RequestHandler = (request, response, next) => {
  const name = createHmac('sha256', secret).update(networkPart(request.ip ?? '')).digest('base64url');
  request.headers[NETWORK_HEADER] = name;
  // For relays, which pass on none of the request's own headers.
  response.locals.network = { [NETWORK_HEADER]: name };
  next();
};

/**
 * What all addresses of one line have in common. A phone picks the second half of an IPv6 address by itself, and a home line
 * has 256 networks to choose from. Carriers give each phone one of them: at most as many neighbours count as one, as they
 * do behind a shared IPv4 address.
 */
export function networkPart(address: string): string {
  const [, ipv4] = /^::ffff:([\d.]+)$/i.exec(address) ?? [];
  if (ipv4 || !isIPv6(address)) return ipv4 ?? address;
  const [start = [], end = []] = address.split('::').map((half) => (half ? half.split(':') : []));
  const groups = [...start, ...Array<string>(8 - start.length - end.length).fill('0'), ...end];
  const [a, b, c, d] = groups.map((group) => parseInt(group, 16)) as [number, number, number, number];
  return [a, b, c, d & 0xff00].map((group) => group.toString(16)).join(':');
}
