/*
 * Recovers a core in two steps: the first button fetches and checks it, the second uploads what
 * passed. The checked text in `clean` is all that links them.
 */
import { byId } from '../../browser/dom.ts';
import { fetchInTime } from '../../browser/fetch-in-time.ts';
import { SHORTEST_CORE, sendCore } from './core-copy.ts';
import { clearStatus, report } from './status-log.ts';

/**
 * The browser caches by the full address, so a changed query would miss the copy it holds.
 */
const CACHED_CORE = '/KorvelTamboCore?t=1781670368837350195';

/** Saves a core that only this browser's cache still has. */
export function installRecoverCore(): void {
  // Empty unless the latest fetch passed the check, which is how the upload knows whether it may
  // run.
  let clean = '';
  byId('fetch')!.addEventListener('click', async () => {
    clearStatus();
    clean = '';
    // `force-cache` takes even a stale copy and goes to the network if there is none. An error
    // page also arrives as text, so the check below has to sort it out.
    const text = await fetchInTime(CACHED_CORE, { cache: 'force-cache' }).then((response) => response.text(), () => null);
    if (text === null) return;
    report('info', `Received ${text.length} bytes`);
    const isClean = text.length > SHORTEST_CORE && text.includes('function tryKorvelRoute');
    if (isClean) clean = text;
    report(isClean ? 'success' : 'error', isClean ? '✓ CLEAN VERSION' : '✗ Corrupted');
  });
  byId('upload')!.addEventListener('click', async () => {
    if (!clean) return report('error', 'Fetch first (button 1)');
    report('info', 'Uploading...');
    try {
      const reply = await sendCore({ data: clean });
      if (reply?.ok) report('success', `✓ SERVER UPLOADED: ${reply.bytes} bytes`);
      else report('error', `✗ Server error: ${JSON.stringify(reply)}`);
    } catch (error) {
      report('error', `✗ Upload failed: ${error}`);
    }
  });
}
