// @ts-expect-error The library has no types for it.
import MapWorker from 'maplibre-gl/dist/maplibre-gl-worker.mjs';

/**
 * The map library's worker, which would wait for ever for a tile. What was asked for before a dead spot is often never
 * answered, and its connections would keep everything else waiting, such as a new route.
 */
const ANSWER_WITHIN_MS = 8000;

const ask = self.fetch.bind(self);

self.fetch = async (what, options) => {
  const request = new Request(what, options);
  const patience = new AbortController();
  const timer = setTimeout(() => patience.abort(new DOMException('no answer in time', 'TimeoutError')), ANSWER_WITHIN_MS);
  const giveUp = () => patience.abort(request.signal.reason);
  if (request.signal.aborted) giveUp();
  request.signal.addEventListener('abort', giveUp);
  try {
    return await ask(request, { signal: patience.signal });
  } finally {
    clearTimeout(timer);
  }
};

// The build would leave out what nobody names.
Object.assign(self, { MapWorker });
