/*
 * Paints a row of lanes across the bottom 11% of the canvas, the preferred one in cyan with an
 * arrow. Every repaint reads the current drive and waypoint state afresh, and drawLane paints one
 * lane at a time. Between calls only the time of the last draw is kept.
 */
import { byId } from '../../browser/dom.ts';
import { readStep } from '../../lib/route/route-step.ts';
import { drive } from '../state/drive.ts';
import { estimateLaneCount, preferredIndex } from './lane-model.ts';
import { maneuverAhead, waypoints } from './waypoints.ts';

const EVERY_MS = 100;

const pen = () => byId<HTMLCanvasElement>('arCanvas')?.getContext('2d') ?? null;

/** Lanes at the foot of the camera's picture, the one to take lit up. */
export const laneRenderer = {
  _lastDraw: 0,
  draw(): void {
    const draw = pen();
    const now = Date.now();
    // Within 100 ms of the last draw nothing is touched, so the earlier picture stays and callers
    // may call as often as they like.
    if (!draw || now - laneRenderer._lastDraw < EVERY_MS) return;
    laneRenderer._lastDraw = now;

    const { width, height } = draw.canvas;
    const area = Math.round(height * 0.11);
    const areaTop = height - area;
    draw.clearRect(0, areaTop, width, area);
    const ahead = maneuverAhead();
    const count = waypoints.current() ? estimateLaneCount(ahead, drive.vision.last, drive.gps) : 2;
    // The strip is already cleared by now, so a count below one leaves it empty instead of showing
    // old lanes.
    if (count < 1) return;
    const lit = preferredIndex(readStep(ahead?.step ?? {}).side, count);
    const laneWidth = Math.round((width * 0.55) / count);
    const laneHeight = Math.round(area * 0.72);
    const top = areaTop + Math.round(area * 0.14);
    // Three lanes on a canvas 1000 wide get 183 each, 549 together, so the row starts at 226.
    const left = Math.round((width - laneWidth * count) / 2);
    for (let lane = 0; lane < count; lane += 1) drawLane(draw, left + lane * laneWidth, top, laneWidth, laneHeight, lane === lit);
  },
  clear(): void {
    const draw = pen();
    draw?.clearRect(0, 0, draw.canvas.width, draw.canvas.height);
  },
};

function drawLane(draw: CanvasRenderingContext2D, left: number, top: number, width: number, height: number, isLit: boolean): void {
  const colour = (opacity: number) => `rgba(${isLit ? '0, 245, 255' : '255, 255, 255'}, ${opacity})`;
  draw.beginPath();
  // Taking 4 off each side leaves a gap of 8 between neighbouring lanes.
  if ('roundRect' in draw) draw.roundRect(left + 4, top, width - 8, height, 8);
  else (draw as CanvasRenderingContext2D).rect(left + 4, top, width - 8, height);
  draw.fillStyle = colour(isLit ? 0.28 : 0.06);
  draw.fill();
  draw.lineWidth = 2;
  draw.strokeStyle = colour(isLit ? 0.9 : 0.28);
  draw.stroke();
  if (!isLit) return;

  const size = 0.28 * Math.min(width, height);
  const [x, y] = [left + width / 2, top + height / 2];
  draw.beginPath();
  draw.moveTo(x, y - size);
  draw.lineTo(x + 0.5 * size, y + 0.3 * size);
  draw.lineTo(x, y + 0.05 * size);
  draw.lineTo(x - 0.5 * size, y + 0.3 * size);
  draw.closePath();
  draw.fillStyle = colour(0.95);
  draw.fill();
}

export function installLaneStrip(): void {
  window.KTLaneRenderer = laneRenderer;
}
