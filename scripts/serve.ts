/*
 * Starts the app from the command line: it checks the environment, claims the data folder and the
 * port, starts the embedded backend unless `API_TARGET` names another one, opens the gateway,
 * builds the pages and prints where to find them. The steps run from top to bottom and share
 * `settings`, which the certificate and the backend's address are written into before the gateway
 * reads it. Problems that whoever started the app can solve go through `end`, with advice and exit
 * code 1. Lesser ones are gathered in `notes` and shown last.
 */
import { once } from 'node:events';
import { existsSync, readFileSync } from 'node:fs';
import { createServer, isIPv6 } from 'node:net';
import { networkInterfaces } from 'node:os';
import { join } from 'node:path';
import { parseEnv } from 'node:util';
import { embeddedAddresses } from '../backend/addresses.ts';
import { endInOrder } from '../backend/end-in-order.ts';
import { type PublicServices, readPublicServices } from '../backend/public-map/services.ts';
import { fileFor } from '../backend/room.ts';
import { ensureSelfSigned } from '../gateway/self-signed.ts';
import { startGateway } from '../gateway/server.ts';
import { readSettings } from '../gateway/settings.ts';
import { checkSettings, silenceOf } from '../gateway/settings-check.ts';
import { keepBackend } from './backend-keeper.ts';
import { finishBuild, markOf } from './finished-build.ts';
import { holdFolder, unwritableIn } from './held-folder.ts';
import { packBeside } from './packed-files.ts';
import { projectDir, showProgress } from './prepare.mjs';
import { logRequestsTo } from './request-log.ts';

/** For whoever started the app, also once all else goes into the log. */
const { log: show, error: complain } = console;

// Drivers go on, also when whoever read along has left.
for (const screen of [process.stdout, process.stderr]) screen.on('error', () => {});

/** Whoever waits for the app wonders then. */
const TELL_AFTER_MS = 5000;

/**
 * Its type `never` also tells the compiler that code after a call isn't reached, so
 * `publicServices` counts as assigned after the `catch` below.
 */
function end(...why: string[]): never {
  complain(`\n${why.join('\n')}`);
  process.exit(1);
}

// What the pages are built with may stand there.
const envFile = join(projectDir, '.env.local');
/**
 * Without the file, `false` is spread, which adds nothing. The process's own variables come last
 * and win over the file's. `readSettings` below is given `process.env` alone.
 */
const { stops, notes } = checkSettings({ ...(existsSync(envFile) && parseEnv(readFileSync(envFile, 'utf8'))), ...process.env });
if (stops.length) end(...stops);
const settings = readSettings(process.env);
let publicServices: PublicServices | null;
try {
  publicServices = readPublicServices(process.env);
} catch (error) {
  end((error as Error).message);
}
const { dataDir } = settings;
const kept = unwritableIn(dataDir);
if (kept)
  end(
    `This user may not write ${kept}`,
    'Its owner can give it away with chown, or the app keeps all it has elsewhere: GW_DATA_DIR=/a/folder npm start',
  );
// Claimed before the port is tried and the database is opened, so a second start on the same
// folder ends here and doesn't get to the records.
if (!holdFolder(dataDir)) {
  end(
    `A Korvel Tambo that is running keeps its records in ${dataDir}`,
    `To run another one beside it: GW_DATA_DIR=/another/folder GW_PORT=${settings.port + 1} npm start`,
  );
}

/**
 * Serves both the probe and the real start of the gateway. The port it proposes is the next one,
 * so 8080 leads to 8081, but below 1024 it is 3011, as ports down there often need special rights.
 * Errors that it has no advice for are thrown on.
 */
function endWithoutPort(error: NodeJS.ErrnoException): never {
  const { port, host } = settings;
  const another = `To use another one: GW_PORT=${port < 1024 ? 3011 : port + 1} npm start`;
  if (error.code === 'EADDRINUSE') end(`Port ${port} is taken.`, another);
  if (error.code === 'EACCES') end(`This user may not open port ${port}.`, another);
  if (['EADDRNOTAVAIL', 'ENOTFOUND', 'EAI_AGAIN'].includes(error.code ?? '')) end(`GW_HOST is "${host}", which is no address of this machine.`);
  throw error;
}
/**
 * Tries the port before the certificate, the records and the build take their time. `once` rejects
 * when the server emits an error, which is how a taken port gets to `endWithoutPort`. The close is
 * awaited too, or the gateway could find the port still held by this probe.
 */
const probe = createServer().listen({ port: settings.port, host: settings.host });
await once(probe, 'listening').catch(endWithoutPort);
await once(probe.close(), 'close');

// Written into the same object, because `open` hands `settings` to the gateway later.
if (!process.env.GW_TLS_KEY) Object.assign(settings, await ensureSelfSigned(join(dataDir, 'tls')));

