import { createHash, X509Certificate } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { setTimeout } from 'node:timers/promises';
import { type Browser, type BrowserContext, chromium } from 'playwright-core';
import type { TlsFiles } from '../../gateway/self-signed.ts';
import { findChromium } from '../../scripts/prepare.mjs';

/** Has a test picture for its camera, and asks nobody outside for anything. */
const FLAGS = [
  '--use-fake-device-for-media-stream',
  '--use-fake-ui-for-media-stream',
  '--autoplay-policy=no-user-gesture-required',
  '--ignore-certificate-errors',
  '--disable-quic',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--no-first-run',
  '--process-per-site',
];
/** A test's pages end before code that was optimised for them has paid, and other tests need the processors. */
const UNOPTIMISED = '--js-flags=--no-opt --no-maglev --single-threaded-gc';
/** Draws maps without a graphics card, and only maps: for the page around them that would take too long. */
const UNSEEN_FLAGS = ['--use-angle=swiftshader', '--enable-unsafe-swiftshader', '--ignore-gpu-blocklist', '--disable-gpu-compositing'];

/** Trusts the certificate by its key: of a page with a doubtful one Chromium keeps no file for the next visit. */
function trust(tlsCertFile: string): string {
  const key = new X509Certificate(readFileSync(tlsCertFile)).publicKey.export({ type: 'spki', format: 'der' });
  return `--ignore-certificate-errors-spki-list=${createHash('sha256').update(key).digest('base64')}`;
}

interface BrowserOptions extends Partial<TlsFiles> {
  visible?: boolean;
  /** Who measures a page wants its code as fast as on a phone. */
  optimises?: boolean;
}

export async function launchBrowser({ tlsCertFile, visible = false, optimises = visible }: BrowserOptions = {}): Promise<Browser> {
  const executablePath = findChromium({ hasWindow: visible });
  if (!executablePath) throw new Error('No Chromium found. Install it, or name one in CHROMIUM.');
  const args = [...FLAGS, ...(tlsCertFile ? [trust(tlsCertFile)] : []), ...(optimises ? [] : [UNOPTIMISED]), ...(visible ? [] : UNSEEN_FLAGS)];
  return chromium.launch({ executablePath, headless: !visible, args });
}

export const ANSWER_LIMIT_MS = 5000;

/** Now and then Chromium never answers that something is closed. It ends with the process that started it. */
export async function closeInTime(closing: Browser | BrowserContext): Promise<void> {
  await Promise.race([closing.close(), setTimeout(ANSWER_LIMIT_MS, undefined, { ref: false })]);
}
