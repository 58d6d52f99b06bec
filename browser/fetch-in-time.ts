import { sendInTurn, type Turn } from './request-line.ts';
import { noteAnswer, noteSilence } from './silent-servers.ts';

/** The co-pilot may think for more than ten seconds. Uploads and long routes say that they need more. */
const ANSWER_WITHIN_MS = 15_000;

export interface InTime extends RequestInit {
  /** From the question to the end of the answer, the wait for a connection included; a parcel's begins on its way. */
  timeoutMs?: number;
  /** For what may be large: it takes as long as it must, but never falls silent for longer than this. */
  silenceMs?: number;
  turn?: Turn;
  /** Told of each piece that arrives. */
  hear?: () => void;
}

/**
 * The pages' one way to ask a server: none is waited for without end. What a dead spot or a server leaves unanswered
 * keeps its connection, and a browser has only six of them for all that a page asks. The answer comes whole.
 */
export function fetchInTime(what: RequestInfo, inTime: InTime = {}): Promise<Response> {
  const { timeoutMs = ANSWER_WITHIN_MS, silenceMs, turn = 'usual', hear, signal = what instanceof Request ? what.signal : null, ...init } = inTime;
  const trial = new AbortController();
  const giveUp = () => trial.abort(signal!.reason);
  if (signal?.aborted) giveUp();
  signal?.addEventListener('abort', giveUp);
  const server = serverOf(what);
  const isLate = () => trial.abort(new DOMException('no answer in time', 'TimeoutError'));
  let limit = silenceMs === undefined && turn !== 'parcel' ? setTimeout(isLate, timeoutMs) : undefined;
  const onPiece = () => {
    hear?.();
    if (silenceMs === undefined) return;
    clearTimeout(limit);
    limit = setTimeout(isLate, silenceMs);
  };
  const send = async () => {
    const sentAt = Date.now();
    if (turn === 'parcel') limit = setTimeout(isLate, timeoutMs);
    onPiece();
    // eslint-disable-next-line no-restricted-globals -- Everybody else comes through here.
    const answer = await fetch(what, { ...init, signal: trial.signal }).catch((error: unknown) => {
      if (!signal?.aborted) noteSilence(server, sentAt);
      throw error;
    });
    // A gateway also answers for a backend that is away.
    if (answer.status < 500) noteAnswer(server);
    await (silenceMs === undefined ? answer.clone() : tellPieces(answer.clone(), onPiece)).arrayBuffer();
    return answer;
  };
  // Who leaves the page leaves the line, and some requests are to arrive all the same.
  const inTurn = sendInTurn(server, init.keepalive ? 'leaving' : turn, trial, send).catch((error: unknown) => {
    // Phones with WebKit tell only that a request was given up, and not why.
    throw trial.signal.aborted ? trial.signal.reason : error;
  });
  return inTurn.finally(() => {
    clearTimeout(limit);
    signal?.removeEventListener('abort', giveUp);
  });
}

const serverOf = (what: RequestInfo) => new URL(what instanceof Request ? what.url : what, globalThis.location?.href ?? 'http://localhost').host;

/** Nothing follows these, such as a map's tile of the open sea. */
const WITHOUT_BODY = [204, 205];

function tellPieces(answer: Response, hear: () => void): Response {
  hear();
  if (!answer.body || WITHOUT_BODY.includes(answer.status)) return answer;
  const pieces = new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>({
    transform(piece, onward) {
      hear();
      onward.enqueue(piece);
    },
  });
  return new Response(answer.body.pipeThrough(pieces), answer);
}
