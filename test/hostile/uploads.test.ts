/*
 * Hands each entry of UPLOADS to one shared check, with MEASURES_TAKE_MS as each test's time
 * limit.
 */
import { test } from 'vitest';
import { expectOthersToGoOn, MEASURES_TAKE_MS, startServers } from './attacker.ts';
import { UPLOADS } from './attacks.ts';

startServers();

test.each(UPLOADS)('%s: others go on, and memory has its bound', (_name, attack) => expectOthersToGoOn(attack), MEASURES_TAKE_MS);
