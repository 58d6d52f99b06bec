import { installChromium, installPackages, run } from './prepare.mjs';

installPackages();
const CHROMIUM = installChromium();

console.log('Types and lint …');
run(process.execPath, ['scripts/check.mjs']);
console.log('Tests …');
// Memory in large pages, where the system has them: a password's hash alone fills 32 MB anew each time.
run(process.execPath, ['node_modules/vitest/vitest.mjs', 'run'], { CHROMIUM, NO_PICTURES: '1', GLIBC_TUNABLES: 'glibc.malloc.hugetlb=1' });
