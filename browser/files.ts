import { fetchInTime } from './fetch-in-time.ts';

/** Longer than for a map's tile: on a weak signal one file waits for the others. */
const SILENCE_MS = 15_000;

export const fetchFile = (address: string): Promise<Response> => fetchInTime(address, { silenceMs: SILENCE_MS, turn: 'page' });

/** Fetches files into the web view's own cache, from where they come at once. Fails when one can't be had. */
export async function fetchFiles(addresses: Iterable<string>, get = fetchFile): Promise<void> {
  const fetchOne = async (address: string) => {
    const answer = await get(address);
    if (!answer.ok) throw new Error(`${address}: ${answer.status}`);
    await answer.arrayBuffer();
  };
  await Promise.all(Array.from(addresses, fetchOne));
}
