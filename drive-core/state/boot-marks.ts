import { note } from './diagnostics.ts';

const t0 = performance.now();
const marks: Array<{ name: string; ms: number; data: object }> = [];

/** Notes how far the page has come, in ms since its script began. */
export function markBoot(name: string, data: object = {}): number {
  const ms = Math.round(performance.now() - t0);
  marks.push({ name, ms, data });
  // The first one is taken before there is anything to note it in.
  if (window.KTDiag) note('BOOT', name, { ms, ...data });
  return ms;
}

const summary = () => marks.map(({ ms, name }) => `${ms}ms ${name}`).join('\n') || 'No boot marks yet';

export function installBootMarks(): void {
  window.KTBootMark = { t0, marks, mark: markBoot, summary };
  markBoot('script parsed');
}
