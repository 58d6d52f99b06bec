import { defineConfig } from 'vitest/config';
import LongestFirst from './scripts/longest-first.ts';

export default defineConfig({
  test: {
    silent: 'passed-only',
    maxWorkers: '100%',
    reporters: ['default', './scripts/closing-line.ts'],
    sequence: { sequencer: LongestFirst },
    projects: [
      {
        test: {
          name: 'unit',
          // They start faster than processes.
          pool: 'threads',
          include: ['**/*.test.ts'],
          exclude: ['test/browser/**', 'test/hostile/pages/**', 'node_modules/**', 'dist/**'],
          // For busy machines, too.
          testTimeout: 180_000,
          hookTimeout: 180_000,
          expect: { poll: { timeout: 15_000 } },
        },
      },
      {
        test: {
          name: 'browser',
          include: ['test/browser/**/*.test.ts', 'test/hostile/pages/**/*.test.ts'],
          globalSetup: 'test/kit/global-setup.ts',
          // Each takes a few seconds on an idle machine.
          testTimeout: 180_000,
          hookTimeout: 60_000,
          // Servers answer in real time while a page's clock runs as fast as it can: on a busy machine an answer may come too late.
          retry: 1,
          expect: { poll: { timeout: 15_000 } },
          // Files share their worker's browser and modules: starting both takes longer than many a test.
          isolate: false,
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
