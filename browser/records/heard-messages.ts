import type { Change } from '../../lib/outbox.ts';
import { tellBackend } from '../driver-requests.ts';
import { changedSince, note } from './outbox.ts';

/** What was read out to its end is new on none of the driver's phones any more. */
export const noteHeard = (messageIds: string[]): void => note('heard message', messageIds);

/** Those that an answer of the backend may still call new. */
export const heardSince = (askedAt: number): string[] => changedSince('heard message', askedAt);

/** A backend without this call leaves them new. */
export const sendHeard = async (changes: Change[]): Promise<void> =>
  void (await tellBackend('messages/read', { body: { messageIds: changes.map(({ of }) => of) }, outlivesPage: true }));
