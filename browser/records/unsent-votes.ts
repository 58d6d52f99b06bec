import { deviceStore } from '../storage.ts';

/** What the driver has said of a hazard without a connection. */
export interface HazardVote {
  id: string;
  choice: 'confirm' | 'dismiss';
  /** When the driver was there, in ms. */
  at: number;
}

const KEY = 'kt_hazard_votes';

export const unsentVotes = () => deviceStore.readJson<HazardVote[]>(KEY) ?? [];
export const keepUnsentVotes = (votes: HazardVote[]) => void (votes.length ? deviceStore.writeJson(KEY, votes) : deviceStore.remove(KEY));
