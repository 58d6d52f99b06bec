// Types of every app and the linter, side by side.
import { execFile } from 'node:child_process';
import { installPackages, projectDir } from './prepare.mjs';

const PROGRAMS = ['tsconfig.json', 'tsconfig.node.json', 'one-page/tsconfig.json', 'drive-core/tsconfig.json', 'room/demo/tsconfig.json'];

installPackages();
/**
 * Answers false for a failure instead of rejecting, so `Promise.all` waits for every tool and one
 * run shows all their complaints.
 */
const tool = (name, ...args) =>
  new Promise((resolve) => {
    // Node ends a child whose output exceeds `maxBuffer`, so a long list of errors would otherwise
    // be cut short.
    execFile(process.execPath, [`node_modules/${name}`, ...args], { cwd: projectDir, maxBuffer: Infinity }, (error, stdout, stderr) => {
      if (error) console.error(stdout || stderr || error.message);
      resolve(!error);
    });
  });

const passed = await Promise.all([
  ...PROGRAMS.map((program) => tool('typescript/bin/tsc', '-p', program)),
  tool('oxlint/bin/oxlint'),
]);
if (passed.includes(false)) process.exitCode = 1;
