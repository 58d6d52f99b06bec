/** The servers as `npm start` runs them, in a process whose memory can be told from the test's own. */
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { readPublicServices } from '../../backend/public-map/services.ts';
import { ensureSelfSigned } from '../../gateway/self-signed.ts';
import { startGateway } from '../../gateway/server.ts';
import { readSettings } from '../../gateway/settings.ts';
import { keepBackend } from '../../scripts/backend-keeper.ts';
import { threadName } from '../kit/own-time.ts';

let backendThread = '';
console.log = (said: unknown) => void (backendThread ||= /^thread (.*)/.exec(String(said))?.[1] ?? '');
let ended = 0;
console.error = (said: unknown) => void (ended += Number(String(said).startsWith('[backend] ended')));

const folder = mkdtempSync(join(tmpdir(), 'hostile-'));
writeFileSync(join(folder, 'page.html'), '<!doctype html><title>A page</title>');
// Smaller than usual, so that somebody can try to fill it.
const records = { database: join(folder, 'backend.sqlite'), largestFile: 200_000_000 };
const publicServices = readPublicServices(process.env);
const backend = await keepBackend({ ...records, publicServices, isBehindGateway: true }, new URL('backend-thread.mjs', import.meta.url));
const gateway = await startGateway({
  ...readSettings({ GW_HOST: '127.0.0.1', GW_PORT: '0', GW_PUBLIC_DIR: folder, API_TARGET: `http://127.0.0.1:${backend.port}`, GW_PROXIES: 'loopback' }),
  namesNetworks: true,
  ...(await ensureSelfSigned(folder)),
});
process.send!({ port: gateway.port, folder, threads: [threadName(), backendThread] });
// The most it has held at any time, threads included, in MB; and how often the backend has run out of its own.
process.on('message', () => process.send!({ memory: process.resourceUsage().maxRSS / 1000, ended }));
process.on('disconnect', () => process.exit());
