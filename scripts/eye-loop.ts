/**
 * Draws the short loop that stands for the Eye at work: `node --import tsx scripts/eye-loop.ts`. Needs ffmpeg, which
 * nothing else here does.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { launchBrowser } from '../test/kit/browser.ts';

/**
 * 96 frames at 24 a second make a loop of 4 seconds. The side must stay even, because yuv420p
 * halves the colour planes in both directions.
 */
const SIDE = 360;
const FRAMES = 96;
const FRAMES_A_SECOND = 24;
const folder = fileURLToPath(new URL('../public/assets/korvel-eye', import.meta.url));

/** A road at dusk, seen from behind the wheel. `turn` goes from 0 to 1, where the loop closes. Runs in the browser. */
function drawFrame({ side, turn }: { side: number; turn: number }): string {
  // The canvas is reused from frame to frame. Setting its size clears it and resets the pen, so no
  // glow or colour carries over.
  const canvas = document.querySelector('canvas') ?? document.body.appendChild(document.createElement('canvas'));
  canvas.width = canvas.height = side;
  const pen = canvas.getContext('2d')!;
  const horizon = side * 0.46;
  const middle = side / 2;
  // Back at 0 when `turn` reaches 1. Whatever moves must repeat after a whole turn like this, or
  // the loop jumps where it closes.
  const wave = Math.sin(turn * 2 * Math.PI);

  const sky = pen.createLinearGradient(0, 0, 0, horizon);
  sky.addColorStop(0, '#0a0318');
  sky.addColorStop(0.7, '#3b1178');
  sky.addColorStop(1, '#c065ff');
  pen.fillStyle = sky;
  pen.fillRect(0, 0, side, horizon);
  pen.fillStyle = '#1b0a36';
  pen.beginPath();
  pen.moveTo(0, horizon);
  // Hills as shares of the side: how far across, and how high above the horizon.
  for (const [x, height] of [[0, 0.07], [0.13, 0.12], [0.27, 0.05], [0.42, 0.02], [0.6, 0.03], [0.74, 0.1], [0.9, 0.06], [1, 0.09]] as const) {
    pen.lineTo(x * side, horizon - height * side);
  }
  pen.lineTo(side, horizon);
  pen.fill();
  pen.fillStyle = '#100620';
  pen.fillRect(0, horizon, side, side - horizon);

  /** A point of the road: sideways in half widths, and how far ahead, from 0 at the bonnet to 1 at the horizon. */
  const at = (sideways: number, ahead: number): [number, number] => {
    // Perspective: nearness falls from 14/15 at the bonnet to exactly 0 at the horizon, where the
    // road's edges meet. Times 1.08 that gives 1.008, so the near end lies just below the
    // picture's lower edge.
    const near = 1 / (1 + ahead * 14) - 1 / 15;
    return [middle + sideways * side * 0.72 * near, horizon + (side - horizon) * near * 1.08];
  };
  const strip = (from: number, to: number, left: number, right: number, colour: string) => {
    pen.fillStyle = colour;
    pen.beginPath();
    // On an empty path the first `lineTo` acts as a `moveTo`, and `fill` closes the shape.
    for (const [x, y] of [at(left, from), at(right, from), at(right, to), at(left, to)]) pen.lineTo(x, y);
    pen.fill();
  };
  strip(0, 1, -1, 1, '#211936');
  strip(0, 1, -0.97, -0.93, '#e8dcff');
  strip(0, 1, 0.93, 0.97, '#e8dcff');
  const dashes = 9;
  // As the shift grows from 0 to 1, each dash moves to where the one before it was, so the pattern
  // repeats. Dash 0 then falls below 0, and a negative number to the power of 1.6 is NaN: that
  // dash has passed the viewer and is skipped.
  for (let dash = 0; dash <= dashes; dash++) {
    // Three dashes pass in each loop.
    const ahead = ((dash - ((turn * 3) % 1)) / dashes) ** 1.6;
    if (Number.isNaN(ahead)) continue;
    strip(ahead, ahead + 0.035 + ahead * 0.06, -0.025, 0.025, '#ffffff');
  }

  // The car ahead drifts between 0.175 and 0.205 of the way to the horizon. Its size changes
  // against that, so it shrinks as it draws away.
  const [carX, carY] = at(0.45, 0.19 + wave * 0.015);
  const size = side * (0.115 - wave * 0.006);
  pen.fillStyle = '#07030d';
  pen.beginPath();
  // Both boxes are measured upwards from the point on the road; the body and the narrower cabin
  // overlap, so they fill as one outline.
  pen.roundRect(carX - size / 2, carY - size * 0.72, size, size * 0.6, size * 0.12);
  pen.roundRect(carX - size * 0.36, carY - size, size * 0.72, size * 0.4, size * 0.14);
  pen.fill();
  pen.fillStyle = '#ff3b4e';
  pen.shadowColor = '#ff3b4e';
  pen.shadowBlur = 12;
  pen.fillRect(carX - size * 0.44, carY - size * 0.5, size * 0.2, size * 0.1);
  pen.fillRect(carX + size * 0.24, carY - size * 0.5, size * 0.2, size * 0.1);

  // What the Eye has found, and where it looks next.
  const reach = size * (0.78 + 0.05 * Math.sin(turn * 6 * Math.PI));
  pen.strokeStyle = pen.shadowColor = '#3ddc84';
  pen.shadowBlur = 8;
  pen.lineWidth = side / 90;
  const [x, y] = [carX, carY - size * 0.55];
  // Four corner brackets, one for each pair of signs. Each arm covers the outer 45 percent of the
  // reach, which leaves gaps between them.
  for (const [right, down] of [[1, 1], [1, -1], [-1, 1], [-1, -1]] as const) {
    pen.beginPath();
    pen.moveTo(x + right * reach, y + down * reach * 0.55);
    pen.lineTo(x + right * reach, y + down * reach);
    pen.lineTo(x + right * reach * 0.55, y + down * reach);
    pen.stroke();
  }
  // Without this the band of light would glow green as well.
  pen.shadowBlur = 0;
  // The band starts at the top, is at the bottom at half a turn and returns, slowing at both ends.
  const scan = side * (0.5 - 0.5 * Math.cos(turn * 2 * Math.PI));
  const light = pen.createLinearGradient(0, scan - side * 0.12, 0, scan + side * 0.12);
  light.addColorStop(0, 'rgba(168, 85, 247, 0)');
  light.addColorStop(0.5, 'rgba(190, 120, 255, 0.5)');
  light.addColorStop(1, 'rgba(168, 85, 247, 0)');
  pen.fillStyle = light;
  pen.fillRect(0, scan - side * 0.12, side, side * 0.24);
  // Only the base64 part after the comma goes back, since the result of `evaluate` has to be
  // serialisable.
  return canvas.toDataURL('image/jpeg', 0.95).split(',')[1]!;
}

