/*
 * Draws the detector's findings over the camera's picture. The canvas has its own, usually
 * smaller, resolution and is stretched by its style, so boxes are scaled from video pixels to
 * canvas pixels. Canvas and pen are shared state: until the canvas has been ensured, drawing and
 * clearing do nothing.
 */
import { byId } from '../../browser/dom.ts';
import type { VisionDetection } from '../../lib/vision-detection.ts';

const ID = 'ktVisionCanvas';
const LONGEST_SIDE = 720;
const SMALLEST = { width: 320, height: 180 };
const DRAWN = 6;
const DRAWN_FROM = 0.55;
const LABEL_HEIGHT = 20;

let canvas: HTMLCanvasElement | null = null;
let pen: CanvasRenderingContext2D | null = null;
let holdsBoxes = false;
let size = { width: 0, height: 0 };

/** The canvas over the camera's picture, made where the page has none. */
export function ensureCanvas(): void {
  canvas = byId<HTMLCanvasElement>(ID);
  if (!canvas) {
    canvas = Object.assign(document.createElement('canvas'), { id: ID });
    document.body.append(canvas);
  }
  pen = canvas.getContext('2d', { alpha: true });
  Object.assign(canvas.style, {
    position: 'absolute',
    inset: '0',
    width: '100%',
    height: '100%',
    pointerEvents: 'none',
    background: 'transparent',
    zIndex: '2',
  });
}

/**
 * A 1920×1080 video gives a scale of 0.375 and a canvas of 720×405. Small videos are not enlarged
 * by the scale, but each side is raised to its minimum, so the proportions may differ from the
 * video's.
 */
export function canvasSize(videoWidth: number, videoHeight: number): { width: number; height: number } {
  const scale = Math.min(1, LONGEST_SIDE / Math.max(videoWidth, videoHeight));
  return {
    width: Math.max(SMALLEST.width, Math.round(videoWidth * scale)),
    height: Math.max(SMALLEST.height, Math.round(videoHeight * scale)),
  };
}

/** Setting a size costs a new canvas, so it is only set when it changes. */
function fitCanvas(canvas: HTMLCanvasElement, video: HTMLVideoElement): void {
  const wanted = canvasSize(video.videoWidth, video.videoHeight);
  if (wanted.width === size.width && wanted.height === size.height) return;
  size = wanted;
  Object.assign(canvas, wanted);
}

export function clearBoxes(): void {
  // With nothing drawn since the last clearing, there is nothing to wipe.
  if (!canvas || !pen || !holdsBoxes) return;
  pen.clearRect(0, 0, canvas.width, canvas.height);
  holdsBoxes = false;
}

export function drawBoxes(detections: VisionDetection[], video: HTMLVideoElement): void {
  if (!canvas || !pen) return;
  fitCanvas(canvas, video);
  pen.clearRect(0, 0, canvas.width, canvas.height);
  holdsBoxes = detections.length > 0;
  pen.lineWidth = 2;
  pen.font = '12px system-ui, -apple-system, sans-serif';
  pen.textBaseline = 'top';
  // The cut to six comes before the score check, so a weak detection among the first six uses up a
  // place.
  for (const { class: name, score, bbox } of detections.slice(0, DRAWN)) {
    if (score < DRAWN_FROM) continue;
    // Width and height have separate factors because the minimum size can change the proportions.
    const [x, y] = [canvas.width / video.videoWidth, canvas.height / video.videoHeight];
    const [left, top] = [bbox[0] * x, bbox[1] * y];
    const label = `${name || 'object'} ${Math.round(score * 100)}%`;
    pen.strokeStyle = 'rgba(168, 85, 247, 0.92)';
    pen.strokeRect(left, top, bbox[2] * x, bbox[3] * y);
    pen.fillStyle = 'rgba(10, 10, 20, 0.72)';
    // The label sits above its box. With a top of 8 it would start at -12, so it is held at 0 and
    // overlaps the box; its width ends at the canvas's right edge.
    pen.fillRect(left, Math.max(0, top - LABEL_HEIGHT), Math.min(pen.measureText(label).width + 12, canvas.width - left), LABEL_HEIGHT);
    pen.fillStyle = '#fff';
    pen.fillText(label, left + 6, Math.max(0, top - 18));
  }
}
