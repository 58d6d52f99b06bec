import { KNOWN_HAZARD, KNOWN_HAZARD_TOLD } from '../../lib/known-hazard.ts';
import type { Change } from '../../lib/outbox.ts';
import { tryReport, type UploadReply } from '../media/uploads.ts';
import { dropPictures, keepPicture, keptPictures, type Pictures, sweepPictures } from './kept-pictures.ts';
import { rememberReport } from './known-reports.ts';
import { isWaiting, note, OUTBOX_KEY, waitedSince } from './outbox.ts';
import { hiddenList } from '../sign-in/signed-out.ts';

/** What a driver has said yes to: a hazard for others, or what a capture becomes. */
export interface Report {
  /** The service knows by it what it has already. */
  id: string;
  path: 'community-hazards' | 'captures' | 'ride-posts';
  body: object;
  /** What the driver is told when the page is another one by then. */
  words: { taken: string; failed: string };
  /** Nobody has any use for it later. */
  lastsMs?: number;
}

export interface ReportAnswer {
  text: string;
  /** The service said no, and would do so again. */
  isRefused: boolean;
  reply: UploadReply;
}

interface Noted extends Omit<Report, 'id'> {
  /** Which fields of the body have which pictures. */
  shown: Record<string, string>;
}

const held = new Map<string, Pictures>();

/**
 * Puts what a report shows where no page can lose it. Writing it takes a moment, and a driver who says yes may be gone at
 * once: call it as soon as they are asked.
 */
export function holdPictures(id: string, pictures: Pictures): void {
  held.set(id, { ...held.get(id), ...pictures });
  for (const [name, picture] of Object.entries(pictures)) {
    keepPicture(id, name, picture).catch((error: unknown) => console.warn('[KT] a picture stays with this page:', error));
  }
  const untilSignIn = hiddenList(OUTBOX_KEY) as Change[];
  void sweepPictures((id) => held.has(id) || isWaiting('report', id) || untilSignIn.some(({ of }) => of === id));
}

/** The driver has said no. */
export function releasePictures(id: string): void {
  held.delete(id);
  void dropPictures(id);
}

const isPicture = (value: unknown): value is string => typeof value === 'string' && value.startsWith('data:');

/** From here on it is on its way, whatever happens to the page. */
export function noteReport({ id, body, ...report }: Report): void {
  const [pictures, words] = [true, false].map((wanted) => Object.entries(body).filter(([, value]) => isPicture(value) === wanted));
  const nameOf = (picture: string) => Object.entries(held.get(id) ?? {}).find(([, known]) => known === picture)?.[0];
  for (const [field, picture] of pictures!) if (!nameOf(picture)) holdPictures(id, { [field]: picture });
  const shown = Object.fromEntries(pictures!.map(([field, picture]) => [field, nameOf(picture)!]));
  note('report', id, { ...report, body: Object.fromEntries(words!), shown } satisfies Noted);
}

/** Null when there is nobody any more who has reported it. */
export async function sendReport([{ of: id, at, told }]: [Change]): Promise<ReportAnswer | null> {
  const { path, body, shown, words, lastsMs = Infinity } = told as Noted;
  const pictures = held.get(id) ?? (await keptPictures(id));
  if (!isWaiting('report', id)) return null;
  const media = Object.fromEntries(Object.entries(shown).map(([field, name]) => [field, pictures[name] ?? '']));
  const isOver = Date.now() - at > lastsMs;
  const isBare = Object.values(media).length > 0 && !Object.values(media).some(Boolean);
  const reason = isOver ? 'it is too late for it' : isBare ? 'this phone did not keep its picture' : null;
  const reply = reason ? { reason } : await tryReport(path, { ...body, ...media, clientId: id, ...waitedSince(at) });
  releasePictures(id);
  rememberReport(reply.hazardId);
  const isKnown = reply.error === KNOWN_HAZARD;
  const isRefused = reply.reason !== undefined && !isKnown;
  return { text: isRefused ? `${words.failed}: ${reply.reason}` : isKnown ? `${KNOWN_HAZARD_TOLD} Thank you.` : words.taken, isRefused, reply };
}
