import { distanceBetween, type LatLng } from '../../lib/geo.ts';
import { isUrgentName, kindOf, SAME_HAZARD_M, type Sight, tellsOf } from '../../lib/hazards/kinds.ts';
import { WEIGHT } from '../../lib/hazards/warnings.ts';
import type { Records } from '../database.ts';
import { deleteInPieces } from '../delete-in-pieces.ts';
import { type Fields, readNumber } from '../input.ts';
import { deleteMedia } from '../media/stored-media.ts';
import { feedReactions } from '../social/reactions.ts';
import { NEAR_PLACE, type NearPlace, nearPlace } from './near-place.ts';

/**
 * Ten for each of a hundred drivers whom their carrier gives one address. Beyond it, the oldest of whoever reports most are
 * forgotten, those of known drivers after all others, and last what others confirmed: that isn't only its reporter's any more.
 */
const MOST_OF_A_NETWORK = 1000;
/** With each new report. Whoever made it would wait for more. */
const MOST_FORGOTTEN = 500;

/** So many reports may tell of one hazard, on average. All would have to be compared with all. */
const MOST_ALIKE = 5;
/** Nobody hears of more than a few. */
const MOST_AROUND = 50;

export interface HazardRow {
  id: string;
  type: string;
  lat: number | null;
  lng: number | null;
  fields: string;
  device_id: string | null;
  network: string | null;
  /** Another network from which it was confirmed. */
  confirmer?: string | null;
  confirmations: number;
  dismissals: number;
  reported_at: number;
  confirmed_at: number;
  /** When anybody has seen it last, whichever report tells so. */
  seen_at?: number;
  /** Unless somebody confirms it by then. */
  gone_at: number;
}

/** The heading is read only where it matters. */
export const sightOf = ({ type, lat, lng, fields }: HazardRow): Sight => ({
  type,
  lat: lat!,
  lng: lng!,
  get headingDeg() {
    return readNumber((JSON.parse(fields) as Fields).headingDeg);
  },
});

const seenAt = ({ seen_at, confirmed_at }: HazardRow) => seen_at ?? confirmed_at;

const withOther = (hazard: HazardRow, other: HazardRow): HazardRow => ({
  ...hazard,
  type: isUrgentName(other.type) && !isUrgentName(hazard.type) ? other.type : hazard.type,
  seen_at: Math.max(seenAt(hazard), seenAt(other)),
});

/**
 * Leaves out what an earlier report of the list tells already. Where one of them has the name that takes over guidance, the
 * hazard goes by that, or a second report would make it less urgent.
 */
function onceEach<T extends { hazard: HazardRow }>(list: T[], most = Infinity): T[] {
  const told: T[] = [];
  for (const item of list) {
    if (told.length >= most) break;
    const seen = sightOf(item.hazard);
    const same = told.findIndex(({ hazard }) => tellsOf(sightOf(hazard), seen));
    if (same < 0) told.push(item);
    else told[same] = { ...told[same]!, hazard: withOther(told[same]!.hazard, item.hazard) };
  }
  return told;
}

const ACTIVE = 'lat IS NOT NULL AND dismissed = 0 AND gone_at > @now AND dismissals < confirmations + 2';

const WITH_CONFIRMER = `SELECT *, CASE WHEN confirmations > 0 THEN (
  SELECT network FROM hazard_votes WHERE hazard_id = id AND agrees = 1 AND network IS NOT hazards.network LIMIT 1) END AS confirmer FROM hazards`;

/** Gives the reports around a position, the nearest first. However many there are elsewhere, none is left out for them. */
export function reportsAround(records: Records) {
  const findNear = records.prepare<NearPlace & { now: number }, HazardRow>(`${WITH_CONFIRMER} WHERE ${NEAR_PLACE} AND ${ACTIVE}`);
  return (at: LatLng, radius: number) =>
    findNear
      .all({ ...nearPlace(at, radius), now: Date.now() })
      .map((hazard) => ({ hazard, metres: distanceBetween(hazard.lat!, hazard.lng!, at.lat, at.lng) }))
      .filter(({ metres }) => metres <= radius)
      .sort((a, b) => a.metres - b.metres);
}

/** Gives the hazards around a position, the nearest first; where there are very many, some of everybody's and of each kind. */
export function hazardsAround(records: Records) {
  const around = reportsAround(records);
  return (at: LatLng, radius: number) => sharedOut(around(at, radius), MOST_AROUND).sort((a, b) => a.metres - b.metres);
}

