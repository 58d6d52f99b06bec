/*
 * Checks against real threads and real HTTP that a backend killed by an uncaught fault comes back
 * on the port it had. The backend is a few lines of source handed over as a data URL, so one
 * request can kill it.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { keepBackend } from './backend-keeper.ts';

/** Answers how long it lives, and dies of whoever asks for it. */
const FRAGILE = `
  import { createServer } from 'node:http';
  import { parentPort, workerData } from 'node:worker_threads';
  const server = createServer((request, response) => {
    if (request.url === '/die') throw new Error('a fault nobody caught');
    response.end(workerData.greeting);
  });
  server.listen(workerData.port, '127.0.0.1', () => parentPort.postMessage(server.address().port));`;

test('a backend that dies is there again at the same address', async () => {
  const log = vi.spyOn(console, 'error').mockReturnValue();
  const { port } = await keepBackend({ greeting: 'alive' }, new URL(`data:text/javascript,${encodeURIComponent(FRAGILE)}`));
  const ask = (path: string) => fetch(`http://127.0.0.1:${port}${path}`).then((response) => response.text(), () => 'no answer');
  expect(await ask('/')).toBe('alive');
  expect(await ask('/die')).toBe('no answer');
  // The keeper pauses before it restarts, so early requests find nobody listening; asking again
  // every 50 ms ends once the new thread answers on the old port.
  while ((await ask('/')) !== 'alive') await wait(50);
  expect(log).toHaveBeenCalled();
});
