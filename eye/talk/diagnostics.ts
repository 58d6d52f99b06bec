const MOST_KEPT = 200;
const MOST_SHOWN = 50;

interface Entry {
  t: string;
  cat: 'command' | 'vision';
  msg: string;
  data?: unknown;
}

const ring: Entry[] = [];

/** Remembers what the Eye was told and saw, for this page's life. */
export function eyeLog(cat: Entry['cat'], msg: string, data?: unknown): void {
  ring.push({ t: new Date().toISOString(), cat, msg, ...(data !== undefined && { data }) });
  if (ring.length > MOST_KEPT) ring.shift();
}

export function eyeDiag(): Entry[] {
  console.table(ring.slice(-MOST_SHOWN));
  return ring;
}
