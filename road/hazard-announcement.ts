/*
 * Turns a hazard record into a spoken sentence, a short display text and a confidence label. The
 * confidence is first made a whole percentage, which sets the tier; the tier sets the phrases,
 * whether a note is read out, and how freely the driver's name is used. A template is then picked
 * by type, hazard id and time, its placeholders are filled, and note and time are added. The only
 * state kept between calls is each builder's count of usable names, so a new builder starts
 * counting afresh.
 */
import { kt2 } from '../browser/kt2.ts';
import { clockTime } from '../lib/figures.ts';
import { byName, typeInWords } from '../lib/hazards/kinds.ts';
import { WARNED } from '../lib/hazards/table.ts';
import { METRES_PER_MILE } from '../lib/units.ts';

export interface HazardToAnnounce {
  hazardId?: string;
  type?: string;
  label?: string;
  note?: string;
  side?: string;
  lane?: string;
  distanceMeters?: number;
  /** 0 to 100. */
  confidence?: number;
  lastConfirmedAt?: string | number | Date | null;
  firstReportedAt?: string | number | Date | null;
  createdAt?: string | number | Date | null;
}

export interface HazardAnnouncement {
  spokenText: string;
  hudText: string;
  confidenceLabel: string;
}

type Tier = 'high' | 'moderate' | 'low';

/**
 * Lists of templates by type name. A type that isn't found here gets the templates of ANY_HAZARD.
 */
const WARNINGS = byName((key) => WARNED[key].warnings);
const ANY_HAZARD = [
  '{name}hazard reported ahead. {confidencePhrase}',
  '{name}heads up — possible hazard ahead. {confidencePhrase}',
  '{name}road report ahead, {confidencePhraseShort}.',
];

const PHRASES: Record<Tier, { label: string; long: (p: number) => string; short: (p: number) => string }> = {
  high: {
    label: 'High confidence',
    long: (p) => `Confirmed by users — high confidence, about ${p}%.`,
    short: (p) => `at ${p}% confidence`,
  },
  moderate: {
    label: 'Moderate confidence',
    long: (p) => `About ${p}% chance it's still there.`,
    short: (p) => `at about ${p}% confidence`,
  },
  low: {
    label: 'Low confidence',
    long: (p) => `Low-confidence report, around ${p}% — may no longer be there, but still marked active.`,
    short: (p) => `at low confidence, around ${p}%`,
  },
};

/**
 * 40 minutes. A hazard met just as one bucket ends may still change its wording.
 */
const BUCKET_MS = 2_400_000;
const LONGEST_NOTE = 60;
/**
 * Falls in the moderate tier, so a report without a figure is never called highly confirmed.
 */
const DEFAULT_PERCENT = 70;

/** The wording changes from hazard to hazard and over time, but not during one approach. */
export function templateIndex(hazardId: string, now: number, count: number): number {
  let hash = 0;
  for (let i = 0, seed = `${hazardId}:${Math.floor(now / BUCKET_MS)}`; i < seed.length; i += 1) {
    // Math.imul and the | 0 keep the hash a signed 32-bit integer, so long ids lose no precision
    // and the same id gives the same result everywhere.
    hash = (Math.imul(hash, 31) + seed.charCodeAt(i)) | 0;
  }
  // The hash can be negative, and a negative remainder would be no index. For 'a:0' it is 95063,
  // which with three templates gives 2.
  return Math.abs(hash) % count;
}

