import { randomUUID } from 'node:crypto';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { Express } from 'express';
import { EARLIER_DAY_MS, hadDriven } from '../account/driver-stats.ts';
import type { Records } from '../database.ts';
import { isShowable } from './picture-size.ts';
import { ifThereIsRoom, largestFile, LEAST_COUNTED, MEDIA_BYTES, noRoom, SHARE } from '../room.ts';
import { isPlayableVideo } from './video-size.ts';
import { cutWholeMedia } from './whole-media.ts';

const DATA_URL = /^data:((?:image\/(?:jpeg|png|webp))|(?:video\/(?:webm|mp4|quicktime)))(?:;[^,]{0,200})?;base64,/;
const ADDRESS = '/api/korvel-tambo/media/';

/** Whether a data URL holds a photo or video that phones can show. */
export const isPlayable = (value: string): boolean => DATA_URL.test(value);

/** Why no phone should get it, whatever it is called; null when it may. */
function refusalOf(type: string, bytes: Buffer): string | null {
  if (type.startsWith('video/')) return isPlayableVideo(bytes) ? null : 'Phones film up to 4K, and this video is larger or of another kind.';
  return isShowable(bytes) ? null : 'This picture is too large to be shown.';
}

const PIECE_BYTES = 393_216;

/** Nobody waits while a million tiny files go. */
const MOST_TAKEN_BACK = 1000;

/** Of the room for all. Whoever runs the server can still do something then. */
const WARN_AT = 3 / 4;

/** Whose a photo or video is. */
export interface MediaOwner {
  deviceId?: string | null;
  network?: string;
  /** Shown to everybody in a post, which may lose it; what somebody keeps stays. */
  isPosted?: boolean;
}

/**
 * Photos and videos come inside the JSON of a report; here they get an address of their own. They are kept in pieces,
 * so that nobody who watches one holds the whole of it in memory.
 */
export function storeMedia(records: Records, value: unknown, { deviceId = null, network, isPosted = false }: MediaOwner = {}): string | null {
  const found = typeof value === 'string' ? DATA_URL.exec(value) : null;
  if (!found) return null;
  const id = randomUUID();
  const addPiece = records.prepare('INSERT INTO media_pieces (media_id, number, bytes) VALUES (?, ?, ?)');
  const bytes = Buffer.from((value as string).slice(found[0].length), 'base64');
  const refusal = refusalOf(found[1]!, bytes);
  if (refusal) throw Object.assign(new Error(refusal), { status: 413 });
  for (let at = 0, number = 0; at < bytes.length; at += PIECE_BYTES, number++) addPiece.run(id, number, bytes.subarray(at, at + PIECE_BYTES));
  records
    .prepare('INSERT INTO media_files (id, type, size, device_id, network, is_posted, created_at, is_measured) VALUES (?, ?, ?, ?, ?, ?, ?, ?)')
    .run(id, found[1], bytes.length, deviceId, network ?? null, Number(isPosted), Date.now(), fineAs(found[1]!));
  const held = records
    .prepare<object, { all: number; phone: number; network: number }>(`
      SELECT ${MEDIA_BYTES} AS "all", ${MEDIA_BYTES} FILTER (WHERE device_id IS @deviceId) AS phone,
        ${MEDIA_BYTES} FILTER (WHERE network = @network) AS network FROM media_files`)
    .get({ deviceId, network: network ?? null })!;
  const room = largestFile(records);
  const most = SHARE.media * room;
  if (held.phone > SHARE.phone * room) throw noRoom();
  if (held.all > WARN_AT * most && held.all - Math.max(bytes.length, LEAST_COUNTED) <= WARN_AT * most) {
    const gigabytes = (most / 1e9).toFixed(1);
    console.warn(
      `[backend] photos and videos fill three quarters of their ${gigabytes} GB. Once these are full, the oldest posts lose theirs. GW_MEDIA_GB gives more.`,
    );
  }
  // What a network holds must fit into what it leaves free: the next one always finds room.
  if (held.network > most - held.all) makeRoom(records, { deviceId, held: held.network }, bytes.length, held.all - most);
  return ADDRESS + id;
}

interface StoredFile {
  address: string;
  size: number;
}

/**
 * Gets room from those who have filled it, and for known drivers also from the oldest posts, once all is full: nobody who has
 * never driven takes anything from a driver.
 */