/** Gives all reports of what somebody sees. */
export function reportsOf(records: Records) {
  const around = reportsAround(records);
  return (seen: Sight): HazardRow[] => around(seen, SAME_HAZARD_M).flatMap(({ hazard }) => (tellsOf(sightOf(hazard), seen) ? [hazard] : []));
}

/** Gives what was reported last, wherever that is. */
export function latestReports(records: Records, most: number) {
  const find = records.prepare<object, HazardRow>(`${WITH_CONFIRMER} WHERE ${ACTIVE} ORDER BY reported_at DESC LIMIT ${most}`);
  return () => find.all({ now: Date.now() }).map((hazard) => ({ hazard }));
}

/**
 * Lists hazards, each once, so that nobody crowds others out, and nobody is left out while there is room: the first of
 * each phone come before anybody's second, and so do those of each network, whose phones may take any names. What another
 * network confirms may take a place of that one, or a liar could report what is true and have it left out with the lies.
 * Whoever has many networks still leaves a place to each kind: accidents by the dozen hide no ice.
 */
export function sharedOut<T extends { hazard: HazardRow }>(list: T[], most: number): T[] {
  const ofPhones = inTurns(list, ({ hazard }) => [`${hazard.network} ${hazard.device_id}`, hazard.confirmer]);
  const inOrder = inTurns(ofPhones, ({ hazard }) => [hazard.network, hazard.confirmer]);
  const places = new Map(inOrder.map(({ hazard }, place) => [hazard.id, place]));
  const ofKinds = inTurns(inOrder, ({ hazard }) => [kindOf(hazard.type)]);
  return onceEach(ofKinds.slice(0, MOST_ALIKE * most), most).sort((a, b) => places.get(a.hazard.id)! - places.get(b.hazard.id)!);
}

function inTurns<T>(list: T[], whose: (item: T) => [owner: string | null, other?: string | null]): T[] {
  const taken = new Map<string | null, number>();
  const turnOf = (who: string | null) => taken.get(who) ?? 0;
  return list
    .map((item) => {
      const [owner, other] = whose(item);
      const who = other && turnOf(other) < turnOf(owner) ? other : owner;
      const turn = turnOf(who);
      taken.set(who, turn + 1);
      return { item, turn };
    })
    .sort((a, b) => a.turn - b.turn)
    .map(({ item }) => item);
}

/** Of what is gone, only its reporter's figures stay: no place, no words, no pictures, and nothing that others said of it. */
export function forgetHazards(records: Records) {
  const count = records.prepare<[string], number>('SELECT COUNT(*) FROM hazards WHERE network = ? AND lat IS NOT NULL').pluck();
  const endOldest = records.prepare(`
    UPDATE hazards SET gone_at = 0 WHERE rowid IN (
      SELECT hazard FROM (
        SELECT rowid AS hazard, confirmations, fields ->> 'weight' = ${WEIGHT.known} AS is_known, confirmed_at,
          ROW_NUMBER() OVER (PARTITION BY device_id ORDER BY confirmed_at DESC) AS turn
        FROM hazards WHERE network = ? AND lat IS NOT NULL)
      ORDER BY confirmations DESC, is_known DESC, turn, confirmed_at DESC LIMIT -1 OFFSET ${MOST_OF_A_NETWORK - 1})`);
  const MEDIA = ['imageUrl', 'smallImageUrl', 'videoUrl'].map((name) => `fields ->> '${name}'`).join(', ');
  const findGone = records
    .prepare<[number], [id: string, ...media: Array<string | null>]>(
      `SELECT id, ${MEDIA} FROM hazards WHERE lat IS NOT NULL AND gone_at <= ? ORDER BY gone_at LIMIT ${MOST_FORGOTTEN}`,
    )
    .raw();
  const forgetVotes = deleteInPieces(records, 'hazard_votes', 'hazard_id = ?');
  const reactions = feedReactions(records);
  const forget = records.prepare("UPDATE hazards SET lat = NULL, lng = NULL, fields = '{}' WHERE id = ?");
  /** Leaves room for one more of a network. */
  return (network: string): void => {
    if (count.get(network)! >= MOST_OF_A_NETWORK) endOldest.run(network);
    for (const [id, ...media] of findGone.all(Date.now())) {
      deleteMedia(records, media);
      forgetVotes(id);
      reactions.drop('hazard_report', id);
      forget.run(id);
    }
  };
}
