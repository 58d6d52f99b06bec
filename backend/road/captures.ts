/*
 * Registers the endpoint that keeps a driver's own recording: a caption, a photo, a video or
 * several of these. A request is read and checked first, then looked up among those already kept,
 * and only then stored. The answer carries the id either way, so a phone can repeat a request with
 * the same clientId until it hears one.
 */
import { randomUUID } from 'node:crypto';
import type { Express } from 'express';
import type { Records } from '../database.ts';
import { owners } from '../drivers.ts';
import { readChangeTime, readDeviceId, readFields, readPosition, readText } from '../input.ts';
import { storeMedia } from '../media/stored-media.ts';
import { networkOf, sharedRoom } from '../room.ts';

/** What drivers record on the road for themselves. */
export function captureEndpoints(app: Express, records: Records): void {
  const keepFor = sharedRoom(records);
  const ownerOf = owners(records);
  const insert = records.prepare("INSERT INTO posts (id, kind, device_id, client_id, fields, created_at) VALUES (?, 'capture', ?, ?, ?, ?)");
  const findSent = records
    .prepare<[string, string], string>("SELECT id FROM posts WHERE kind = 'capture' AND device_id = ? AND client_id = ?")
    .pluck();

  app.post('/api/korvel-tambo/captures', (request, response) => {
    const sent = readFields(request.body);
    const deviceId = readDeviceId(request.get('X-Device-Id') ?? sent.deviceId ?? sent.ownerId);
    const caption = readText(sent.caption, 2000) ?? '';
    // Whichever field the page uses, the prefix of the data URL decides between photo and video;
    // what is not a string becomes empty and matches neither.
    const media = [sent.mediaImage, sent.mediaVideo, sent.media].map((value) => (typeof value === 'string' ? value : ''));
    const image = media.find((value) => value.startsWith('data:image/'));
    const video = media.find((value) => value.startsWith('data:video/'));
    if (!deviceId) return void response.status(400).json({ ok: false, error: 'device_required' });
    if (!caption && !image && !video) return void response.status(400).json({ ok: false, error: 'nothing_to_keep' });

    const owner = ownerOf(deviceId);
    // The phone may not have heard that its first try arrived.
    const clientId = readText(sent.clientId);
    // The owner is part of the search, so a clientId that another owner has used finds nothing.
    // Without a clientId, each try is kept anew.
    const known = clientId && findSent.get(owner, clientId);
    if (known) return void response.json({ ok: true, captureId: known });

    const at = readPosition(sent);
    const id = randomUUID();
    const place = { lat: at?.lat ?? null, lng: at?.lng ?? null };
    // The media come first because their addresses go into the row; what they write to the
    // database is undone if the insert throws.
    records.transaction(() => {
      const [imageUrl, videoUrl] = [image, video].map((value) => storeMedia(records, value, { deviceId: owner, network: networkOf(request) }));
      keepFor(request, () => insert.run(id, owner, clientId, JSON.stringify({ caption, imageUrl, videoUrl, ...place }), readChangeTime(sent)));
    })();
    response.json({ ok: true, captureId: id });
  });
}