function makeRoom(records: Records, asker: { deviceId: string | null; held: number }, bytes: number, missing: number): void {
  const drivenBy = { latest: Date.now() - EARLIER_DAY_MS };
  const freed = takeBack(records, ofStrangers(records, { ...asker, ...drivenBy }), bytes);
  if (freed >= bytes) return;
  const isKnown = records.prepare(`SELECT 1 WHERE ${hadDriven('@deviceId')}`).get({ deviceId: asker.deviceId, ...drivenBy });
  if (!isKnown) throw noRoom();
  if (missing <= freed) return;
  const posted = records.prepare<[], StoredFile>(`
    SELECT id AS address, size FROM media_files WHERE is_posted = 1 ORDER BY created_at, rowid LIMIT ${MOST_TAKEN_BACK}`);
  // After the limit was lowered, twice as much goes as comes, until it is reached.
  const gone = freed + takeBack(records, posted.all(), Math.min(missing, 2 * bytes) - freed);
  if (gone < Math.min(missing, bytes)) throw noRoom();
}

/**
 * What was stored by whoever has never driven, the oldest of the network that holds most: for a known driver in any case, for
 * others where it holds more than theirs.
 */
function ofStrangers(records: Records, asker: { deviceId: string | null; held: number; latest: number }): StoredFile[] {
  return records
    .prepare<object, StoredFile>(`
      WITH
        strange AS MATERIALIZED (SELECT * FROM media_files WHERE network IS NOT NULL AND NOT ${hadDriven('media_files.device_id')}),
        networks AS (SELECT network, ${MEDIA_BYTES} AS held FROM strange GROUP BY network)
      SELECT id AS address, size FROM strange JOIN networks USING (network)
      WHERE held > iif(${hadDriven('@deviceId')}, 0, @held) ORDER BY held DESC, created_at LIMIT ${MOST_TAKEN_BACK}`)
    .all(asker);
}

/** Deletes as many as it takes, and answers how many bytes they held. */
function takeBack(records: Records, files: StoredFile[], bytes: number): number {
  let freed = 0;
  const taken = files.filter(({ size }) => freed < bytes && (freed += size));
  deleteMedia(records, taken.map(({ address }) => address));
  return freed;
}

/** Takes addresses as `storeMedia` gave them; others are left alone. */
export function deleteMedia(records: Records, addresses: unknown[]): void {
  const drops = ['media_pieces WHERE media_id', 'media_files WHERE id'].map((which) => records.prepare(`DELETE FROM ${which} = ?`));
  for (const address of addresses) if (typeof address === 'string') for (const drop of drops) drop.run(idOf(address));
}

/** What measuring has shown. Anything else, such as pictures that were fine by earlier rules, is measured when it is next asked for. */
const REFUSED = 2;
const fineAs = (type: string) => (type.startsWith('video/') ? 1 : 3);

const idOf = (address: string) => address.slice(address.lastIndexOf('/') + 1);

/** Gives an address as long as there is something to show under it: photos may go before what they belong to. */
export function storedMedia(records: Records) {
  const find = records.prepare<[string]>(`SELECT 1 FROM media_files WHERE id = ? AND is_measured <> ${REFUSED}`);
  return (address: unknown): string | null => (typeof address === 'string' && find.get(idOf(address)) ? address : null);
}

export function mediaEndpoints(app: Express, records: Records): void {
  cutWholeMedia(records, PIECE_BYTES);
  const find = records.prepare<[string], { type: string; size: number; is_measured: number }>(
    'SELECT type, size, is_measured FROM media_files WHERE id = ?',
  );
  const noteMeasured = records.prepare('UPDATE media_files SET is_measured = ? WHERE id = ?');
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

  /**
   * Earlier versions took whatever was sent. The first who asks for it waits a moment longer. What harms phones is shown to
   * nobody any more, and kept: it may be a driver's own film.
   */
  const isShown = (id: string, { type, size, is_measured: known }: { type: string; size: number; is_measured: number }): boolean => {
    if (known === REFUSED || known === fineAs(type)) return known !== REFUSED;
    const isFine = refusalOf(type, Buffer.concat([...bytesOf(id, 0, size - 1)])) === null;
    ifThereIsRoom(() => noteMeasured.run(isFine ? fineAs(type) : REFUSED, id));
    return isFine;
  };

  app.get(`${ADDRESS}:id`, async (request, response) => {
    const { id } = request.params;
    const media = find.get(id);
    if (!media || !isShown(id, media)) return void response.status(404).json({ ok: false, error: 'not_found' });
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