/** Builds the words of a warning, saying nothing that isn't on the record. Keeps count of whom it has named. */
export function announcementBuilder() {
  let named = 0;

  return (hazard: HazardToAnnounce = {}, options: { userName?: string } = {}, now = Date.now()): HazardAnnouncement => {
    const type = String(hazard.type ?? '').toLowerCase().trim();
    const percent = percentOf(hazard.confidence);
    // The percentage is already rounded, so 79.6 becomes 80 and counts as high.
    const tier: Tier = percent >= 80 ? 'high' : percent >= 50 ? 'moderate' : 'low';
    const phrases = PHRASES[tier];

    const name = String(options.userName ?? '').trim();
    const isUsable = name !== '' && name !== 'Driver';
    // Counts every hazard built with a usable name, also those of the high tier, which use the
    // name anyway. A moderate one is named only if it brings the count to a multiple of three.
    if (isUsable) named += 1;
    const isNamed = isUsable && (tier === 'high' || named % 3 === 0);

    const templates = WARNINGS.get(type) ?? ANY_HAZARD;
    // A side is spoken as it stands and wins over a lane, which gets "in the" before it: "left
    // lane" becomes " in the left lane". The leading space belongs here, so that templates close
    // up when neither is given.
    const side = hazard.side ? ` ${hazard.side.trim()}` : hazard.lane ? ` in the ${hazard.lane.trim()}` : '';
    const fill: Record<string, string> = {
      name: isNamed ? `${name}, ` : '',
      side,
      confidencePhrase: phrases.long(percent),
      confidencePhraseShort: phrases.short(percent),
    };
    // Placeholders without a value become nothing. The note is added only afterwards, so its text
    // is never taken for a placeholder.
    let spoken = templates[templateIndex(String(hazard.hazardId ?? ''), now, templates.length)]!.replace(
      /\{(\w+)\}/g,
      (_, word: string) => fill[word] ?? '',
    );
    const note = tier === 'low' ? '' : cleanNote(hazard.note);
    if (note) spoken += ` ${note}`;
    const confirmed = timeOf(hazard.lastConfirmedAt);
    // The first report counts before the creation time, and either is spoken only if no
    // confirmation time is known.
    const reported = timeOf(hazard.firstReportedAt ?? hazard.createdAt);
    const time = confirmed ? `Last confirmed at ${confirmed}.` : reported ? `Reported at ${reported}.` : '';
    // A note may end without punctuation, and the time would then run on from it: "mattress"
    // becomes "mattress." first.
    if (time) spoken = `${spoken.trim().replace(/([^.!?])$/, '$1.')} ${time}`;
    spoken = spoken.replace(/\s+/g, ' ').trim();

    return {
      spokenText: spoken.charAt(0).toUpperCase() + spoken.slice(1),
      hudText: hudText(hazard, type, percent, confirmed),
      confidenceLabel: phrases.label,
    };
  };
}

/** Of a report that doesn't tell, drivers hear that it is fairly likely. */
export function percentOf(confidence: unknown): number {
  // Number(null) is 0, so null means 0% while undefined gets the default. Text that is no number
  // gets the default too, and 150 is cut to 100.
  const value = confidence === undefined ? Number.NaN : Number(confidence);
  return Number.isFinite(value) ? Math.min(100, Math.max(0, Math.round(value))) : DEFAULT_PERCENT;
}

/** A stranger's words, read out: without markup and short. */
function cleanNote(note: unknown): string {
  if (typeof note !== 'string') return '';
  // Only the brackets go, not what they enclose: "<b>deep</b>" becomes "bdeep/b".
  const clean = note.replace(/[<>{}]/g, '').replace(/\s+/g, ' ').trim();
  return clean.length > LONGEST_NOTE ? `${clean.slice(0, LONGEST_NOTE).trim()}…` : clean;
}

function timeOf(value: HazardToAnnounce['createdAt']): string {
  // Null would otherwise give a date in 1970. Null, 0 and an empty text all become an invalid
  // date, and so no time.
  const date = new Date(value || Number.NaN);
  return Number.isNaN(date.getTime()) ? '' : clockTime(date, 'numeric');
}

function hudText(hazard: HazardToAnnounce, type: string, percent: number, confirmed: string): string {
  const label = hazard.label || typeInWords(type) || 'Hazard';
  const title = /\bahead$/i.test(label.trim()) ? label : `${label} ahead`;
  // A missing distance is left out. Below 1000 it is shown in metres, from there on in miles with
  // one decimal: 2000 becomes 1.2mi.
  const metres = hazard.distanceMeters ?? Number.NaN;
  const distance = !Number.isFinite(metres)
    ? ''
    : metres < 1000
      ? ` · ${Math.round(metres)}m`
      : ` · ${(metres / METRES_PER_MILE).toFixed(1)}mi`;
  return `${title} — ${percent}%${distance}${confirmed ? ` · confirmed ${confirmed}` : ''}`;
}

/**
 * The builder installed here is shared by all who call it through kt2, so they also share its
 * count of names.
 */
export function installHazardAnnouncements(): void {
  kt2().buildHazardAnnouncement = announcementBuilder();
  console.log('[KT Hazard Voice Engine] loaded');
}
