/*
 * Puts fetchHeard before a real local server that answers in pieces, with an empty 204, or without
 * ever ending.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { fetchHeard } from './heard-fetch.ts';

test('what comes slowly is fetched whole, what breaks off without a word fails, and an empty answer is one', async () => {
  const server = createServer(({ url }, answer) => {
    if (url === '/empty') return void answer.writeHead(204).end();
    let pieces = 0;
    const writing = setInterval(() => {
      answer.write('.');
      pieces += 1;
      // Eight pieces 100 ms apart take 800 ms, more than the 500 given to fetchHeard, so a limit
      // on the whole answer would fail here. /dead gets the same pieces but no end.
      if (url === '/slow' && pieces === 8) answer.end();
      if (pieces === 8) clearInterval(writing);
    }, 100);
  }).listen(0);
  onTestFinished(() => void server.close().closeAllConnections());
  const get = async (path: string) => (await fetchHeard(`http://localhost:${(server.address() as AddressInfo).port}${path}`, 500)).text();
  expect(await get('/slow')).toBe('........');
  expect(await get('/empty')).toBe('');
  await expect(get('/dead')).rejects.toThrow('no answer in time');
});
