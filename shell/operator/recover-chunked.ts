/*
 * Uploads a chosen file piece by piece and logs each result below the last. A file of 120,000
 * characters goes up as three pieces: two of 50,000 and one of 20,000.
 */
import { byId } from '../../browser/dom.ts';
import { inPieces, sendCore } from './core-copy.ts';
import { report } from './status-log.ts';

export function installRecoverChunked(): void {
  byId('upload')!.addEventListener('click', async () => {
    const file = byId<HTMLInputElement>('fileInput')!.files?.[0];
    if (!file) return report('error', 'Select file first');
    report('info', `Reading ${file.size} bytes...`);
    const pieces = inPieces(await file.text());
    report('info', `Splitting into ${pieces.length} chunks...`);
    for (const [i, piece] of pieces.entries()) {
      // Each piece waits for the one before, since all but the first are marked to be appended and
      // must arrive in order. A rejection counts as not kept, like a reply without `ok`.
      const isKept = await sendCore(piece).then((reply) => reply?.ok, () => false);
      report(isKept ? 'success' : 'error', `Chunk ${i + 1}/${pieces.length}: ${isKept ? 'OK' : 'FAIL'}`);
      // What follows would only make a file with a hole.
      if (!isKept) return report('error', 'STOPPED - the server keeps the copy it had');
    }
    report('success', 'DONE - verify on server');
  });
}
