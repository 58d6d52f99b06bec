/*
 * Turns an observation into a report in the Eye's name, posts it and tells the driver once the
 * service has accepted it. Installing puts createReport on the shared KT2 object; each call then
 * settles a position, fills the gaps through eyeReport and sends the result with a client id. Ids
 * of reports that got no readable answer stay in a map, so that a repeat can carry the same one.
 */
import { fetchInTime } from '../../browser/fetch-in-time.ts';
import { kt2 } from '../../browser/kt2.ts';
import { getDeviceId } from '../../browser/records/device-id.ts';
import { newReportId, rememberReport } from '../../browser/records/known-reports.ts';
import { placeOf, type ReportPlace, seenNow } from '../../browser/records/seen-place.ts';
import type { LatLng } from '../../lib/geo.ts';
import { EYE_OBSERVATION } from '../../lib/hazards/eye-words.ts';
import { toast } from '../shown.ts';
import { speak } from '../voice.ts';

/** What somebody observed; anything of it may be missing. */
export interface Observation {
  title?: string;
  label?: string;
  description?: string;
  note?: string;
  message?: string;
  caption?: string;
  type?: string;
  hazardType?: string;
  lat?: unknown;
  lng?: unknown;
  location?: { lat?: unknown; lng?: unknown } | null;
  roadName?: string;
  streetName?: string;
  road?: string;
  headingDeg?: number | null;
  heading?: number | null;
  confidence?: unknown;
  score?: unknown;
  confirmed?: unknown;
  sourceLabel?: string;
  reporterLabel?: string;
  mediaBundle?: object | null;
  evidenceUrl?: string;
  imageUrl?: string;
  evidenceImageUrl?: string;
  evidenceVideoUrl?: string;
  evidenceVideoPosterUrl?: string;
  createdAt?: string;
}

type Position = Pick<ReportPlace, 'lat' | 'lng'>;

interface Reply {
  ok?: boolean;
  report?: unknown;
  error?: string;
  detail?: string;
  hazardId?: string;
}

declare module '../../browser/kt2.ts' {
  interface KT2 {
    /** One function under two names. */
    eyeCreateKorvelReport?: (observation?: Observation) => Promise<Reply>;
    eyeSubmitKorvelReportToFeed?: (observation?: Observation) => Promise<Reply>;
    eyeCreateKorvelReportV55?: { version: string; endpoint: string; feed: string };
    lastKorvelEyeReportV55?: unknown;
  }
}

const TAG = '[Korvel Eye V55]';
const ENDPOINT = '/api/korvel-tambo/korvel-eye/hazards/community';
const FEED = '/api/korvel-tambo/hazards/feed';
/** Later the same words are about another hazard. */
const REPEATED_WITHIN_MS = 120_000;
const UNNAMED = 'korvel_eye_observation';

/**
 * Number(null) would be 0, a real coordinate, so what is missing becomes NaN and fails the check
 * in pair.
 */
const numberOf = (value: unknown) => (value === null || value === undefined ? NaN : Number(value));

/**
 * Gives both coordinates or none: half a position is worth nothing, and null lets the caller fall
 * back to another.
 */
function pair(lat: unknown, lng: unknown): LatLng | null {
  const position = { lat: numberOf(lat), lng: numberOf(lng) };
  return Number.isFinite(position.lat) && Number.isFinite(position.lng) ? position : null;
}

function positionNow(): Position {
  const { lat, lng } = placeOf(seenNow());
  return { lat, lng };
}

