import { randomUUID } from 'node:crypto';
import type { Express, Request } from 'express';
import { isSaidByEye } from '../../lib/hazards/eye-words.ts';
import { lastsMs, type Sight } from '../../lib/hazards/kinds.ts';
import { KNOWN_HAZARD, KNOWN_HAZARD_TOLD } from '../../lib/known-hazard.ts';
import type { Records } from '../database.ts';
import { driverRecords } from '../drivers.ts';
import { type Fields, readChangeTime, readFields, readNumber, readPosition, readText } from '../input.ts';
import { timeIn } from '../list-times.ts';
import { storeMedia } from '../media/stored-media.ts';
import { ifThereIsRoom, networkOf, sharedRoom } from '../room.ts';
import { soon } from '../soon.ts';
import type { Streets } from '../streets.ts';
import type { Vote } from './hazard-votes.ts';
import { listed } from './listed-hazard.ts';
import { forgetHazards, type HazardRow, reportsOf } from './living-hazards.ts';
import { reportWeight } from './report-weight.ts';

const LONGEST_TEXT = 280;
const MOST_TAGS = 8;
/** What a phone can load while its driver goes past: letters of a data URL. */
const SMALL_PICTURE = 400_000;
/** The source of what the Eye reports by itself. */
const EYE = 'korvel_eye';
/** An id that only one phone can have made up. */
const UUID = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/;

/** Takes what drivers and the Eye report. */
export function hazardReports(app: Express, records: Records, streets: Streets, vote: Vote): void {
  const drivers = driverRecords(records);
  const keepFor = sharedRoom(records);
  const insert = records.prepare(`
    INSERT INTO hazards (id, type, lat, lng, fields, device_id, network, dismissed, reported_at, confirmed_at, gone_at)
    VALUES (@id, @type, @lat, @lng, @fields, @deviceId, @network, @dismissed, @reportedAt, @now, @goneAt)`);
  const timeOfReport = timeIn(records, 'feed');
  const allOf = reportsOf(records);
  const forgetGone = forgetHazards(records);
  const weightOf = reportWeight(records);
  const find = records.prepare<[string], HazardRow>('SELECT * FROM hazards WHERE id = ?');
  // Reactions to a post are found by its id, and everybody knows that.
  const isTaken = records.prepare<{ id: string }>('SELECT 1 FROM hazards WHERE id = @id UNION ALL SELECT 1 FROM posts WHERE id = @id');

  /** Who reports what others have reported confirms it. Answers which hazard needs no report of this driver any more. */
  function confirmKnown(request: Request, sight: Sight): HazardRow | 'own_report' | null {
    for (const known of allOf(sight)) {
      if (vote(request, known, true) === 'own_report') return 'own_report';
      const hazard = find.get(known.id)!;
      // Confirmed, it counts as this driver's report, too. What nobody else confirms may go with other reports of whoever
      // made it, so this one has to stand for itself then.
      if (hazard.confirmations > 0) return hazard;
    }
    return null;
  }

  /** Whoever fills the room for photos takes no warning away. */
  function storeEvidence({ image, small, video }: Evidence, reporter: Parameters<typeof storeMedia>[2]): Fields {
    const store = (media: unknown) => ifThereIsRoom(() => records.transaction(() => storeMedia(records, media, reporter))());
    const imageUrl = store(image);
    return { imageUrl, smallImageUrl: small === image ? imageUrl : store(small), videoUrl: store(video) };
  }

  // The Eye files its own reports at an address of its own.
  app.post(['/api/korvel-tambo/community-hazards', '/api/korvel-tambo/korvel-eye/hazards/community'], async (request, response) => {
    const report = readFields(request.body);
    const at = readPosition(report);
    // First of all: from here on nobody else's report may come between.
    const road = at && (await soon(streets.roadAt(at, null)));
    const type = readText(report.type ?? report.hazardType, 60);
    if (!type) {
      response.status(400).json({ ok: false, error: 'type_required', detail: "The report doesn't say what kind of hazard it is." });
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
      response.json({ ok: false, error: 'place_required', detail: "The report doesn't say where it was." });
      return;
    }
    const evidence = evidenceOf(report);
    // The Eye reports what it saw itself and sends no picture.
    if (report.source !== EYE && !evidence.image && !evidence.video) {
      response.json({ ok: false, error: 'evidence_required', detail: 'A report needs a photo or a video.' });
      return;
    }
    const headingDeg = readNumber(report.heading ?? report.headingDeg, 0, 360);
    const known = confirmKnown(request, { ...at, type, headingDeg });
    if (known === 'own_report') {
      response.json({ ok: false, error: KNOWN_HAZARD, detail: KNOWN_HAZARD_TOLD });
      return;
    }
    if (known) return void response.json({ ok: true, hazardId: known.id, report: listed(known) });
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
      keep({ ...at, fields: JSON.stringify({ ...fields, ...storeEvidence(evidence, reporter) }), dismissed: 0 });
    })();
    response.json({ ok: true, hazardId: id, report: listed(find.get(id)!) });
  });
}

interface Evidence {
  image: string | null;
  /** The picture that others load on the road, where there is one of that size. */
  small: unknown;
  video: string | null;
}

function evidenceOf(report: Fields): Evidence {
  const image = storableMedia([report.evidenceImage, report.evidenceImageUrl, report.evidence], 'data:image/');
  const video = storableMedia([report.evidenceVideo, report.evidenceVideoUrl, report.evidence], 'data:video/');
  const small = [report.evidenceSmall, image].find((picture) => typeof picture === 'string' && picture.length <= SMALL_PICTURE);
  return { image, small, video };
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
