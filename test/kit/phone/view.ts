import { hold } from './outside-work.ts';

const [WIDTH, HEIGHT] = [1280, 720];
const SIZE = 480;
/** On a busy machine. */
const MODEL_MS = 30_000;
const GROUND = [[0, '#9bc3e6'], [0.45, '#dfe8ee'], [0.46, '#6b6f72'], [1, '#4a4d50']] as const;

const canvas = Object.assign(document.createElement('canvas'), { width: WIDTH, height: HEIGHT });

/** Draws a road with things on it: characters that the real object detector takes for what they show. */
export function drawView(things: string): void {
  const pen = canvas.getContext('2d')!;
  const ground = pen.createLinearGradient(0, 0, 0, HEIGHT);
  for (const [at, colour] of GROUND) ground.addColorStop(at, colour);
  pen.fillStyle = ground;
  pen.fillRect(0, 0, WIDTH, HEIGHT);
  pen.font = `${SIZE}px "Noto Color Emoji", sans-serif`;
  pen.textAlign = 'center';
  const seen = [...new Intl.Segmenter().segment(things)];
  for (const [i, { segment }] of seen.entries()) pen.fillText(segment, (WIDTH / seen.length) * (i + 0.5), HEIGHT * 0.83);
}

export function filmView(things: string): MediaStream {
  const stream = canvas.captureStream();
  drawView(things);
  return stream;
}

/** The detector thinks in real time, and the clock waits for it as it does for a reply. */
export function installDetectorWork(): void {
  window.Worker = class extends Worker {
    constructor(address: string | URL, options?: WorkerOptions) {
      super(address, options);
      if (!String(address).includes('model-worker')) return;
      const { postMessage } = this;
      this.postMessage = (...given: unknown[]) => {
        void hold(new Promise((resolve) => this.addEventListener('message', resolve, { once: true })), 'detector', MODEL_MS);
        Reflect.apply(postMessage, this, given);
      };
    }
  };
}
