import { networkInterfaces } from 'node:os';
import { join } from 'node:path';
import { build } from 'vite';
import { embeddedAddresses } from '../backend/addresses.ts';
import { startBackend } from '../backend/server.ts';
import { ensureSelfSigned } from '../gateway/self-signed.ts';
import { startGateway } from '../gateway/server.ts';
import { readSettings } from '../gateway/settings.ts';
import { projectDir } from './prepare.mjs';

/** What this machine keeps for itself: the TLS pair and the embedded backend's records. */
const localDir = join(projectDir, '.local');

const settings = readSettings(process.env);
if (!process.env.GW_TLS_KEY) Object.assign(settings, await ensureSelfSigned(join(localDir, 'tls')));

if (!process.env.API_TARGET) {
  const backend = await startBackend({ database: join(localDir, 'backend.sqlite') });
  settings.apiTarget = `http://127.0.0.1:${backend.port}`;
  for (const [name, address] of Object.entries(embeddedAddresses)) process.env[name] ??= address;
}
if (!process.env.GW_PUBLIC_DIR) {
  await build({ configFile: join(projectDir, 'vite.config.ts'), logLevel: 'warn' });
}
const { port } = await startGateway(settings);

const phones = Object.values(networkInterfaces())
  .flatMap((addresses) => addresses ?? [])
  .filter(({ family, internal }) => family === 'IPv4' && !internal)
  .map(({ address }) => `https://${address}:${port}/kt`);

console.log(`
Korvel Tambo is ready. Open https://localhost:${port}/kt
${phones.map((address) => `On a phone in the same network: ${address}\n`).join('')}The certificate is this machine's own, so the browser asks once whether to trust it.`);
if (!process.env.API_TARGET) {
  console.log(`
Streets, places and routes are invented: they come from the embedded backend, which needs no internet.
For a real one: API_TARGET=https://your.backend npm start`);
}
