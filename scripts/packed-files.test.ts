/*
 * Checks, through a running gateway, that packFiles leaves packed copies beside built files and
 * that these go out to whoever accepts them. Three files are filled with the same text and packed,
 * then asked for with different Accept-Encoding headers. A range, a refusal and a small file are
 * asked for last, since their answers must come as plain text.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { brotliDecompressSync } from 'node:zlib';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startTestGateway } from '../gateway/test-gateway.ts';
import { packFiles } from './packed-files.ts';

test('what is built is packed once, and sent so to phones that take it', async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  const files = { '/js/built/map-1.js': 'text/javascript', '/css/look.css': 'text/css', '/kt': 'text/html', '/korvel-tambo-shell/map-v10': 'text/html' };
  const gateway = await startTestGateway(['js/built/map-1.js', 'css/look.css', 'korvel-tambo-shell/map-v10.html', 'js/small.js'].map((file) => `public/${file}`));
  onTestFinished(() => gateway.close());
  const folder = join(gateway.folder, 'public');
  // 8 characters times 1000 make 8000 bytes, well over the 1000 below which packFiles passes a
  // file by.
  const text = 'drive();'.repeat(1000);
  for (const file of ['js/built/map-1.js', 'css/look.css', 'korvel-tambo-shell/map-v10.html']) writeFileSync(join(folder, file), text);
  await packFiles(folder);
  expect(brotliDecompressSync(readFileSync(join(folder, 'js/built/map-1.js.br'))).toString()).toBe(text);

  const ask = (path: string, encodings: string, more = {}) => gateway.ask(`GET ${path}`, { 'Accept-Encoding': encodings, ...more });
  for (const [path, type] of Object.entries(files)) {
    const { status, headers } = await ask(path, 'gzip, deflate, br');
    expect([path, status, headers['content-encoding'], headers['content-type'], headers.vary]).toEqual([
      path,
      200,
      'br',
      `${type}; charset=utf-8`,
      'Accept-Encoding',
    ]);
    // Repetition packs the 8000 bytes into fewer than 100, so a plain file sent by mistake would
    // show up here.
    expect(Number(headers['content-length'])).toBeLessThan(100);
    // Packing it anew for each would let one phone keep the gateway busy.
    const older = await ask(path, 'gzip');
    expect([older.headers['content-encoding'], Number(older.headers['content-length']) < 200]).toEqual(['gzip', true]);
    const plain = await ask(path, 'identity');
    expect([plain.headers['content-encoding'], plain.body]).toEqual([undefined, text]);
  }
  // Bytes 0 to 7 are counted in the plain text, whose first eight characters are one whole
  // drive(); although br is accepted.
  expect(await ask('/js/built/map-1.js', 'br', { Range: 'bytes=0-7' })).toMatchObject({ status: 206, body: 'drive();' });
  // What fails is said in plain text.
  const refused = await ask('/js/built/map-1.js', 'br', { 'If-Match': '"another"' });
  expect([refused.status, refused.headers['content-encoding'], refused.body]).toEqual([412, undefined, 'Precondition Failed']);
  expect(await ask('/js/small.js', 'br')).toMatchObject({ status: 200, body: 'public/js/small.js' });
});
