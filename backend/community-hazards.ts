/*
 * Takes in reports of hazards, lists the active ones and counts what drivers say about them. A
 * report is checked, stored as a row with its details as JSON, and read back through the same
 * function that shapes the lists. Nothing here deletes a row: whether a hazard is active is worked
 * out at each read from its last confirmation and its two counters, which the confirm and dismiss
 * endpoints move.
 */
import { randomUUID } from 'node:crypto';
import type { Express } from 'express';
import { distanceBetween, type LatLng } from '../lib/geo.ts';
import type { Records } from './database.ts';
import { type Fields, readFields, readNumber, readPosition, readText } from './input.ts';
import { storeMedia } from './media.ts';
import { feedReactions } from './social/reactions.ts';
import { nearestRoad } from './world/network.ts';

/** A hazard that nobody confirms is gone after this time. */
const LASTS_MS = 6 * 3_600_000;
/** Two reports of one kind this near to each other mean the same thing. */
const SAME_HAZARD_M = 120;
/**
 * Caps the query as well as the limit that a caller of the feed may ask for.
 */
const MOST_LISTED = 1000;

/**
 * A row as SQLite returns it: fields is JSON text, both times are in ms, and lat and lng are null
 * for a report without a readable position.
 */
interface HazardRow {
  id: string;
  type: string;
  lat: number | null;
  lng: number | null;
  fields: string;
  confirmations: number;
  dismissals: number;
  reported_at: number;
  confirmed_at: number;
}

/** Hazards that drivers report to each other. */
export function hazardEndpoints(app: Express, records: Records): void {
  const insert = records.prepare(`
    INSERT INTO hazards (id, type, lat, lng, fields, device_id, dismissed, reported_at, confirmed_at)
    VALUES (@id, @type, @lat, @lng, @fields, @deviceId, @dismissed, @now, @now)`);
  // Dismissals have to lead by two: an unconfirmed hazard disappears with the second one, and one
  // with three confirmations with the fifth.
  const findActive = records.prepare<[number, number], HazardRow>(`
    SELECT * FROM hazards
    WHERE dismissed = 0 AND confirmed_at > ? AND dismissals < confirmations + 2
    ORDER BY reported_at DESC LIMIT ?`);
  const find = records.prepare<[string], HazardRow>('SELECT * FROM hazards WHERE id = ?');
  const reactions = feedReactions(records);
  const active = () => findActive.all(Date.now() - LASTS_MS, MOST_LISTED);

  // The Eye files its own reports at an address of its own.
  app.post(['/api/korvel-tambo/community-hazards', '/api/korvel-tambo/korvel-eye/hazards/community'], (request, response) => {
    const report = readFields(request.body);
    const type = readText(report.type ?? report.hazardType, 60);
    if (!type) {
      response.status(400).json({ ok: false, error: 'type_required', detail: 'The report names no kind of hazard.' });
      return;
    }
    const at = readPosition(report);
    // Such a report is still stored, but with dismissed = 1, which keeps it off the lists. It
    // therefore needs no evidence and may repeat a known hazard.
    const isDismissed = report.status === 'dismissed_by_driver';
    const image = storableMedia([report.evidenceImage, report.evidenceImageUrl, report.evidence], 'data:image/');
    const video = storableMedia([report.evidenceVideo, report.evidenceVideoUrl, report.evidence], 'data:video/');
    // The Eye reports what it saw itself and sends no picture.
    if (!isDismissed && report.source !== 'korvel_eye' && !image && !video) {
      // This refusal and the next one go out with status 200, unlike the missing type above, so
      // callers have to look at ok.
      response.json({ ok: false, error: 'evidence_required', detail: 'A report needs a photo or a video.' });
      return;
    }
    // Only active hazards count, so the same spot can be reported again once the old one has run
    // out. Without a position nothing is compared.
    const isKnown = at && active().some((hazard) => hazard.type === type && metresTo(hazard, at) < SAME_HAZARD_M);
    if (isKnown && !isDismissed) {
      response.json({ ok: false, error: 'duplicate_hazard_claim', detail: 'This hazard is already on the map.' });
      return;
    }
    const id = randomUUID();
    // Media is stored only here, after the refusals, so a rejected report leaves none behind. The
    // road's name comes from the position, not from the phone.
    const fields: Fields = {
      ...textsOf(report),
      hazardTags: Array.isArray(report.hazardTags) ? report.hazardTags.filter((tag) => readText(tag, 60)) : [],
      headingDeg: readNumber(report.heading ?? report.headingDeg, 0, 360),
      speedMph: readNumber(report.speedMph, 0, 300),
      confidence: readNumber(report.confidence, 0, 100) ?? 0.8,
      roadName: at ? (nearestRoad(at, null)?.edge.road.name ?? '') : '',
      imageUrl: storeMedia(records, image),
      videoUrl: storeMedia(records, video),
    };
    insert.run({
      id,
      type,
      lat: at?.lat ?? null,
      lng: at?.lng ?? null,
      fields: JSON.stringify(fields),
      deviceId: readText(report.deviceId),
      dismissed: Number(isDismissed),
      now: Date.now(),
    });
    // Read back rather than built from the request, so that the answer has the counters, which the
    // insert leaves to the table.
    response.json({ ok: true, hazardId: id, report: listed(find.get(id)!) });
  });

  app.get('/api/korvel-tambo/community-hazards', (_request, response) => {
    response.json({ ok: true, results: active().map((hazard) => listed(hazard)) });
  });

  app.get('/api/korvel-tambo/hazards/feed', (request, response) => {
    const at = readPosition(request.query);
    const radius = readNumber(request.query.radius, 0) ?? 1500;
    const limit = Math.floor(readNumber(request.query.limit, 1, MOST_LISTED) ?? 100);
    // With a position the nearest come first, and hazards without one drop out of a finite radius
    // because they are infinitely far. Without a position the query's order stays, latest first.
    // The cut to the limit has to follow the sorting, or near hazards could be lost.
    const hazards = at
      ? active()
          .map((hazard) => ({ hazard, metres: metresTo(hazard, at) }))
          .filter(({ metres }) => metres <= radius)
          .sort((a, b) => a.metres - b.metres)
          .map(({ hazard, metres }) => ({ ...listed(hazard), _distM: Math.round(metres), distanceMeters: Math.round(metres) }))
      : active().map((hazard) => listed(hazard));
    // Reactions are looked up after the cut, so only for hazards that are sent. Their dislikes
    // replace the row's own dismissals in this answer, while the query above goes by the row's.
    const results = hazards.slice(0, limit).map((hazard) => {
      const { likes, dislikes, commentCount } = reactions.on('hazard_report', hazard.hazardId);
      const { imageUrl, videoUrl } = hazard as Fields;
      const media = { mediaImageUrl: imageUrl, mediaVideoUrl: videoUrl, mediaType: videoUrl && !imageUrl ? 'video' : 'image' };
      return { ...hazard, ...media, likes, dismissals: dislikes, comments: commentCount };
    });
    response.json({ ok: true, results });
  });

  // Confirming also renews the time, which gives the hazard another six hours. Dismissing leaves
  // the time alone.
  const confirm = records.prepare('UPDATE hazards SET confirmations = confirmations + 1, confirmed_at = ? WHERE id = ?');
  const dismiss = records.prepare('UPDATE hazards SET dismissals = dismissals + 1 WHERE id = ?');
  app.post('/api/korvel-tambo/community-hazards/:id/confirm', (request, response) => {
    // The number of rows updated: 0 means that no hazard has this id.
    const { changes } = confirm.run(Date.now(), request.params.id);
    response.json(changes ? { ok: true } : { ok: false, error: 'not_found' });
  });
  app.post('/api/korvel-tambo/community-hazards/:id/dismiss', (request, response) => {
    const { changes } = dismiss.run(request.params.id);
    response.json(changes ? { ok: true } : { ok: false, error: 'not_found' });
  });
}

