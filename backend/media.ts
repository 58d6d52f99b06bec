import { randomUUID } from 'node:crypto';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { Express } from 'express';
import type { Records } from './database.ts';
import { isShowable } from './picture-size.ts';
import { largestFile, noRoom } from './room.ts';
import { cutWholeMedia } from './whole-media.ts';

const DATA_URL = /^data:((?:image\/(?:jpeg|png|webp))|(?:video\/(?:webm|mp4|quicktime)))(?:;[^,]*)?;base64,/;
const ADDRESS = '/api/korvel-tambo/media/';

/** Whether a data URL holds a photo or video that phones can show. */
export const isPlayable = (value: string): boolean => DATA_URL.test(value);

const notShowable = () => Object.assign(new Error('This picture is too large to be shown.'), { status: 413 });

/** Four letters of a data URL make three bytes. */
const PIECE_LETTERS = 2 ** 19;
const PIECE_BYTES = (PIECE_LETTERS / 4) * 3;

/** How much of the records' file photos and videos may fill: all together, and those of one phone. */
const SHARE = { all: 2 / 3, phone: 1 / 6 };

/** Whose a photo or video is. */
export interface MediaOwner {
  deviceId?: string | null;
  network?: string;
}

/**
 * Photos and videos come inside the JSON of a report; here they get an address of their own. They are kept in pieces,
 * so that nobody who watches one holds the whole of it in memory.
 */
export function storeMedia(records: Records, value: unknown, { deviceId = null, network }: MediaOwner = {}): string | null {
  const found = typeof value === 'string' ? DATA_URL.exec(value) : null;
  if (!found) return null;
  const id = randomUUID();
  const addPiece = records.prepare('INSERT INTO media_pieces (media_id, number, bytes) VALUES (?, ?, ?)');
  let size = 0;
  for (let at = found[0].length, number = 0; at < (value as string).length; at += PIECE_LETTERS, number++) {
    const letters = (value as string).slice(at, at + PIECE_LETTERS);
    const bytes = Buffer.from(letters, 'base64');
    // Signs that stand for nothing would push what tells the size into the next piece.
    const isWhole = bytes.length >= (letters.length / 4) * 3 - 3;
    if (!number && found[1]!.startsWith('image/') && !(isWhole && isShowable(bytes))) throw notShowable();
    addPiece.run(id, number, bytes);
    size += bytes.length;
  }
  records
    .prepare('INSERT INTO media_files (id, type, size, device_id, network, created_at) VALUES (?, ?, ?, ?, ?, ?)')
    .run(id, found[1], size, deviceId, network ?? null, Date.now());
  const held = records
    .prepare<object, { all: number; phone: number; network: number }>(`
      SELECT TOTAL(size) AS "all", TOTAL(size) FILTER (WHERE device_id IS @deviceId) AS phone,
        TOTAL(size) FILTER (WHERE network = @network) AS network FROM media_files`)
    .get({ deviceId, network: network ?? null })!;
  const room = largestFile(records);
  // What a network holds must fit into what it leaves free: the next one always finds room.
  if (held.phone > SHARE.phone * room || held.network > SHARE.all * room - held.all) throw noRoom();
  return ADDRESS + id;
}

/** Takes addresses as `storeMedia` gave them; others are left alone. */
export function deleteMedia(records: Records, addresses: unknown[]): void {
  const drops = ['media_pieces WHERE media_id', 'media_files WHERE id'].map((which) => records.prepare(`DELETE FROM ${which} = ?`));
  for (const address of addresses) if (typeof address === 'string') for (const drop of drops) drop.run(address.split('/').pop());
}

export function mediaEndpoints(app: Express, records: Records): void {
  cutWholeMedia(records, PIECE_BYTES);
  const find = records.prepare<[string], { type: string; size: number }>('SELECT type, size FROM media_files WHERE id = ?');
  const findPiece = records.prepare<[string, number], { bytes: Buffer }>('SELECT bytes FROM media_pieces WHERE media_id = ? AND number = ?');

  /** From one byte to another, both included. */
  function* bytesOf(id: string, start: number, end: number) {
    for (let number = Math.floor(start / PIECE_BYTES); number * PIECE_BYTES <= end; number++) {
      const piece = findPiece.get(id, number);
      // Removed while somebody watched it.
      if (!piece) throw new Error('gone');
      const first = number * PIECE_BYTES;
      yield piece.bytes.subarray(Math.max(0, start - first), end + 1 - first);
    }
  }

  app.get(`${ADDRESS}:id`, async (request, response) => {
    const { id } = request.params;
    const media = find.get(id);
    if (!media) return void response.status(404).json({ ok: false, error: 'not_found' });
    response.set({
      'Content-Type': media.type,
      'X-Content-Type-Options': 'nosniff',
      'Accept-Ranges': 'bytes',
      'Cache-Control': 'private, max-age=86400',
    });
    const ranges = request.range(media.size);
    if (ranges === -1) return void response.status(416).set('Content-Range', `bytes */${media.size}`).end();
    const [range] = Array.isArray(ranges) && ranges.length === 1 ? ranges : [];
    const { start, end } = range ?? { start: 0, end: media.size - 1 };
    if (range) response.status(206).set('Content-Range', `bytes ${start}-${end}/${media.size}`);
    response.set('Content-Length', String(end + 1 - start));
    if (request.method === 'HEAD') return void response.end();
    // Who leaves in the middle has seen enough.
    await pipeline(Readable.from(bytesOf(id, start, end), { objectMode: false }), response).catch(() => response.destroy());
  });
}
