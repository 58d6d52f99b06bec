import { appendFileSync, renameSync, statSync } from 'node:fs';

const LARGEST_BYTES = 20_000_000;

/**
 * Writes what the gateway says of each request into a file, and leaves the screen to what whoever started it needs: the
 * address to open, and the codes that stand in for mails. The file before the current one stays, others go.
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
      if (typeof said[0] !== 'string' || !said[0].startsWith('[gateway]')) return show(...said);
      write(`${new Date().toISOString()} ${said.map((part) => (part instanceof Error ? part.stack : String(part))).join(' ')}\n`);
    };
  }
}
