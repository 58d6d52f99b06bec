/*
 * Hands the thread's messages to answerOrder, imported only once tsx is registered, since a static
 * import would load first.
 */
import { parentPort } from 'node:worker_threads';
import { register } from 'tsx/esm/api';

register();
const { answerOrder } = await import('./route-orders.ts');
parentPort.on('message', answerOrder);
