/*
 * Compares the raw environment with what readSettings makes of it and sorts the slips into those
 * that stop the gateway and those worth a note. The raw text is needed because readSettings
 * converts without complaint: a port of "80x" becomes NaN there. Checks go on after a fault, so
 * one run tells them all. A separate probe asks an address whether anybody answers.
 */
import { X509Certificate } from 'node:crypto';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { createSecureContext } from 'node:tls';
import express from 'express';
import { readCertificate } from './certificate.ts';
import type { TlsFiles } from './self-signed.ts';
import { readSettings } from './settings.ts';

export interface SettingsFaults {
  /** What the gateway can't start with. */
  stops: string[];
  /** What it starts with, but hardly as it was meant. */
  notes: string[];
}

/** What the pages read, when they are built: addresses, which may be of this server, and other texts. */
const PAGE_ADDRESSES = [
  ...['MAP_STYLE', 'MAP_STYLE_NIGHT', 'OVERPASS', 'GEOCODER', 'MAPBOX_API', 'SPOTIFY_API', 'OPENAI_API', 'WEB_MAP', 'DETECTOR_WEIGHTS'],
  ...['VIDEO_PLAYER', 'MUSIC_PLAYER'],
].map((name) => `KT_${name}`);
const PAGE_TEXTS = ['KT_VIDEO_SITE', 'KT_VIDEO_SHORT_SITE', 'KT_MUSIC_SITE', 'KT_TEST_DEVICE_ID'];

/** Looks for slips in the settings, and tells them in words for whoever starts the gateway. */
export function checkSettings(env: NodeJS.ProcessEnv): SettingsFaults {
  const stops: string[] = [];
  const notes: string[] = [];
  const settings = readSettings(env);
  // Unset and empty pass, since defaults take their place. Digits alone are allowed, so "-1",
  // "1.5" and "80x" fail by form and a port of 65536 by range.
  const isNumber = (value: string | undefined, least: number, most: number) =>
    !value || (/^\d+$/.test(value) && Number(value) >= least && Number(value) <= most);
  // Parsing alone is too lenient: "localhost:3002" parses with localhost as its scheme, and
  // "https:backend" without any slashes.
  const isAddress = (value: string) => /^https?:\/\/./.test(value) && URL.canParse(value);

  if (!isNumber(env.GW_PORT, 0, 65_535)) stops.push(`GW_PORT is "${env.GW_PORT}": a port is a number up to 65535.`);
  if (!isNumber(env.GW_CONNECTIONS_PER_CLIENT, 1, 1e6))
    stops.push(`GW_CONNECTIONS_PER_CLIENT is "${env.GW_CONNECTIONS_PER_CLIENT}": it is a number from 1.`);
  for (const name of ['OPENAI_ANSWERS_A_DAY', 'OPENAI_TALKS_A_DAY']) {
    if (!isNumber(env[name], 0, 1e9)) stops.push(`${name} is "${env[name]}": it is a number from 0.`);
  }
  if (!isNumber(env.GW_MEDIA_GB, 1, 1e6)) stops.push(`GW_MEDIA_GB is "${env.GW_MEDIA_GB}": it is a number from 1.`);
  if (!isAddress(settings.apiTarget))
    stops.push(`API_TARGET is "${env.API_TARGET}": it needs scheme and host, such as https://backend.example`);
  else if (new URL(settings.apiTarget).pathname !== '/')
    notes.push(`API_TARGET has a path, which is left out: phones are answered by ${new URL(settings.apiTarget).origin}`);
  if (!isAddress(settings.openAiApi))
    notes.push(`OPENAI_BASE_URL is "${env.OPENAI_BASE_URL}": it needs scheme and host, such as https://ai.example/v1`);
  try {
    // Express compiles the list as it is set and throws on an entry it can't read, so an app made
    // for this alone tries it out.
    express().set('trust proxy', settings.proxies);
  } catch (error) {
    stops.push(`GW_PROXIES is "${env.GW_PROXIES}": ${(error as Error).message}`);
  }
  for (const name of ['GW_MUSIC_SERVICE', 'GW_PLATFORM_API']) {
    if (env[name] && !['on', 'off'].includes(env[name])) notes.push(`${name} is "${env[name]}", which counts as off: it is on or off.`);
  }

  if (env.GW_PUBLIC_DIR && !existsSync(join(settings.publicDir, 'korvel-tambo-shell')))
    stops.push(`GW_PUBLIC_DIR: there are no built pages in ${settings.publicDir}`);
  for (const name of ['GW_REGION_DIR', 'GW_CANDIDATE_DIR']) {
    if (env[name] && !existsSync(env[name])) notes.push(`${name}: there is no folder ${env[name]}`);
  }
  // Both must be set or both be empty; a pair that is set is then opened and compared.
  if (Boolean(env.GW_TLS_KEY) !== Boolean(env.GW_TLS_CERT)) stops.push('GW_TLS_KEY and GW_TLS_CERT belong together, and only one is set.');
  else if (env.GW_TLS_KEY) checkCertificate(settings, stops, notes);

  for (const name of PAGE_ADDRESSES) {
    const value = env[name];
    if (value && !value.startsWith('/') && !isAddress(value))
      notes.push(`${name} is "${value}": it needs scheme and host, such as https://maps.example/style.json`);
  }

  const known = new Set([...PAGE_ADDRESSES, ...PAGE_TEXTS]);
  // An empty environment that notes each name readSettings asks for, and answers undefined. A new
  // GW_ setting is thus known by itself, provided it is read even when the others are unset; a KT_
  // one has to join the lists above.
  readSettings(new Proxy({}, { get: (_, name) => void known.add(String(name)) }));
  for (const name of Object.keys(env)) if (/^(GW|KT)_/.test(name) && !known.has(name)) notes.push(`${name} is set, and there is no such setting.`);
  return { stops, notes };
}

function checkCertificate(files: TlsFiles, stops: string[], notes: string[]): void {
  const { tlsKeyFile, tlsCertFile } = files;
  try {
    const pair = readCertificate(files);
    // Throws when the key and the certificate don't fit each other, which reading the two files
    // wouldn't show.
    createSecureContext(pair);
    const { validTo } = new X509Certificate(pair.cert);
    // Only a note, as the server can still start with an expired certificate.
    if (Date.parse(validTo) < Date.now()) notes.push(`The certificate in ${tlsCertFile} ended on ${validTo}: browsers will refuse it.`);
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException;
    stops.push(
      code === 'ENOENT'
        ? `GW_TLS_KEY, GW_TLS_CERT: ${message}`
        : `${tlsKeyFile} and ${tlsCertFile} are no key and its certificate: ${message}`,
    );
  }
}

/** Why nobody answers at an address; null when somebody does, whatever the answer is. */
export async function silenceOf(address: string): Promise<string | null> {
  try {
    // fetch resolves for a 404 or 500 as well, and a redirect is taken as an answer without being
    // followed. After five seconds the signal gives up.
    await fetch(address, { method: 'HEAD', redirect: 'manual', signal: AbortSignal.timeout(5000) });
    return null;
  } catch (error) {
    // Node's fetch says just "fetch failed" and keeps the reason, such as a refused connection, in
    // the cause. A timeout has no cause and speaks for itself.
    return ((error as Error).cause as Error | undefined)?.message ?? (error as Error).message;
  }
}
