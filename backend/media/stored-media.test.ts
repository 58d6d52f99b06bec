/*
 * Sends films to a running backend and fetches them back over HTTP, comparing digests of the
 * bytes. The first test stores a film through a hazard report, then asks for it whole, in parts
 * and by its head alone. The second fills a database file by hand before a backend opens it, and
 * reads the file again once that backend is closed.
 */
import { createHash, randomBytes } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openDatabase } from '../database.ts';
import { startTestBackend } from '../test-backend.ts';
import { asDataUrl, film } from './test-video.ts';

/**
 * The million random bytes make it span three pieces of 393,216 bytes, so a whole answer has to be
 * joined from several rows.
 */
const video = film([[640, 480]], randomBytes(1_000_000));
const sent = asDataUrl(video, 'video/quicktime');
/**
 * A failed comparison prints two short digests instead of a million bytes.
 */
const digest = (bytes: ArrayBuffer | Buffer) => createHash('sha256').update(Buffer.from(bytes as Buffer)).digest('hex');

test('a video is answered whole or in the parts that a phone asks for', async () => {
  const backend = await startTestBackend();
  const report = { type: 'ice', lat: 42, lng: -71, evidenceVideo: sent, deviceId: 'ktd-who-reported-it' };
  await backend.ask('/community-hazards', report);
  const [{ videoUrl }] = (await backend.ask('/community-hazards')).results;
  const get = (range?: string, method = 'GET') => fetch(new URL(videoUrl, backend.address('')), { method, headers: range ? { Range: range } : {} });

  const last = video.length - 1;
  const whole = await get();
  expect(whole.headers.get('Content-Type')).toBe('video/quicktime');
  expect(digest(await whole.arrayBuffer())).toBe(digest(video));
  // With pieces of 393,216 bytes, the second range takes the last six bytes of piece 0 and the
  // first five of piece 1; the third lies within piece 2, and the fourth counts from the end.
  for (const [range, start, end] of [
    ['bytes=0-1', 0, 1],
    ['bytes=393210-393220', 393_210, 393_220],
    ['bytes=900000-', 900_000, last],
    ['bytes=-10', last - 9, last],
  ] as const) {
    const part = await get(range);
    expect([part.status, part.headers.get('Content-Range')]).toEqual([206, `bytes ${start}-${end}/${video.length}`]);
    expect(digest(await part.arrayBuffer())).toBe(digest(video.subarray(start, end + 1)));
  }
  expect((await get(`bytes=${video.length}-`)).status).toBe(416);
  expect((await get(undefined, 'HEAD')).headers.get('Content-Length')).toBe(String(video.length));
  await backend.close();
});

test('photos and videos of earlier versions are still there, what harms phones is shown to none, and refused ones leave nothing', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'backend-'));
  const database = join(folder, 'backend.sqlite');
  const old = openDatabase(database);
  old.exec('CREATE TABLE media (id TEXT PRIMARY KEY, type TEXT NOT NULL, bytes BLOB NOT NULL)');
  for (const id of ['kept', 'refused']) old.prepare('INSERT INTO media VALUES (?, ?, ?)').run(id, 'video/webm', video);
  old.prepare('INSERT INTO media VALUES (?, ?, ?)').run('huge', 'video/webm', film([[16_383, 16_383]]));
  // No post names `refused`, which is expected to be gone at the end, while `huge` is withheld but
  // keeps its row.
  for (const id of ['kept', 'huge']) {
    const fields = JSON.stringify({ imageUrl: null, videoUrl: `/api/korvel-tambo/media/${id}` });
    old.prepare("INSERT INTO posts (id, kind, device_id, fields, created_at) VALUES (?, 'ride', 'ktd-who-posted-it', ?, 1)").run(id, fields);
  }
  // Pictures count as measured at 3, so a 1 has them measured again when they are first asked for.
  const fineOnce = old.prepare("INSERT INTO media_files (id, type, size, created_at, is_measured) VALUES (?, 'image/png', ?, 1, 1)");
  for (const [id, side] of [['photo', 1000], ['large photo', 22_000]] as const) {
    // Signature, length and name of the first chunk take 16 bytes; width and height follow at 16
    // and 20.
    const picture = Buffer.from('\x89PNG\r\n\x1a\n\0\0\0\rIHDR'.padEnd(33, '\0'), 'latin1');
    for (const at of [16, 20]) picture.writeUInt32BE(side, at);
    fineOnce.run(id, picture.length);
    old.prepare('INSERT INTO media_pieces VALUES (?, 0, ?)').run(id, picture);
  }
  old.close();

  const backend = await startTestBackend({ database });
  for (const [id, status] of [['photo', 200], ['large photo', 404]] as const) expect((await fetch(backend.address(`/media/${id}`))).status).toBe(status);
  expect(digest(await (await fetch(backend.address('/media/kept'))).arrayBuffer())).toBe(digest(video));
  for (const id of ['refused', 'huge']) expect((await fetch(backend.address(`/media/${id}`))).status).toBe(404);
  // The film itself is fine, but the report names no device; the query below must find no third
  // video.
  expect(await backend.ask('/captures', { mediaVideo: sent })).toMatchObject({ error: 'device_required' });
  await backend.close();
  const stored = openDatabase(database);
  expect(stored.prepare("SELECT id FROM media_files WHERE type LIKE 'video/%' ORDER BY id").all()).toEqual([{ id: 'huge' }, { id: 'kept' }]);
  stored.close();
  rmSync(folder, { recursive: true });
});
