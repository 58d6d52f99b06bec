const heardAt = new Map<string, number>();
const silent = new Set<string>();
const waiting = new Set<() => void>();

/** A request had no answer in time. Where others had one meanwhile, the server is there. */
export function noteSilence(server: string, askedAt: number): void {
  if ((heardAt.get(server) ?? 0) < askedAt) silent.add(server);
}

export function noteAnswer(server: string): void {
  heardAt.set(server, Date.now());
  if (silent.delete(server)) for (const ask of waiting) ask();
}

/** Calls whoever has given up for a while once a server answers again after silence, until the function that it gives is called. */
export function whenHeardAgain(ask: () => void): () => void {
  waiting.add(ask);
  return () => void waiting.delete(ask);
}
