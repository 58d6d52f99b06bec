import { load, type ObjectDetection } from '@tensorflow-models/coco-ssd';
import { setWasmPaths } from '@tensorflow/tfjs-backend-wasm';
import plain from '@tensorflow/tfjs-backend-wasm/wasm-out/tfjs-backend-wasm.wasm?url';
import simd from '@tensorflow/tfjs-backend-wasm/wasm-out/tfjs-backend-wasm-simd.wasm?url';
import { env, setBackend } from '@tensorflow/tfjs-core';
import { fetchFiles } from '../../browser/files.ts';
import { fetchInTime } from '../../browser/fetch-in-time.ts';

/** What the page sends: first the address of the weights, then one picture at a time. */
export type ModelRequest = { weights: string } | { picture: ImageBitmap };
export type ModelReply = { found: Awaited<ReturnType<ObjectDetection['detect']>> } | { error: string };

/** Everything else goes first. */
const SILENCE_MS = 60_000;

let model: ObjectDetection | undefined;

/**
 * One file after the other, each to its end: phones open only a few connections to a server, and on a weak signal the
 * weights would hold all of them for minutes while the map and a new way wait.
 */
const fetchInTurn = (address: string, options?: RequestInit): Promise<Response> =>
  fetchInTime(address, { ...options, priority: 'low', silenceMs: SILENCE_MS, turn: 'telling' });

/** On the processor: the graphics chip has the map to draw, and web views of some phones lend it to no worker. */
async function loadModel(weights: string): Promise<ModelReply> {
  // It wants to know of a build for threads too, which no page of ours may use.
  setWasmPaths({ 'tfjs-backend-wasm.wasm': plain, 'tfjs-backend-wasm-simd.wasm': simd, 'tfjs-backend-wasm-threaded-simd.wasm': simd });
  await fetchFiles([simd]);
  if (!(await setBackend('wasm'))) throw new Error('this phone runs no WebAssembly');
  env().platform.fetch = fetchInTurn;
  model = await load({ base: 'lite_mobilenet_v2', modelUrl: weights });
  return { found: [] };
}

async function detect(picture: ImageBitmap): Promise<ModelReply> {
  const canvas = new OffscreenCanvas(picture.width, picture.height);
  canvas.getContext('2d', { willReadFrequently: true })!.drawImage(picture, 0, 0);
  picture.close();
  return { found: await model!.detect(canvas as unknown as HTMLCanvasElement) };
}

self.addEventListener('message', async ({ data }: MessageEvent<ModelRequest>) => {
  const reply = await ('weights' in data ? loadModel(data.weights) : detect(data.picture)).catch((error: unknown) => ({ error: String(error) }));
  // eslint-disable-next-line unicorn/require-post-message-target-origin -- A worker's only listener is its page.
  self.postMessage(reply);
});
