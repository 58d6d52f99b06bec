import { type Browser, chromium } from 'playwright-core';
import { findChromium } from '../../scripts/prepare.mjs';

/** Draws maps without a graphics card, has a test picture for its camera, and asks nobody outside for anything. */
const FLAGS = [
  '--use-angle=swiftshader',
  '--enable-unsafe-swiftshader',
  '--ignore-gpu-blocklist',
  // Only maps need the imitated graphics card. Through it, the page around them would take most of a drive's time.
  '--disable-gpu-compositing',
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

export async function launchBrowser({ visible = false } = {}): Promise<Browser> {
  const executablePath = findChromium();
  if (!executablePath) throw new Error('No Chromium found. Install it, or name one in CHROMIUM.');
  return chromium.launch({ executablePath, headless: !visible, args: FLAGS });
}
