import type { Page, Request } from 'playwright-core';
import type { RemotePhone } from './remote-phone.ts';

/** A request that takes longer hangs; nobody waits for it. */
const PATIENCE_MS = 2000;
const QUIET_FRAMES = 3;

/** Returns what lets a page load in its own time, while its clock all but stands. */
export function settler(page: Page, phone: RemotePhone): () => Promise<void> {
  const pending = new Map<Request, number>();
  page.on('request', (request) => pending.set(request, Date.now()));
  page.on('requestfinished', (request) => pending.delete(request));
  page.on('requestfailed', (request) => pending.delete(request));
  const isLoading = () => [...pending.values()].some((since) => Date.now() - since < PATIENCE_MS);

  return async () => {
    for (let quiet = 0; quiet < QUIET_FRAMES; ) {
      await page.waitForLoadState();
      quiet = (await phone.nextFrame()) && !isLoading() ? quiet + 1 : 0;
    }
  };
}