const encoder = spawn(
  'ffmpeg',
  ['-y', '-loglevel', 'error', '-f', 'image2pipe', '-framerate', String(FRAMES_A_SECOND), '-i', '-',
   '-c:v', 'libx264', '-preset', 'veryslow', '-crf', '30', '-pix_fmt', 'yuv420p', '-movflags', '+faststart', '-map_metadata', '-1', '-bitexact',
   join(folder, 'korvel-eye-loop.mp4')],
  { stdio: ['pipe', 'inherit', 'inherit'] },
); // prettier-ignore
const browser = await launchBrowser();
const page = await browser.newPage();
// The script runner names inner functions through this helper, which the page lacks.
await page.evaluate('globalThis.__name = (inner) => inner');
// `turn` stops at 95/96: a frame at 1 would equal the first and make the loop stall for a moment.
for (let frame = 0; frame < FRAMES; frame++) {
  const picture = Buffer.from(await page.evaluate(drawFrame, { side: SIDE, turn: frame / FRAMES }), 'base64');
  if (frame === 0) await writeFile(join(folder, 'korvel-eye-loop.jpg'), picture);
  // `write` answers false when the pipe's buffer is full; waiting for `drain` keeps frames from
  // piling up in memory.
  if (!encoder.stdin.write(picture)) await once(encoder.stdin, 'drain');
}
// The end of the input tells ffmpeg to finish the file; without it, `close` would never come.
encoder.stdin.end();
await Promise.all([once(encoder, 'close'), browser.close()]);
