import { fetchInTime } from '../fetch-in-time.ts';

const SILENCE_MS = 8000;

/** Fetches what a map is made of, for as long as anything arrives. The map library is built to ask through this. */
export const fetchHeard = (what: RequestInfo): Promise<Response> => fetchInTime(what, { silenceMs: SILENCE_MS, turn: 'map' });
