/*
 * Answers GET requests for active hazard reports, around a position or the latest of all. Rows
 * pass through sharedOut, which merges reports of one hazard and caps their number, and then
 * through listed, which turns a row into what other drivers may see. Two paths share one handler
 * that adds reactions and media; the third needs a position, filters by heading and sends a
 * slimmer record.
 */
import type { Express, Request, Response } from 'express';
import { angleBetween, bearingBetween } from '../../lib/geo.ts';
import type { Records } from '../database.ts';
import { readNumber, readPosition } from '../input.ts';
import { storedMedia } from '../media/stored-media.ts';
import { feedReactions } from '../social/reactions.ts';
import { listed } from './listed-hazard.ts';
import { type HazardRow, latestReports, reportsAround, sharedOut } from './living-hazards.ts';

/** Each map page loads those of a whole town. */
const MOST_LISTED = 200;
const MOST_NEARBY = 20;
const AHEAD_DEG = 90;

/** What drivers hear and see of each other's hazards. */
export function hazardLists(app: Express, records: Records): void {
  const reactions = feedReactions(records);
  const stored = storedMedia(records);
  const activeAround = reportsAround(records);
  // Several reports may merge into one hazard, so 1000 rows are read to fill a list of 200 even at
  // five reports each.
  const latest = latestReports(records, 5 * MOST_LISTED);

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
    // The order of the spreads matters: dismissals replaces the vote count from listed with the
    // dislikes, while confidence still rests on the votes.
    return { ...hazard, ...media, likes, dismissals: dislikes, comments: commentCount };
  };

  /** Those around a position, or the latest of all. */
  const list = (request: Request, response: Response) => {
    const at = readPosition(request.query);
    const radius = readNumber(request.query.radius, 0, 100_000) ?? 1500;
    const limit = Math.floor(readNumber(request.query.limit, 1, MOST_LISTED) ?? MOST_LISTED);
    // sharedOut orders by turns of phones and networks, so results around a position aren't
    // strictly nearest first; the latest ones are sorted by time again.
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
    // Without a heading everything counts as ahead. With heading 0, a hazard at bearing 90 still
    // does and one at 91 doesn't.
    const isAhead = ({ lat, lng }: HazardRow) =>
      heading === null || angleBetween(bearingBetween(at.lat, at.lng, lat!, lng!), heading) <= AHEAD_DEG;
    const around = activeAround(at, readNumber(request.query.radiusMeters, 0, 10_000) ?? 2000);
    // Filtered before sharing out, or hazards behind the driver would use up some of the 20
    // places.
    const ahead = around.filter(({ hazard }) => isAhead(hazard));
    const reports = sharedOut(ahead, MOST_NEARBY).map(({ hazard, metres }) => {
      const { headingDeg, roadName: streetName, smallImageUrl, lastConfirmedAt, lastSeenAt, weight } = listed(hazard);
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
        lastSeenAt,
        weight,
        imageUrl: stored(smallImageUrl),
      };
    });
    response.json({ ok: true, reports });
  });
}
