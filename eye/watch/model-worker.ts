import { load, type ObjectDetection } from '@tensorflow-models/coco-ssd';
import { setWasmPaths } from '@tensorflow/tfjs-backend-wasm';
import plain from '@tensorflow/tfjs-backend-wasm/wasm-out/tfjs-backend-wasm.wasm?url';
import simd from '@tensorflow/tfjs-backend-wasm/wasm-out/tfjs-backend-wasm-simd.wasm?url';
import { env, setBackend } from '@tensorflow/tfjs-core';
import { fetchFiles } from '../../browser/files.ts';

/** What the page sends: first the address of the weights, then one picture at a time, and files that were wanted meanwhile. */
export type ModelRequest = { weights: string } | { picture: ImageBitmap } | { file: ArrayBuffer | null };
export type ModelReply = { found: Awaited<ReturnType<ObjectDetection['detect']>> } | { error: string } | { wanted: string };

let model: ObjectDetection | undefined;

const awaited: Array<(file: ArrayBuffer | null) => void> = [];

/** The page fetches: only there is it known what else waits for a connection. Files come in the order in which they were wanted. */
const fetchByPage = (address: string): Promise<Response> =>
  new Promise((resolve, reject) => {
    awaited.push((file) => (file ? resolve(new Response(file)) : reject(new Error(`${address} was lost`))));
    send({ wanted: address });
  });

// eslint-disable-next-line unicorn/require-post-message-target-origin -- A worker's only listener is its page.
const send = (reply: ModelReply) => self.postMessage(reply);

/** On the processor: the graphics chip has the map to draw, and web views of some phones lend it to no worker. */
async function loadModel(weights: string): Promise<ModelReply> {
  // It wants to know of a build for threads too, which no page of ours may use.
  setWasmPaths({ 'tfjs-backend-wasm.wasm': plain, 'tfjs-backend-wasm-simd.wasm': simd, 'tfjs-backend-wasm-threaded-simd.wasm': simd });
  await fetchFiles([new URL(simd, location.href).href], fetchByPage);
  if (!(await setBackend('wasm'))) throw new Error('this phone runs no WebAssembly');
  env().platform.fetch = fetchByPage;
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
  if ('file' in data) return awaited.shift()!(data.file);
  send(await ('weights' in data ? loadModel(data.weights) : detect(data.picture)).catch((error: unknown) => ({ error: String(error) })));
});
