import { parentPort, workerData } from 'node:worker_threads';
import { register } from 'tsx/esm/api';

register();
const { startBackend } = await import('../backend/server.ts');
const { whyUnusable } = await import('../backend/database-file.ts');
const { port, close } = await startBackend(workerData).catch((error) => {
  // Of an error of this kind only the code would reach the other thread.
  throw error.code?.startsWith('SQLITE_') ? new Error(whyUnusable(workerData.database, error)) : error;
});
// oxlint-disable-next-line unicorn/require-post-message-target-origin -- threads have none
parentPort.postMessage(port);
parentPort.once('message', () => void close().then(() => process.exit()));
