/*
 * Installs the packages and Chromium, with a window where there is a display, then runs the drive
 * through tsx.
 */
import { hasDisplay, installChromium, installPackages } from './prepare.mjs';

installPackages();
process.env.CHROMIUM = installChromium({ hasWindow: hasDisplay });

const { register } = await import('tsx/esm/api');
register();
await import('./drive.ts');
