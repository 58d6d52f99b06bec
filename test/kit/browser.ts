import { setTimeout } from 'node:timers/promises';
import { type Browser, type BrowserContext, chromium } from 'playwright-core';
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
];
/** A test's pages end before code that was optimised for them has paid. */
const UNOPTIMISED = '--js-flags=--no-opt --no-maglev';
/** Draws maps without a graphics card, and only maps: for the page around them that would take too long. */
const UNSEEN_FLAGS = ['--use-angle=swiftshader', '--enable-unsafe-swiftshader', '--ignore-gpu-blocklist', '--disable-gpu-compositing'];

/** Who measures a page wants its code as fast as on a phone. */
export async function launchBrowser({ visible = false, optimises = visible }: { visible?: boolean; optimises?: boolean } = {}): Promise<Browser> {
  const executablePath = findChromium({ hasWindow: visible });
  if (!executablePath) throw new Error('No Chromium found. Install it, or name one in CHROMIUM.');
  return chromium.launch({ executablePath, headless: !visible, args: [...FLAGS, ...(optimises ? [] : [UNOPTIMISED]), ...(visible ? [] : UNSEEN_FLAGS)] });
}

const CLOSE_LIMIT_MS = 5000;

/** Now and then Chromium never answers that something is closed. It ends with the process that started it. */
export async function closeInTime(closing: Browser | BrowserContext): Promise<void> {
  await Promise.race([closing.close(), setTimeout(CLOSE_LIMIT_MS, undefined, { ref: false })]);
}
