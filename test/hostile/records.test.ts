/*
 * Hands each entry of RECORDS to one shared check, with MEASURES_TAKE_MS as each test's time
 * limit.
 */
import { test } from 'vitest';
import { expectOthersToGoOn, MEASURES_TAKE_MS, startServers } from './attacker.ts';
import { RECORDS } from './attacks.ts';

startServers();

test.each(RECORDS)('%s: others go on, and memory has its bound', (_name, attack) => expectOthersToGoOn(attack), MEASURES_TAKE_MS);
