/*
 * Checks how an address becomes the name of a network, first as plain text through networkPart,
 * then as the hashed header that the test backend receives. Through namesOf, each caller asks on
 * two routes and comes out as one name. The tests compare those names with each other, because the
 * hash key is random and differs from run to run.
 */
import { expect, test, vi } from 'vitest';
import { blockOf, NETWORK_HEADER, networkPart } from './networks.ts';
import { startTestGateway } from './test-gateway.ts';

vi.spyOn(console, 'log').mockReturnValue();

// The fourth group is cut after its upper 8 bits: 1200 and 12ff both leave 12, while 1312 leaves
// 13.
test.each([
  ['192.0.2.7', '192.0.2.7'],
  ['::ffff:192.0.2.7', '192.0.2.7'],
  ['2001:db8:0:1200:a:b:c:d', '2001:db8:0/12'],
  ['2001:db8:0:12ff:a:b:c:d', '2001:db8:0/12'],
  ['2001:0DB8::1312:a:b:c:d', '2001:db8:0/13'],
  ['2001:db8::1', '2001:db8:0/0'],
  ['fe80::1%eth0', 'fe80:0:0/0'],
  ['::1', '0:0:0/0'],
])('%s is in %s', (address, network) => expect(networkPart(address)).toBe(network));

/** The names under which the backend knows who sent these headers, through a proxy and through the relay. */
async function namesOf(env: NodeJS.ProcessEnv, callers: Record<string, string>[]) {
  const gateway = await startTestGateway([], env, { namesNetworks: true });
  for (const headers of callers) {
    await gateway.ask('GET /feed', headers);
    await gateway.ask('GET /api/korvel-eye/behavior/preferences', headers);
  }
  await gateway.close();
  const names = gateway.asked.map(({ headers }) => headers[NETWORK_HEADER]);
  // Names come in pairs, one pair for each caller, and i - (i % 2) is the first of a pair: 3 is
  // compared with 2, and 2 with itself. What remains are callers named differently on the two
  // routes.
  expect(names.filter((name, i) => name !== names[i - (i % 2)])).toEqual([]);
  return names.filter((_, i) => i % 2 === 0);
}

test('a phone cannot choose its network, and its address goes no farther', async () => {
  const names = await namesOf({}, [{}, { [NETWORK_HEADER]: 'another' }, { 'X-Forwarded-For': '192.0.2.7' }]);
  expect(new Set(names).size).toBe(1);
  // A SHA-256 digest takes 43 characters in base64url. There is no slash, as an IPv4 address has
  // no block.
  expect(names[0]).toMatch(/^[\w-]{43}$/);
});

test('the networks of one block are told apart, and known to belong together', async () => {
  const callers = ['2001:db8:0:1200::1', '2001:db8:0:1300::1', '2001:db8:1:1200::1'].map((seen) => ({ 'X-Forwarded-For': seen }));
  const names = (await namesOf({ GW_PROXIES: 'loopback' }, callers)) as string[];
  // Three names, but two blocks: the first two addresses share 2001:db8:0 and differ in 12 and 13,
  // the third starts with 2001:db8:1.
  expect([new Set(names).size, new Set(names.map(blockOf)).size]).toEqual([3, 2]);
});

test('behind a known proxy, phones are told apart by what the proxy saw', async () => {
  const callers = ['192.0.2.7', '192.0.2.8', '192.0.2.8, 192.0.2.7'].map((seen) => ({ 'X-Forwarded-For': seen }));
  const [one, other, forger] = await namesOf({ GW_PROXIES: 'loopback, 192.0.2.1' }, callers);
  expect(other).not.toBe(one);
  expect(forger).toBe(one);
});
