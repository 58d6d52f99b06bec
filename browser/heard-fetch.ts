const SILENCE_MS = 8000;

/**
 * Fetches for as long as anything arrives. What was asked for before a dead spot is often never answered, and nobody tells:
 * a page would wait for as long as it is open, and the connection would keep everything else waiting, such as a new route.
 */
export async function fetchHeard(what: RequestInfo, silenceMs = SILENCE_MS): Promise<Response> {
  const request = new Request(what);
  const trial = new AbortController();
  const giveUp = () => trial.abort(request.signal.reason);
  if (request.signal.aborted) giveUp();
  request.signal.addEventListener('abort', giveUp);
  let silence: ReturnType<typeof setTimeout> | undefined;
  const hear = () => {
    clearTimeout(silence);
    silence = setTimeout(() => trial.abort(new DOMException('no answer in time', 'TimeoutError')), silenceMs);
  };
  hear();
  try {
    // eslint-disable-next-line no-restricted-globals -- Its limit is the silence.
    return tellPieces(await fetch(request, { signal: trial.signal }), hear);
  } catch (error) {
    clearTimeout(silence);
    throw error;
  }
}

/** Nothing follows these, such as a map's tile of the open sea. */
const WITHOUT_BODY = [204, 205];

/** The same answer, which tells of each piece that arrives. */
export function tellPieces(answer: Response, hear: () => void): Response {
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
