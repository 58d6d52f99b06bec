import type { Change } from '../../lib/outbox.ts';
import { tellBackend } from '../driver-requests.ts';
import { note, waitedSince } from './outbox.ts';

/** What a driver says of a hazard that others have reported. */
export type HazardVote = 'confirm' | 'dismiss';

export interface VoteReply {
  ok?: boolean;
  error?: string;
}

interface Noted {
  vote: HazardVote;
  lastsMs: number;
}

/** A hazard that nobody confirms is gone after `lastsMs`, and with it the vote. */
export const noteVote = (hazard: string, vote: HazardVote, lastsMs: number): void => note('vote', hazard, { vote, lastsMs } satisfies Noted);

/** Null when it counts for nothing. */
export async function sendVote([{ of: hazard, at, told }]: [Change]): Promise<VoteReply | null> {
  const { vote, lastsMs } = told as Noted;
  if (Date.now() - at > lastsMs) return null;
  const isLate = Date.now() - at > 1000;
  const body = isLate ? waitedSince(at) : undefined;
  return tellBackend(`reports/${encodeURIComponent(hazard)}/${vote}`, { method: 'POST', cache: 'no-store', body });
}
