import { installChromium, installPackages, run } from './prepare.mjs';

installPackages();
const CHROMIUM = installChromium();

console.log('Types and lint …');
run(process.execPath, ['scripts/check.mjs']);
console.log('Tests …');
run(process.execPath, ['node_modules/vitest/vitest.mjs', 'run'], { CHROMIUM, NO_PICTURES: '1' });
