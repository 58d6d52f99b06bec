import { randomUUID } from 'node:crypto';
import type { Express, Request, Response } from 'express';
import { angleBetween, bearingBetween } from '../../lib/geo.ts';
import { isSaidByEye } from '../../lib/hazards/eye-words.ts';
import { lastsMs } from '../../lib/hazards/kinds.ts';
import { KNOWN_HAZARD, KNOWN_HAZARD_TOLD } from '../../lib/known-hazard.ts';
import { drivenBefore, drivenOnEarlierDay } from '../account/driver-stats.ts';
import type { Records } from '../database.ts';
import { driverRecords } from '../drivers.ts';
import { type Fields, readChangeTime, readFields, readNumber, readPosition, readText } from '../input.ts';
import { timeIn } from '../list-times.ts';
import { storedMedia, storeMedia } from '../media/stored-media.ts';
import { ifThereIsRoom, networkOf, sharedRoom } from '../room.ts';
import { feedReactions } from '../social/reactions.ts';
import { soon } from '../soon.ts';
import type { Streets } from '../streets.ts';
import { forgetHazards, type HazardRow, latestReports, reportsAround, reportsOf, sharedOut, sightOf } from './living-hazards.ts';
import { reportWeight } from './report-weight.ts';

const MOST_LISTED = 200;
const MOST_NEARBY = 20;
const AHEAD_DEG = 90;
/** Each map page loads those of a whole town. */
const LONGEST_TEXT = 280;
const MOST_TAGS = 8;
/** What a phone can load while its driver goes past: letters of a data URL. */
const SMALL_PICTURE = 400_000;
/** What a report is worth that nobody has voted on, and how many votes outweigh that. */
const FIRST_TRUST = 0.7;
const FIRST_WEIGHT = 2;
/** What is lost of that by the end of its time. */
const FADED = 0.5;
/** The source of what the Eye reports by itself. */
const EYE = 'korvel_eye';
/** An id that only one phone can have made up. */
const UUID = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/;

