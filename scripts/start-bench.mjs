/*
 * Installs the packages and Chromium first, then registers tsx, without which Node couldn't load
 * the bench's TypeScript.
 */
import { installChromium, installPackages } from './prepare.mjs';

installPackages();
process.env.CHROMIUM = installChromium();

const { register } = await import('tsx/esm/api');
register();
await import('./bench.ts');
