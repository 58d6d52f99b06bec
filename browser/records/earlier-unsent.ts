import type { Change } from '../../lib/outbox.ts';
import { deviceStore } from '../storage.ts';

/* What earlier versions left unsent, each of its keepers in a form of its own. It is taken over once. */

function take(key: string): string | null {
  const text = deviceStore.readText(key);
  if (text !== null) deviceStore.remove(key);
  return text;
}

function takeJson<T>(key: string): T | null {
  const record = deviceStore.readJson<T>(key);
  take(key);
  return record;
}

/** The time and the name, or the name alone. */
function name(): Change[] {
  const text = take('kt_profile_name_unsent');
  if (!text) return [];
  const [, time, name] = /^(\d{13}) (.+)$/s.exec(text) ?? [];
  return [{ kind: 'name', of: 'name', at: time ? Number(time) : Date.now(), told: name ?? text }];
}

interface EarlierVote {
  id: string;
  choice: string;
  at: number;
}

const VOTES_LASTED_MS = 6 * 3_600_000;

function votes(): Change[] {
  const votes = takeJson<EarlierVote[]>('kt_hazard_votes') ?? [];
  return votes.map(({ id, choice, at }) => ({ kind: 'vote', of: id, at, told: { vote: choice, lastsMs: VOTES_LASTED_MS } }));
}

export const takeEarlierChanges = (): Change[] => [...name(), ...votes()];