/** Hazards that drivers report to each other. */
export function hazardEndpoints(app: Express, records: Records, streets: Streets): void {
  const drivers = driverRecords(records);
  const reactions = feedReactions(records);
  const keepFor = sharedRoom(records);
  const stored = storedMedia(records);
  const insert = records.prepare(`
    INSERT INTO hazards (id, type, lat, lng, fields, device_id, network, dismissed, reported_at, confirmed_at, gone_at)
    VALUES (@id, @type, @lat, @lng, @fields, @deviceId, @network, @dismissed, @reportedAt, @now, @goneAt)`);
  const timeOfReport = timeIn(records, 'feed');
  const activeAround = reportsAround(records);
  const allOf = reportsOf(records);
  const latest = latestReports(records, 5 * MOST_LISTED);
  const forgetGone = forgetHazards(records);
  const weightOf = reportWeight(records);
  const find = records.prepare<[string], HazardRow>('SELECT * FROM hazards WHERE id = ?');
  // Reactions to a post are found by its id, and everybody knows that.
  const isTaken = records.prepare<{ id: string }>('SELECT 1 FROM hazards WHERE id = @id UNION ALL SELECT 1 FROM posts WHERE id = @id');
  const hasDriven = drivenBefore(records);
  const isKnown = drivenOnEarlierDay(records);
  const findPlaced = records.prepare<[string], HazardRow>('SELECT * FROM hazards WHERE id = ? AND lat IS NOT NULL');
  const saveVote = records.prepare('INSERT OR REPLACE INTO hazard_votes (hazard_id, driver, network, agrees) VALUES (?, ?, ?, ?)');
  // Who invents drivers still speaks from one network; and who shares the reporter's saw no more than the report says.
  const countVotes = records.prepare(`
    UPDATE hazards SET
      confirmations = (SELECT COUNT(DISTINCT network) FROM hazard_votes WHERE hazard_id = id AND agrees = 1 AND network IS NOT hazards.network),
      dismissals = (SELECT COUNT(DISTINCT network) FROM hazard_votes WHERE hazard_id = id AND agrees = 0)
    WHERE id = ?`);
  const refresh = records.prepare('UPDATE hazards SET confirmed_at = MAX(confirmed_at, @at), gone_at = MAX(gone_at, @goneAt) WHERE id = @id');

  /** Each driver has one vote, and only who is known to drive has any. Answers why there is none. */
  function vote(request: Request, hazard: HazardRow, agrees: boolean): string | null {
    const driver = drivers.asking(request);
    if (driver && hazard.device_id === driver.owner) return 'own_report';
    if (!driver || !(agrees ? hasDriven(driver) : isKnown(driver))) return 'drive_first';
    keepFor(request, () => {
      // A newcomer's word keeps a warning, and no more: any machine can have two addresses, and what is confirmed is said aloud.
      if (isKnown(driver)) {
        saveVote.run(hazard.id, driver.id, networkOf(request), Number(agrees));
        countVotes.run(hazard.id);
      }
      // A phone without a connection votes later.
      const seenAt = readChangeTime(request.body);
      if (agrees) refresh.run({ id: hazard.id, at: seenAt, goneAt: seenAt + lastsMs(hazard.type) });
    });
    return null;
  }

  const voting = (agrees: boolean) => (request: Request<{ id: string }>, response: Response) => {
    const hazard = findPlaced.get(request.params.id);
    const error = hazard ? vote(request, hazard, agrees) : 'not_found';
    // The driver was told of one report and means the hazard.
    if (hazard && !error) for (const same of allOf(sightOf(hazard))) vote(request, same, agrees);
    response.json(error ? { ok: false, error } : { ok: true });
  };
  for (const reports of ['community-hazards', 'reports']) {
    app.post(`/api/korvel-tambo/${reports}/:id/confirm`, voting(true));
    app.post(`/api/korvel-tambo/${reports}/:id/dismiss`, voting(false));
  }

  // The Eye files its own reports at an address of its own.
  app.post(['/api/korvel-tambo/community-hazards', '/api/korvel-tambo/korvel-eye/hazards/community'], async (request, response) => {
    const report = readFields(request.body);
    const at = readPosition(report);
    // First of all: from here on nobody else's report may come between.
    const road = at && (await soon(streets.roadAt(at, null)));
    const type = readText(report.type ?? report.hazardType, 60);
    if (!type) {
      response.status(400).json({ ok: false, error: 'type_required', detail: 'The report names no kind of hazard.' });
      return;
    }
    const deviceId = drivers.asking(request)?.owner ?? null;
    const clientId = readText(report.clientId);
    const sent = clientId ? find.get(clientId) : undefined;
    // Sent again by a phone that didn't hear that it arrived.
    if (sent && sent.device_id === deviceId) return void response.json({ ok: true, hazardId: sent.id, report: listed(sent) });
    const id = clientId && UUID.test(clientId) && !isTaken.get({ id: clientId }) ? clientId : randomUUID();
    const reporter = { deviceId, network: networkOf(request) };
    // A report may have waited for a connection: it is as old as the driver's word.
    const now = readChangeTime(report);
    const reportedAt = now + Math.max(0, timeOfReport() - Date.now());
    const keep = (hazard: object) =>
      keepFor(request, () => insert.run({ id, type, ...hazard, ...reporter, reportedAt, now, goneAt: now + lastsMs(type) }));
    if (report.status === 'dismissed_by_driver') {
      // Nobody looks at what wasn't there. With a place it would count among the network's warnings, and end one of them.
      keep({ lat: null, lng: null, fields: '{}', dismissed: 1 });
      return void response.json({ ok: true, hazardId: id });
    }
    if (!at) {
      response.json({ ok: false, error: 'place_required', detail: 'The report does not say where it was.' });
      return;
    }
    const image = storableMedia([report.evidenceImage, report.evidenceImageUrl, report.evidence], 'data:image/');
    const video = storableMedia([report.evidenceVideo, report.evidenceVideoUrl, report.evidence], 'data:video/');
    // The Eye reports what it saw itself and sends no picture.
    if (report.source !== EYE && !image && !video) {
      response.json({ ok: false, error: 'evidence_required', detail: 'A report needs a photo or a video.' });
      return;
    }
    const small = [report.evidenceSmall, image].find((picture) => typeof picture === 'string' && picture.length <= SMALL_PICTURE);
    const headingDeg = readNumber(report.heading ?? report.headingDeg, 0, 360);
    for (const known of allOf({ ...at, type, headingDeg })) {
      if (vote(request, known, true) === 'own_report') {
        response.json({ ok: false, error: KNOWN_HAZARD, detail: KNOWN_HAZARD_TOLD });
        return;
      }
      const hazard = find.get(known.id)!;
      // Confirmed, it counts as this driver's report, too. What nobody else confirms may go with other reports of whoever
      // made it, so this one has to stand for itself then.
      if (hazard.confirmations > 0) return void response.json({ ok: true, hazardId: hazard.id, report: listed(hazard) });
    }
    const fields: Fields = {
      ...textsOf(report),
      weight: weightOf(drivers.asking(request), reporter.network, at),
      hazardTags: Array.isArray(report.hazardTags) ? report.hazardTags.filter((tag) => readText(tag, 60)).slice(0, MOST_TAGS) : [],
      headingDeg,
      speedMph: readNumber(report.speedMph, 0, 300),
      roadName: road?.name ?? '',
    };
    records.transaction(() => {
      forgetGone(reporter.network);
      // Whoever fills the room for photos takes no warning away.
      const store = (media: unknown) => ifThereIsRoom(() => records.transaction(() => storeMedia(records, media, reporter))());
      const imageUrl = store(image);
      const smallImageUrl = small === image ? imageUrl : store(small);
      const videoUrl = store(video);
      keep({ ...at, fields: JSON.stringify({ ...fields, imageUrl, smallImageUrl, videoUrl }), dismissed: 0 });
    })();
    response.json({ ok: true, hazardId: id, report: listed(find.get(id)!) });
  });

  const withReactions = (hazard: ReturnType<typeof listed>) => {
    const { likes, dislikes, commentCount } = reactions.on('hazard_report', hazard.hazardId);
    const [imageUrl, videoUrl] = [stored(hazard.imageUrl), stored(hazard.videoUrl)];
    // Cards show the small copy; a phone's whole photo takes a hundred times as long to load.
    const cardImage = stored(hazard.smallImageUrl) ?? imageUrl;
    const media = {
      imageUrl,
      videoUrl,
      mediaImageUrl: cardImage,
      mediaImageThumbnailUrl: cardImage,
      mediaVideoUrl: videoUrl,
      mediaType: videoUrl && !imageUrl ? 'video' : 'image',
    };
    return { ...hazard, ...media, likes, dismissals: dislikes, comments: commentCount };
  };

  /** Those around a position, or the latest of all. */
  const list = (request: Request, response: Response) => {
    const at = readPosition(request.query);
    const radius = readNumber(request.query.radius, 0, 100_000) ?? 1500;
    const limit = Math.floor(readNumber(request.query.limit, 1, MOST_LISTED) ?? MOST_LISTED);
    const results = at
      ? sharedOut(activeAround(at, radius), limit).map(({ hazard, metres }) => {
          const distance = Math.round(metres);
          return { ...listed(hazard), _distM: distance, distanceMeters: distance };
        })
      : sharedOut(latest(), limit)
          .sort((a, b) => b.hazard.reported_at - a.hazard.reported_at)
          .map(({ hazard }) => listed(hazard));
    response.json({ ok: true, results: results.map(withReactions) });
  };
  app.get('/api/korvel-tambo/community-hazards', list);
  app.get('/api/korvel-tambo/hazards/feed', list);

  // The one-page app asks under earlier names, and only for what lies ahead.
  app.get('/api/korvel-tambo/reports/nearby', (request, response) => {
    const at = readPosition(request.query);
    if (!at) return void response.status(400).json({ ok: false, error: 'invalid_position' });
    const heading = readNumber(request.query.headingDeg, 0, 360);
    const isAhead = ({ lat, lng }: HazardRow) =>
      heading === null || angleBetween(bearingBetween(at.lat, at.lng, lat!, lng!), heading) <= AHEAD_DEG;
    const around = activeAround(at, readNumber(request.query.radiusMeters, 0, 10_000) ?? 2000);
    const ahead = around.filter(({ hazard }) => isAhead(hazard));
    const reports = sharedOut(ahead, MOST_NEARBY).map(({ hazard, metres }) => {
      const { headingDeg, roadName: streetName, smallImageUrl, lastConfirmedAt, weight } = listed(hazard);
      const { id: _id, type, lat, lng } = hazard;
      return {
        _id,
        type,
        lat,
        lng,
        headingDeg,
        distanceMeters: Math.round(metres),
        streetName,
        lastConfirmedAt,
        weight,
        imageUrl: stored(smallImageUrl),
      };
    });
    response.json({ ok: true, reports });
  });
}