if (!process.env.API_TARGET) {
  // Whoever drove on invented streets was never at those places.
  const database = join(dataDir, publicServices ? 'real-streets.sqlite' : 'backend.sqlite');
  // Gigabytes are decimal here: 2 becomes 2,000,000,000.
  const largestFile = fileFor(settings.mediaGb * 1e9);
  const options = { database, largestFile, publicServices, company: true, pagesDir: settings.publicDir, isBehindGateway: true };
  // Not awaited yet, so that closing is registered while the backend still starts. Whoever ends
  // the app during the check of the records then has the backend closed as soon as it is there.
  const backend = keepBackend(options);
  endInOrder(async () => (await backend).close());
  // Some gigabytes are read from the disk when the machine has just been started.
  const told = setTimeout(() => show('Checking the records …'), TELL_AFTER_MS);
  // A failure is told from others by how its message begins, so that wording has to stay in step
  // with whoever throws it. Any other error goes on with its stack.
  const { port } = await backend.catch((error: Error) => {
    if (error.message.startsWith('The records')) end(error.message);
    throw error;
  });
  clearTimeout(told);
  // The backend's port is known only now, so this has to come before the first call of `open`.
  Object.assign(settings, { apiTarget: `http://127.0.0.1:${port}`, namesNetworks: true });
}
const requestLog = join(dataDir, 'requests.log');
logRequestsTo(requestLog);
/**
 * Called at one of two places: at once when there are pages to serve, otherwise after the build.
 */
const open = () => startGateway(settings).catch(endWithoutPort);
// After an update phones go on with the pages that are there until the new ones are built.
const opened = existsSync(settings.publicDir) ? await open() : null;
if (!process.env.GW_PUBLIC_DIR) {
  // The embedded backend's addresses are mere defaults for the build, where `KT_` values are
  // spread over them. With `API_TARGET` there are none. Both go into the mark as well, beside the
  // project and the data folder.
  const addresses = process.env.API_TARGET ? {} : embeddedAddresses;
  const named = Object.entries(process.env).filter(([name]) => name.startsWith('KT_'));
  // There are two ways to fail: a fault that is returned leaves the earlier pages in use and
  // becomes a note, while a rejection ends the start, as there is nothing to show.
  const fault = await finishBuild(settings.publicDir, markOf(projectDir, { addresses, named }, dataDir), async (outDir) => {
    const done = showProgress('Building the pages');
    try {
      // Large, and needed only now.
      const { build, loadEnv, mergeConfig } = await import('vite');
      const { default: config } = await import('../vite.config.ts');
      // What the environment or `.env.local` names stays.
      Object.assign(process.env, { ...addresses, ...loadEnv('production', projectDir, 'KT_') });
      // Vite itself would write a file beside its configuration, where this user may have no right to.
      await build(mergeConfig(config, { configFile: false, logLevel: 'warn', build: { outDir } }));
    } finally {
      // Also after a failed build, so that the progress display doesn't run on beneath the error.
      done();
    }
  }).catch((error: Error) => end(`The pages can't be built: ${error.message}`));
  if (fault) notes.push(`The pages of this version can't be built, so phones get those of the version before: ${fault.message}`);
}
const { port } = opened ?? (await open());
if (!process.env.GW_PUBLIC_DIR) packBeside(settings.publicDir);

const isForAll = ['0.0.0.0', '::'].includes(settings.host);
/**
 * An address that stands for all interfaces is none to open in a browser, hence `localhost`. An
 * IPv6 address needs brackets in a URL, or its colons would run into the port: `::1` becomes
 * `[::1]`.
 */
const host = isForAll ? 'localhost' : isIPv6(settings.host) ? `[${settings.host}]` : settings.host;
/**
 * Stays empty when the gateway listens on one address only, since phones may not reach it at the
 * others.
 */
const phones = Object.values(networkInterfaces())
  .flatMap((addresses) => addresses ?? [])
  .filter(({ family, internal }) => isForAll && family === 'IPv4' && !internal)
  .map(({ address }) => `https://${address}:${port}/kt`);

show(`
Korvel Tambo is ready. Open https://${host}:${port}/kt
${phones.map((address) => `On a phone in the same network: ${address}\n`).join('')}`.trimEnd());
if (!process.env.GW_TLS_KEY) {
  show("The certificate is this machine's own, so the browser asks once whether to trust it.");
}
if (!process.env.API_TARGET && publicServices) {
  // A set, so that a host behind several services is named once.
  const hosts = new Set(Object.values(publicServices).map((address) => new URL(address).host));
  show(`
Streets, places and routes are real. They come from ${[...hosts].join(', ')}:
where phones are and what drivers search for goes there.`);
} else if (!process.env.API_TARGET) {
  show(`
Streets, places and routes are invented: they come from the embedded backend, which needs no internet.
For real ones: STREETS=real npm start, or API_TARGET=https://your.backend npm start`);
} else {
  // A backend elsewhere may come up later, so its silence is only noted and the app keeps running.
  const fault = await silenceOf(settings.apiTarget);
  if (fault) {
    notes.push(
      `API_TARGET: nobody answers at ${settings.apiTarget} now (${fault}). The app has no streets, places and routes until somebody does.`,
    );
  }
}
if (notes.length) show(`\n${notes.join('\n')}`);
show(`
What phones ask is written to ${requestLog}`);
