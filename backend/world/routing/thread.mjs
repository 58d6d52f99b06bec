import { parentPort } from 'node:worker_threads';
import { register } from 'tsx/esm/api';

register();
const { routeOptions } = await import('./options.ts');
const { answerWith } = await import('../../routing/answer.ts');

// The answer leaves as text: the thread that passes it on then has nothing left to do.
parentPort.on('message', ({ request, port }) => {
  // oxlint-disable-next-line unicorn/require-post-message-target-origin -- threads have none
  port.postMessage(answerWith(routeOptions(request), request));
});
