import type { Page } from 'playwright-core';

/** What went wrong in the page without anybody catching it. */
export interface Faults {
  /** Faults that a test provokes and expects. */
  allow(pattern: RegExp): void;
  /** Throws when there were others. */
  check(): void;
}

export function collectFaults(page: Page): Faults {
  const found: string[] = [];
  const allowed: RegExp[] = [];
  page.on('pageerror', (error) => found.push(error.stack ?? error.message));
  // A module that can't be installed is only logged, so that a driver keeps the rest of the page.
  page.on('console', (line) => {
    if (line.type() === 'error' && line.text().includes('failed to install')) found.push(line.text());
  });
  return {
    allow: (pattern) => void allowed.push(pattern),
    check() {
      const unexpected = found.filter((fault) => !allowed.some((pattern) => pattern.test(fault)));
      if (unexpected.length > 0) throw new Error(`The page had faults:\n${unexpected.join('\n')}`);
    },
  };
}
