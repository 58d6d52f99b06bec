import { parentPort } from 'node:worker_threads';
import { register } from 'tsx/esm/api';

register();
const { routeOptions } = await import('./options.ts');
const { featuresOf } = await import('./features.ts');

// The answer leaves as text: the thread that passes it on then has nothing left to do.
parentPort.on('message', (request) => {
  const options = routeOptions(request);
  const answer = request.asFeatures ? { ok: true, features: featuresOf(options) } : { ok: true, result: { options } };
  // oxlint-disable-next-line unicorn/require-post-message-target-origin -- threads have none
  parentPort.postMessage(options.length ? JSON.stringify(answer) : null);
});
