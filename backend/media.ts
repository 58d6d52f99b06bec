import { randomUUID } from 'node:crypto';
import type { Express } from 'express';
import type { Records } from './database.ts';

const DATA_URL = /^data:((?:image\/(?:jpeg|png|webp))|(?:video\/(?:webm|mp4|quicktime)))(?:;[^,]*)?;base64,/;

/** Photos and videos come inside the JSON of a report; here they get an address of their own. */
export function storeMedia(records: Records, value: unknown): string | null {
  const found = typeof value === 'string' ? DATA_URL.exec(value) : null;
  if (!found) return null;
  const id = randomUUID();
  const bytes = Buffer.from((value as string).slice(found[0].length), 'base64');
  records.prepare('INSERT INTO media (id, type, bytes) VALUES (?, ?, ?)').run(id, found[1], bytes);
  return `/api/korvel-tambo/media/${id}`;
}

/** Takes addresses as `storeMedia` gave them; others are left alone. */
export function deleteMedia(records: Records, addresses: unknown[]): void {
  const drop = records.prepare('DELETE FROM media WHERE id = ?');
  for (const address of addresses) if (typeof address === 'string') drop.run(address.split('/').pop());
}

export function mediaEndpoints(app: Express, records: Records): void {
  const find = records.prepare<[string], { type: string; bytes: Buffer }>('SELECT type, bytes FROM media WHERE id = ?');
  app.get('/api/korvel-tambo/media/:id', (request, response) => {
    const media = find.get(request.params.id);
    if (!media) {
      response.status(404).json({ ok: false, error: 'not_found' });
      return;
    }
    response.set({ 'Content-Type': media.type, 'X-Content-Type-Options': 'nosniff' }).end(media.bytes);
  });
}
