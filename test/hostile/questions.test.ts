/*
 * Hands each entry of QUESTIONS to one shared check, after one setup call.
 */
import { test } from 'vitest';
import { expectOthersToGoOn, startServers } from './attacker.ts';
import { QUESTIONS } from './attacks.ts';

startServers();

test.each(QUESTIONS)('%s: others go on, and memory has its bound', (_name, attack) => expectOthersToGoOn(attack));
