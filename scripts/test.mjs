import { installChromium, installPackages, installWebKit, run } from './prepare.mjs';

installPackages();
const CHROMIUM = installChromium();
installWebKit();

console.log('Types and lint …');
run(process.execPath, ['scripts/check.mjs']);
console.log('Tests …');
// The invented world is built of many small things that stay: with room for them, much less is cleared away in vain.
const ROOMY = '--max-semi-space-size=64';
// Memory in large pages, where the system has them: a password's hash alone fills 32 MB anew each time.
run(process.execPath, [ROOMY, 'node_modules/vitest/vitest.mjs', 'run'], { CHROMIUM, NO_PICTURES: '1', GLIBC_TUNABLES: 'glibc.malloc.hugetlb=1' });
