import express, { type Express } from 'express';
import type { Records } from '../database.ts';
import { readFields, readNumber } from '../input.ts';
import { operatorOnly } from '../operator.ts';

const PATHS = ['/api/korvel-tambo/recover-core', '/api/korvel-tambo/upload-core'];
/** Characters, and about as many bytes; today's core has half a million. */
const LONGEST_CORE = 10_000_000;
/** As JSON, a text may grow to twice its length. */
const readPiece = express.json({ limit: 2 * LONGEST_CORE });
const readForm = express.raw({ type: 'multipart/form-data', limit: LONGEST_CORE });
const MOST_PIECES = 1000;

/** Comes before everything that reads bodies: nobody but the operator may send one this large. */
export function guardCoreUploads(app: Express): void {
  app.use(PATHS, operatorOnly, readPiece, readForm);
}

/** Copies of the drive page's core that an operator sends in. The latest is kept for whoever repairs a server; no page gets it. */
export function coreUploadEndpoints(app: Express, records: Records): void {
  const keep = records.prepare('INSERT OR REPLACE INTO uploaded_core (id, bytes, uploaded_at) VALUES (1, ?, ?)');
  const store = (bytes: Buffer) => {
    keep.run(bytes, Date.now());
    return bytes.length;
  };
  /** Pieces of a copy that isn't whole yet. A cut may fall inside a character, so they are joined as they came. */
  let pieces: string[] = [];

  app.post('/api/korvel-tambo/recover-core', (request, response) => {
    const { data, chunk, total, append } = readFields(request.body);
    if (typeof data !== 'string' || !data) return void response.status(400).json({ ok: false, error: 'data_required' });
    if (total === undefined) return void response.json({ ok: true, bytes: store(Buffer.from(data)) });

    const last = readNumber(total, 1, MOST_PIECES);
    if (append !== true) pieces = [];
    if (last === null || chunk !== pieces.length) return void response.status(409).json({ ok: false, error: 'piece_out_of_order' });
    pieces.push(data);
    const text = pieces.join('');
    if (text.length > LONGEST_CORE) {
      pieces = [];
      return void response.status(413).json({ ok: false, error: 'too_large' });
    }
    if (pieces.length < last) return void response.json({ ok: true, bytes: Buffer.byteLength(text) });
    pieces = [];
    response.json({ ok: true, bytes: store(Buffer.from(text)) });
  });

  app.post('/api/korvel-tambo/upload-core', async (request, response) => {
    const file = await fileOf(request.body, request.get('Content-Type'));
    const said = file?.size ? `Saved: ${store(Buffer.from(await file.arrayBuffer()))} bytes` : 'Nothing saved: the form held no file.';
    response.status(file?.size ? 200 : 400).type('html').send(answerPage(said));
  });
}

async function fileOf(body: unknown, type = ''): Promise<File | null> {
  if (!Buffer.isBuffer(body)) return null;
  const form = await new Response(new Uint8Array(body), { headers: { 'Content-Type': type } }).formData().catch(() => null);
  const file = form?.get('corefile');
  return file instanceof File ? file : null;
}

const answerPage = (text: string) => `<!doctype html>
<meta name="viewport" content="width=device-width" />
<title>Upload KorvelTamboCore</title>
<body style="background: #050008; color: #fff; font: 20px system-ui; padding: 24px">${text}</body>`;
