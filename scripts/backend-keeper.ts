import { once } from 'node:events';
import { createInterface } from 'node:readline';
import { setTimeout as wait } from 'node:timers/promises';
import { Worker } from 'node:worker_threads';

const AGAIN_AFTER_MS = 500;
/**
 * Without a limit, what nobody needs any more stays for as long as there is memory. The invented world takes 300 MB, and
 * what phones have sent nearly as much. Reaching the limit would end the gateway, too, so it lies well above both.
 */
const resourceLimits = { maxOldGenerationSizeMb: 800 };

export interface KeptBackend {
  port: number;
  /** Ends it in good order, with its records in one file. */
  close(): Promise<void>;
}

/**
 * Runs the embedded backend in a thread of its own, so that the gateway goes on whatever the backend does. Should it
 * end, it starts again on the same port: phones notice a moment without answers, and the app goes on.
 */
export async function keepBackend(options: object, thread = new URL('backend-thread.mjs', import.meta.url)): Promise<KeptBackend> {
  let running: Worker | null = null;
  let isWanted = true;
  const start = async (port: number): Promise<number> => {
    const worker = new Worker(thread, { workerData: { ...options, port }, resourceLimits, stdout: true, stderr: true });
    running = worker;
    worker.on('exit', () => (running = null));
    // Through this thread's console, which knows what belongs on the screen.
    for (const said of [worker.stdout, worker.stderr]) createInterface(said).on('line', (line) => console.log(line));
    const [taken] = (await once(worker, 'message')) as [number];
    worker.on('error', (error) => console.error('[backend] ended, and starts again:', error));
    worker.on('exit', () => void restart(taken));
    return taken;
  };
  const restart = async (port: number): Promise<void> => {
    if (isWanted) await wait(AGAIN_AFTER_MS);
    if (!isWanted) return;
    await start(port).catch((error: unknown) => {
      console.error('[backend] did not start:', error);
      return restart(port);
    });
  };
  const port = await start(0);
  return {
    port,
    async close() {
      isWanted = false;
      if (!running) return;
      const ended = once(running, 'exit');
      // oxlint-disable-next-line unicorn/require-post-message-target-origin -- threads have none
      running.postMessage('close');
      await ended;
    },
  };
}
