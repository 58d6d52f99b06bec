/*
 * Turns what a phone posts from the road into rows of the posts table. Both endpoints run the same
 * handler and differ only in the kind they store and in the name under which the answer gives the
 * new id. Media goes through storeMedia, and the row's JSON keeps what that returned beside the
 * caption and the position.
 */
import { randomUUID } from 'node:crypto';
import type { Express, Request, Response } from 'express';
import type { Records } from './database.ts';
import { readFields, readNumber, readPosition, readText } from './input.ts';
import { storeMedia } from './media.ts';

/** What drivers record on the road: private captures, and posts for the road feed. */
export function captureEndpoints(app: Express, records: Records): void {
  const insert = records.prepare('INSERT INTO posts (id, kind, device_id, fields, created_at) VALUES (?, ?, ?, ?, ?)');

  const store = (kind: 'capture' | 'ride', idName: string) => (request: Request, response: Response) => {
    const sent = readFields(request.body);
    const deviceId = readText(sent.deviceId ?? sent.ownerId);
    const caption = readText(sent.caption, 2000) ?? '';
    // Anything but a string becomes empty, so that startsWith can run on it. The prefix decides
    // what an entry is, not its name: a video sent as mediaImage ends up in videoUrl. The first of
    // each kind wins.
    const media = [sent.mediaImage, sent.mediaVideo, sent.media].map((value) => (typeof value === 'string' ? value : ''));
    const imageUrl = storeMedia(records, media.find((value) => value.startsWith('data:image/')));
    const videoUrl = storeMedia(records, media.find((value) => value.startsWith('data:video/')));
    if (!deviceId) return void response.status(400).json({ ok: false, error: 'device_required' });
    if (!caption && !imageUrl && !videoUrl) return void response.status(400).json({ ok: false, error: 'nothing_to_keep' });

    const at = readPosition(sent);
    // The exact place of a post is only for others when the driver agreed.
    const destination = sent.destinationEnabled === true ? readPosition({ lat: sent.destinationLat, lng: sent.destinationLng }) : null;
    // The nulls keep their keys in the JSON, which would drop undefined. Consent without readable
    // coordinates is stored as destinationEnabled false, with an empty label.
    const fields = {
      caption,
      imageUrl,
      videoUrl,
      lat: at?.lat ?? null,
      lng: at?.lng ?? null,
      heading: readNumber(sent.heading, 0, 360),
      displayName: readText(sent.korvelTamboDisplayName, 60) ?? '',
      destinationEnabled: destination !== null,
      destinationLat: destination?.lat ?? null,
      destinationLng: destination?.lng ?? null,
      destinationLabel: destination ? (readText(sent.destinationLabel) ?? caption) : '',
    };
    const id = randomUUID();
    insert.run(id, kind, deviceId, JSON.stringify(fields), Date.now());
    response.json({ ok: true, [idName]: id });
  };
  app.post('/api/korvel-tambo/captures', store('capture', 'captureId'));
  app.post('/api/korvel-tambo/ride-posts', store('ride', 'postId'));
}
