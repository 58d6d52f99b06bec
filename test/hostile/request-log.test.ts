/*
 * Writes one important line to the log, buries it under long requests and long backend notes, and
 * looks for it in whatever files are left.
 */
import { mkdtempSync, readFileSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { startTestGateway } from '../../gateway/test-gateway.ts';
import { logRequestsTo } from '../../scripts/request-log.ts';

test('whoever asks for long addresses pushes nothing out of the log', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'log-'));
  // Taken before logRequestsTo, so that the cleanup puts back the console as it was found, even
  // after a failure.
  const { log, warn, error } = console;
  onTestFinished(() => {
    Object.assign(console, { log, warn, error });
    rmSync(folder, { recursive: true });
  });
  logRequestsTo(join(folder, 'requests.log'));
  const gateway = await startTestGateway([]);
  console.error('[backend] what an operator looks for');
  for (let i = 0; i < 1300; i++) {
    // Each address has 7500 + 7500 characters and more, so 1300 make about 19.5 million; the 434
    // notes add 39 million.
    await gateway.ask(`GET /api/korvel-tambo/${'%01'.repeat(2500)}?q=${'a'.repeat(7500)}`);
    // The backend notes these.
    if (i % 3 === 0) console.log('[gps-debug]', JSON.stringify({ note: 'a'.repeat(90_000) }));
  }
  await gateway.close();
  const kept = readdirSync(folder).map((file) => readFileSync(join(folder, file), 'utf8'));
  expect(kept.join('')).toContain('what an operator looks for');
});
