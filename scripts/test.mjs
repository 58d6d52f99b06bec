import { installChromium, installPackages, run } from './prepare.mjs';

installPackages();
const CHROMIUM = installChromium();
const tool = (name, ...args) => run(process.execPath, [`node_modules/${name}`, ...args], { CHROMIUM });

console.log('Types …');
tool('typescript/bin/tsc', '-p', 'tsconfig.json');
tool('typescript/bin/tsc', '-p', 'tsconfig.node.json');
console.log('Lint …');
tool('oxlint/bin/oxlint');
console.log('Tests …');
tool('vitest/vitest.mjs', 'run');
