import { fetchInTime } from '../../browser/fetch-in-time.ts';
import { fetchFiles } from '../../browser/files.ts';
import { outside } from '../../browser/page/addresses.ts';
import type { VisionDetection } from '../../lib/vision-detection.ts';
import type { ModelReply, ModelRequest } from './model-worker.ts';

/** The model looks at no more than this, and a smaller picture is handed over sooner. */
const LONGEST_SIDE = 640;

/** Everything else goes first. */
const SILENCE_MS = 60_000;

/** Finds objects in the video's current picture; one call at a time. */
export type DetectObjects = (video: HTMLVideoElement) => Promise<VisionDetection[]>;

/** Starts the model in a worker: seconds of arithmetic that the page and its map must not wait for. */
export async function loadModel(): Promise<DetectObjects> {
  const { default: address } = await import('./model-worker.ts?worker&url');
  await fetchFiles([address]);
  const worker = new Worker(address, { type: 'module' });
  bringFiles(worker);
  try {
    await ask(worker, { weights: new URL(outside.detectorWeights, location.href).href });
  } catch (error) {
    worker.terminate();
    throw error;
  }
  return async (video) => {
    const { videoWidth, videoHeight } = video;
    const scale = Math.min(1, LONGEST_SIDE / Math.max(videoWidth, videoHeight));
    const picture = await createImageBitmap(video, { resizeWidth: Math.round(videoWidth * scale), resizeHeight: Math.round(videoHeight * scale) });
    const [x, y] = [videoWidth / picture.width, videoHeight / picture.height];
    const found = await ask(worker, { picture }, [picture]);
    return found.map(({ bbox: [left, top, width, height], ...seen }) => ({ ...seen, bbox: [left * x, top * y, width * x, height * y] }));
  };
}

/** Brings what the worker wants, one after the other: on a weak signal the weights take minutes. */
function bringFiles(worker: Worker): void {
  let brought = Promise.resolve();
  const bring = async (address: string) => {
    const get = async () => {
      const answer = await fetchInTime(address, { priority: 'low', silenceMs: SILENCE_MS, turn: 'spare' });
      return answer.ok ? answer.arrayBuffer() : null;
    };
    const file = await get().catch(() => null);
    worker.postMessage({ file } satisfies ModelRequest, file ? [file] : []);
  };
  worker.addEventListener('message', ({ data }: MessageEvent<ModelReply>) => {
    if ('wanted' in data) brought = brought.then(() => bring(data.wanted));
  });
}

function ask(worker: Worker, request: ModelRequest, given: Transferable[] = []): Promise<VisionDetection[]> {
  return new Promise((resolve, reject) => {
    const heard = new AbortController();
    const answer = (settle: () => void) => {
      heard.abort();
      settle();
    };
    worker.addEventListener(
      'message',
      ({ data }: MessageEvent<ModelReply>) => {
        if (!('wanted' in data)) answer(() => ('error' in data ? reject(new Error(data.error)) : resolve(data.found)));
      },
      heard,
    );
    worker.addEventListener('error', ({ message }) => answer(() => reject(new Error(message || 'no detector script'))), heard);
    worker.postMessage(request, given);
  });
}
