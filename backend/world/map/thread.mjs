/*
 * Answers each message with one packed map tile, on the port that came with it.
 */
import { parentPort } from 'node:worker_threads';
import { register } from 'tsx/esm/api';

// Must run before the import below, which is dynamic because static ones load first.
register();
const { packedTile } = await import('./tiles.ts');

// oxlint-disable-next-line unicorn/require-post-message-target-origin -- threads have none
parentPort.on('message', ({ tile, port }) => port.postMessage(packedTile(tile)));
