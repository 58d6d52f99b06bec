import { parentPort, workerData } from 'node:worker_threads';
import { register } from 'tsx/esm/api';

register();
const { startBackend } = await import('../backend/server.ts');
const { port } = await startBackend(workerData);
// oxlint-disable-next-line unicorn/require-post-message-target-origin -- threads have none
parentPort.postMessage(port);
