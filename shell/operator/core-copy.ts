import { askJson } from '../../browser/requests.ts';

interface Reply {
  ok?: boolean;
  bytes?: number;
}

interface Piece {
  data: string;
  chunk?: number;
  total?: number;
  append?: boolean;
}

/** A whole core is longer than this. */
export const SHORTEST_CORE = 100_000;
const PIECE = 50_000;
/** A whole core goes up slowly. */
const SAVED_WITHIN_MS = 60_000;

/** Puts a copy of the drive page's core, or a piece of one, on the server. The browser asks for the operator's key. */
export const sendCore = (piece: Piece) => askJson<Reply>('/api/korvel-tambo/recover-core', { body: piece, timeoutMs: SAVED_WITHIN_MS });

export function inPieces(text: string): Piece[] {
  const total = Math.ceil(text.length / PIECE);
  return Array.from({ length: total }, (_, chunk) => ({
    data: text.slice(chunk * PIECE, (chunk + 1) * PIECE),
    chunk,
    total,
    append: chunk > 0,
  }));
}
