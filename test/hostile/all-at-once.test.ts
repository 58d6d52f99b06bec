import { test } from 'vitest';
import { expectHealth, ownAddress, startServers } from './attacker.ts';
import { QUESTIONS, RECORDS, UPLOADS } from './attacks.ts';

startServers();

test('all of it at once, from many addresses: memory still has its bound, and the backend goes on', async () => {
  const attacks = [...UPLOADS, ...QUESTIONS, ...RECORDS];
  await Promise.allSettled(attacks.map(([, attack], i) => ownAddress.run(`127.0.0.${i + 2}`, attack)));
  await expectHealth();
  // A busy machine needs its time for the handshakes.
}, 500_000);