/**
 * The first entry that holds data of this kind. A link or any other text gives null and so doesn't
 * count as evidence.
 */
function storableMedia(evidence: unknown[], kind: string): string | null {
  const found = evidence.find((value) => typeof value === 'string' && value.startsWith(kind));
  return (found as string | undefined) ?? null;
}

const TEXTS = ['label', 'detail', 'description', 'note', 'transcript', 'source', 'severity'] as const;

/**
 * Texts that are missing or unreadable become empty, so each name in the list is there in the
 * stored fields.
 */
function textsOf(report: Fields): Fields {
  return Object.fromEntries(TEXTS.map((name) => [name, readText(report[name], 2000) ?? '']));
}

function metresTo({ lat, lng }: HazardRow, at: LatLng): number {
  return lat === null || lng === null ? Number.POSITIVE_INFINITY : distanceBetween(lat, lng, at.lat, at.lng);
}

/** A hazard as other drivers see it: nothing in it tells who reported it. */
function listed({ id, type, lat, lng, fields, confirmations, dismissals, reported_at, confirmed_at }: HazardRow): Fields & { hazardId: string } {
  const reportedAt = new Date(reported_at).toISOString();
  // The stored fields come first, so that the columns win where names collide. The query also
  // fetches device_id: spreading the whole row here would give the reporter away. As confirmed_at
  // starts out as the time of the report, lastConfirmedAt stays null until somebody has confirmed.
  return {
    ...(JSON.parse(fields) as Fields),
    id,
    hazardId: id,
    type,
    hazardType: type,
    lat,
    lng,
    status: 'active',
    confirmations,
    dismissals,
    createdAt: reportedAt,
    firstReportedAt: reportedAt,
    lastConfirmedAt: confirmations ? new Date(confirmed_at).toISOString() : null,
  };
}