function storableMedia(evidence: unknown[], kind: string): string | null {
  const found = evidence.find((value) => typeof value === 'string' && value.startsWith(kind));
  return (found as string | undefined) ?? null;
}

const WORDS = ['label', 'detail', 'description', 'note'] as const;

function textsOf(report: Fields): Fields {
  const words = Object.fromEntries(WORDS.map((name) => [name, (readText(report[name], 2000) ?? '').slice(0, LONGEST_TEXT)]));
  const source = readText(report.source, 40) ?? '';
  // Others read its reports as the app's own words, so any that it doesn't say are a driver's.
  const isOthers = source === EYE && !Object.values(words).every(isSaidByEye);
  return { ...words, source: isOthers ? 'user' : source, severity: readText(report.severity, 40) ?? '' };
}

/** How sure it is that the hazard is still there, by what drivers who passed it say and how long ago the last of them saw it. */
export function confidenceOf(hazard: Pick<HazardRow, 'confirmations' | 'dismissals' | 'confirmed_at' | 'gone_at'>, now = Date.now()): number {
  const { confirmations, dismissals, confirmed_at, gone_at } = hazard;
  const trust = (FIRST_TRUST * FIRST_WEIGHT + confirmations) / (FIRST_WEIGHT + confirmations + dismissals);
  const age = Math.min(1, Math.max(0, (now - confirmed_at) / (gone_at - confirmed_at)));
  return Math.round(trust * (1 - age * FADED) * 100) / 100;
}

/** A hazard as other drivers see it: nothing in it tells who reported it. */
function listed(hazard: HazardRow): Fields & { hazardId: string } {
  const { id, type, lat, lng, fields, confirmations, dismissals, reported_at, confirmed_at } = hazard;
  const reportedAt = new Date(reported_at).toISOString();
  return {
    ...(JSON.parse(fields) as Fields),
    id,
    hazardId: id,
    type,
    hazardType: type,
    lat,
    lng,
    status: 'active',
    confidence: confidenceOf(hazard),
    confirmations,
    dismissals,
    createdAt: reportedAt,
    firstReportedAt: reportedAt,
    lastConfirmedAt: confirmations ? new Date(confirmed_at).toISOString() : null,
  };
}
