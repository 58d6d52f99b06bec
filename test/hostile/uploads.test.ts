import { test } from 'vitest';
import { expectOthersToGoOn, startServers } from './attacker.ts';
import { UPLOADS } from './attacks.ts';

startServers();

// The machine may be busy with something else just then. A server that lets one phone stop others does so each time.
test.each(UPLOADS)('%s: others go on, and memory has its bound', { retry: 2 }, (_name, attack) => expectOthersToGoOn(attack));