/** The report as the Eye files it in its own name. Roads and feeds recognise it by its five marks. */
export function eyeReport(seen: Observation, position: Position, now: string) {
  // An empty string counts as missing here and goes on to the next candidate. The heading and the
  // confidence use ?? instead, because 0 is a real value there: heading 0 beside 90 stays 0.
  const title = (seen.title || seen.label || EYE_OBSERVATION.title).trim();
  const description = (seen.description || seen.note || seen.message || seen.caption || EYE_OBSERVATION.description).trim();
  return {
    title,
    label: seen.label || title,
    description,
    note: seen.note || description,
    type: seen.type || seen.hazardType || UNNAMED,
    hazardType: seen.hazardType || seen.type || UNNAMED,
    lat: position.lat,
    lng: position.lng,
    location: seen.location || position,
    roadName: seen.roadName || seen.streetName || seen.road || null,
    headingDeg: seen.headingDeg ?? seen.heading ?? null,
    // JSON has no word for what is no number, and sends null.
    confidence: Number(seen.confidence ?? seen.score ?? 0),
    confirmed: seen.confirmed === true,
    source: 'korvel_eye',
    reportType: 'korvel_eye',
    createdByKorvelEye: true,
    verifiedByKorvelEye: true,
    korvelEyeGenerated: true,
    sourceLabel: seen.sourceLabel || 'Korvel Eye Report',
    reporterLabel: seen.reporterLabel || 'Korvel Eye',
    mediaBundle: seen.mediaBundle || null,
    evidenceUrl: seen.evidenceUrl || seen.imageUrl || null,
    evidenceImageUrl: seen.evidenceImageUrl || seen.imageUrl || seen.evidenceUrl || null,
    evidenceVideoUrl: seen.evidenceVideoUrl || null,
    evidenceVideoPosterUrl: seen.evidenceVideoPosterUrl || null,
    createdAt: seen.createdAt || now,
  };
}

function tellCreated(): void {
  // The report is already filed at this point. An error thrown by the toast or the voice must not
  // make createReport reject, or the caller would take it for lost.
  try {
    toast('Korvel Eye report created');
    (kt2().eyeSpeak ?? speak)('Korvel Eye report created.');
  } catch (error) {
    console.warn(TAG, error);
  }
}

/** What was reported without hearing that it arrived. */
const unheard = new Map<string, { clientId: string; at: number }>();

/** Who reports the same again after silence keeps the first one's id, or one hazard would become two. */
function idFor(words: string): string {
  // The time is that of the first attempt and isn't renewed. A repeat after 100 s keeps the id;
  // another at 130 s gets a new one, although only 30 s have passed since the last.
  const first = unheard.get(words);
  if (first && Date.now() - first.at < REPEATED_WITHIN_MS) return first.clientId;
  const clientId = newReportId();
  unheard.set(words, { clientId, at: Date.now() });
  return clientId;
}

/** Rejects with the service's own reason; telling the driver is up to the caller then. */
async function createReport(seen: Observation = {}): Promise<Reply> {
  // The observation's own coordinates go first, then those of its location. If either one is still
  // no number, both are replaced by the present position, so that two places are never mixed.
  const position = pair(seen.lat ?? seen.location?.lat, seen.lng ?? seen.location?.lng) ?? positionNow();
  const report = eyeReport(seen, position, new Date().toISOString());
  console.log(TAG, report);
  const headers = { 'Content-Type': 'application/json', 'X-Device-Id': getDeviceId() };
  // The key is made of the observation, not of the report: that one holds the time of this call
  // and perhaps the present position, so a repeat would never match it.
  const words = JSON.stringify(seen);
  const response = await fetchInTime(ENDPOINT, { method: 'POST', headers, body: JSON.stringify({ ...report, clientId: idFor(words) }) });
  const reply = (await response.json().catch(() => null)) as Reply | null;
  // Any readable answer ends the repeat, a refusal too, since the service was heard. When the
  // request fails or the body is no JSON, this isn't reached or reply is null, and the id is kept.
  if (reply) unheard.delete(words);
  // Success takes both a good status and ok set to true in the body; an unreadable body therefore
  // counts as failure, with the status in the reason.
  if (!response.ok || reply?.ok !== true) {
    const reason = reply?.error || reply?.detail || `report_create_failed_${response.status}`;
    // The whole answer travels with the error, for callers that need more than the reason.
    throw Object.assign(new Error(reason), { response: reply });
  }
  rememberReport(reply.hazardId);
  kt2().lastKorvelEyeReportV55 = reply.report ?? reply;
  tellCreated();
  return reply;
}

export function installEyeReports(): void {
  const shared = kt2();
  // The entry set at the end of the first installation serves as the mark that it was done; a
  // second one leaves the functions as they are.
  if (shared.eyeCreateKorvelReportV55) {
    console.log(`${TAG} already loaded`);
    return;
  }
  shared.eyeCreateKorvelReport = shared.eyeSubmitKorvelReportToFeed = createReport;
  shared.eyeCreateKorvelReportV55 = { version: 'v55', endpoint: ENDPOINT, feed: FEED };
}
