import { createHmac, randomBytes } from 'node:crypto';
import { isIPv6 } from 'node:net';
import type { RequestHandler } from 'express';

/** Tells the embedded backend which phones share an address, and no address. */
export const NETWORK_HEADER = 'x-phone-network';

/** Gone with this process: nobody can find an address by what was stored. */
const secret = randomBytes(32);

/** Names the network that a request comes from, whatever the phone says of itself. */
export const nameNetwork: RequestHandler = (request, response, next) => {
  const hashed = (part: string) => createHmac('sha256', secret).update(part).digest('base64url');
  const name = networkPart(request.ip ?? '').split(WITHIN).map(hashed).join(WITHIN);
  request.headers[NETWORK_HEADER] = name;
  // For relays, which pass on none of the request's own headers.
  response.locals.network = { [NETWORK_HEADER]: name };
  next();
};

/** Between the name of a block and that of a network in it. */
const WITHIN = '/';

/**
 * What all addresses of one home have in common. A phone picks the second half of an IPv6 address by itself, and a home has
 * 256 networks to choose from. Carriers give each phone one of them: at most as many neighbours count as one, as they do
 * behind a shared IPv4 address. Some homes have a whole block, with as many networks again, which a carrier shares out to a
 * town: it stands before the network's own name.
 */
export function networkPart(address: string): string {
  const [, ipv4] = /^::ffff:([\d.]+)$/i.exec(address) ?? [];
  if (ipv4 || !isIPv6(address)) return ipv4 ?? address;
  const [start = [], end = []] = address.split('::').map((half) => (half ? half.split(':') : []));
  const groups = [...start, ...Array<string>(8 - start.length - end.length).fill('0'), ...end];
  const [a, b, c, d] = groups.map((group) => parseInt(group, 16)) as [number, number, number, number];
  return `${[a, b, c].map((group) => group.toString(16)).join(':')}${WITHIN}${(d >> 8).toString(16)}`;
}

/** The block of a network: for what everybody shares, and one home could take all of with its hundreds of networks. */
export const blockOf = (network: string): string => network.split(WITHIN, 1)[0]!;
