import { appendFileSync, renameSync, statSync } from 'node:fs';
import { shortened } from '../gateway/log.ts';

const LARGEST_BYTES = 20_000_000;
/** Room for where an error comes from. */
const LONGEST_LINE = 2000;

/** What whoever started the app needs: the codes that stand in for mails, and that something is wrong with it. */
const FOR_THE_SCREEN = /^\[backend\] (one-time code|ended|did not start|no room|photos and videos)/;

/**
 * Writes what is said of requests into a file, and leaves the screen to the rest. The file before the current one stays,
 * others go.
 */
export function logRequestsTo(file: string): void {
  let size = statSync(file, { throwIfNoEntry: false })?.size ?? 0;
  const write = (line: string) => {
    if (size > LARGEST_BYTES) {
      renameSync(file, `${file}.old`);
      size = 0;
    }
    appendFileSync(file, line);
    size += line.length;
  };
  for (const how of ['log', 'warn', 'error'] as const) {
    const show = console[how].bind(console);
    console[how] = (...said: unknown[]) => {
      if (FOR_THE_SCREEN.test(String(said[0]))) return show(...said);
      try {
        const line = said.map((part) => (part instanceof Error ? part.stack : String(part))).join(' ');
        write(`${new Date().toISOString()} ${shortened(line, LONGEST_LINE)}\n`);
      } catch {
        // Whoever drives needs an answer, also from a full disk.
      }
    };
  }
}
