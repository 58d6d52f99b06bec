/*
 * Paints one frame of the road ahead onto a canvas, from the view, the size and the time it is
 * given. The road's outline is worked out once per frame, and road surface and lanes are laid out
 * as shares of its width, so they bend together. Later drawings cover earlier ones: ground, road,
 * lanes, arrow, then texts. No state is kept between frames; movement comes from `now` and the
 * view's dash offset.
 */
import { formatFtMi } from './hud-figures.ts';
import { DASH, type MissionView } from './mission-view.ts';

const GROUND = '#0b0416';
const ACCENT = '168, 85, 247';
/** Lanes, arrow and distance. */
const HIGHLIGHT = '34, 211, 238';

interface Road {
  /** The left and right ends of the edges nearest to the driver and at the horizon. */
  near: [number, number];
  far: [number, number];
  horizon: number;
  bottom: number;
}

/**
 * A positive curve moves the horizon far to the right and the near end slightly. At width 400 and
 * curve 1 the near edges lie at 48 and 400, the far ones at 266 and 310; at curve 0 they are 24
 * and 376, 178 and 222.
 */
function roadOn(width: number, height: number, curve: number): Road {
  const vanishing = 0.5 * width + 0.22 * curve * width;
  const shift = 0.06 * curve * width;
  return {
    near: [0.06 * width + shift, 0.94 * width + shift],
    far: [vanishing - 0.055 * width, vanishing + 0.055 * width],
    horizon: 0.26 * height,
    bottom: height,
  };
}

/**
 * A share of 0 is the left edge and 1 the right. The same share at both ends gives a line that
 * runs towards the horizon with the road.
 */
const across = ([left, right]: [number, number], share: number) => left + (right - left) * share;

type Pen = CanvasRenderingContext2D;

/** A first-person view of the road ahead: its bend, its lanes, the next turn and how far it is. */
export function drawMission(pen: Pen, width: number, height: number, view: MissionView, now: number): void {
  const road = roadOn(width, height, view.curve);
  // The canvas keeps its last frame, which has to go before the new one is drawn.
  pen.clearRect(0, 0, width, height);
  pen.fillStyle = GROUND;
  pen.fillRect(0, 0, width, height);
  drawRoad(pen, road);
  drawLanes(pen, road, view);
  drawDirection(pen, width, height, view.turnType, now);
  if (view.roadName) drawRoadName(pen, width, height, view.roadName);
  // Whoever sets out has no way to go until then.
  if (view.routeActive && view.metres !== null && view.turnType !== 'depart') drawDistance(pen, width, height, view.metres);
}

/**
 * Lays down the path alone; the caller sets the fill and paints it. The shares run from 0 to 1
 * across the road.
 */
function strip(pen: Pen, { near, far, horizon, bottom }: Road, from: number, to: number): void {
  pen.beginPath();
  pen.moveTo(across(near, from), bottom);
  pen.lineTo(across(far, from), horizon);
  pen.lineTo(across(far, to), horizon);
  pen.lineTo(across(near, to), bottom);
  pen.closePath();
}

/**
 * Stop 0 is at the horizon and stop 1 at the bottom edge, so colours gain strength towards the
 * driver.
 */
function downwards(pen: Pen, { horizon, bottom }: Road, stops: Array<[at: number, colour: string]>): CanvasGradient {
  const gradient = pen.createLinearGradient(0, horizon, 0, bottom);
  for (const [at, colour] of stops) gradient.addColorStop(at, colour);
  return gradient;
}

function drawRoad(pen: Pen, road: Road): void {
  const { near, far, horizon, bottom } = road;
  strip(pen, road, 0, 1);
  pen.fillStyle = downwards(pen, road, [
    [0, 'rgba(38, 22, 66, 0.5)'],
    [1, 'rgba(22, 12, 40, 0.96)'],
  ]);
  pen.fill();
  glowing(pen, ACCENT, 12, () => {
    for (const side of [0, 1]) line(pen, [near[side]!, bottom], [far[side]!, horizon]);
  });
  // The band of light reaches 20 px past the road on both sides and fades to nothing there.
  const [left, right] = [far[0] - 20, far[1] + 20];
  const band = pen.createLinearGradient(left, 0, right, 0);
  for (const [at, alpha] of [[0, 0], [0.5, 0.9], [1, 0]] as const) band.addColorStop(at, `rgba(${ACCENT}, ${alpha})`);
  pen.fillStyle = band;
  pen.fillRect(left, horizon - 2, right - left, 4);
}

function drawLanes(pen: Pen, road: Road, { laneCount, activeLanes, dashOffset }: MissionView): void {
  // At least one lane, or the shares below would be divided by zero.
  const lanes = Math.max(1, laneCount);
  pen.fillStyle = downwards(pen, road, [
    [0, `rgba(${HIGHLIGHT}, 0)`],
    [0.5, `rgba(${HIGHLIGHT}, 0.06)`],
    [1, `rgba(${HIGHLIGHT}, 0.16)`],
  ]);
  for (let lane = 0; lane < lanes; lane++) {
    // An empty list of active lanes means that all are lit.
    if (activeLanes.length > 0 && !activeLanes.includes(lane)) continue;
    // Lane 1 of 4 covers the shares 0.25 to 0.5.
    strip(pen, road, lane / lanes, (lane + 1) / lanes);
    pen.fill();
  }
  pen.save();
  pen.strokeStyle = 'rgba(255, 255, 255, 0.7)';
  pen.lineWidth = 1.5;
  pen.setLineDash([DASH.on, DASH.off]);
  pen.lineDashOffset = dashOffset;
  // Dashes stand between lanes, not at the edges: three lanes get two lines, a single lane none.
  for (let i = 1; i < lanes; i++) {
    line(pen, [across(road.near, i / lanes), road.bottom], [across(road.far, i / lanes), road.horizon]);
  }
  pen.restore();
}

/**
 * Whatever `draw` changes on the pen, such as its opacity or shadow, is undone by the restore, so
 * drawings that follow aren't affected.
 */
function glowing(pen: Pen, colour: string, blur: number, draw: () => void): void {
  pen.save();
  pen.strokeStyle = pen.fillStyle = `rgb(${colour})`;
  pen.shadowColor = `rgb(${colour})`;
  pen.shadowBlur = blur;
  pen.lineWidth = 2.5;
  draw();
  pen.restore();
}

type Point = [x: number, y: number];

function line(pen: Pen, ...points: Point[]): void {
  pen.beginPath();
  // On an empty path the first `lineTo` merely sets the starting point, so no `moveTo` is needed.
  for (const point of points) pen.lineTo(...point);
  pen.stroke();
}

/** In a low box the proportions alone would leave nothing to read at a glance. */
const LEAST_ARROW_PX = 40;
const LEAST_TEXT_PX = 16;

function drawDirection(pen: Pen, width: number, height: number, turnType: string, now: number): void {
  const turn = turnType.toLowerCase();
  const [x, y] = [0.5 * width, 0.56 * height];
  // In a box of 300 by 150 the share gives 24 px, so the least size of 40 applies.
  const size = Math.max(LEAST_ARROW_PX, 0.16 * Math.min(width, height));
  glowing(pen, HIGHLIGHT, 14, () => {
    // Left and right are looked for anywhere in the type, so "slight left" counts; what is neither
    // a side nor a U-turn gets the chevrons.
    if (/left|right/.test(turn)) drawTurn(pen, x, y, size, turn);
    else if (/^u-?turn$/.test(turn)) drawUTurn(pen, x, y, size);
    else drawChevrons(pen, x, y, size, now);
  });
}

function drawTurn(pen: Pen, x: number, y: number, size: number, turn: string): void {
  const side = turn.includes('right') ? 1 : -1;
  // The share of a half circle that the arc sweeps: the sharper the turn, the further it comes
  // round.
  const sharpness = turn.includes('sharp') ? 0.85 : turn.includes('slight') ? 0.3 : 0.55;
  const reach = 0.48 * size;
  const radius = 0.72 * reach;
  const middle = x + 0.35 * side * reach;
  // An arc that leaves the road's direction towards its side.
  const start = side > 0 ? Math.PI : 0;
  // Angles grow clockwise on a canvas. A plain right turn runs from π to 1.55π, up from the left
  // and just over the top; a left turn is its mirror image, drawn anticlockwise from 0.
  const end = start + side * sharpness * Math.PI;
  pen.beginPath();
  pen.arc(middle, y, radius, start, end, side < 0);
  pen.stroke();
  const [endX, endY] = [middle + radius * Math.cos(end), y + radius * Math.sin(end)];
  const head = 0.18 * size;
  // The tip lies `head` pixels out to the turn's side, however far the arc has swept.
  line(pen, [endX, endY - 0.7 * head], [endX + side * head, endY], [endX, endY + 0.7 * head]);
}

function drawUTurn(pen: Pen, x: number, y: number, size: number): void {
  const radius = 0.38 * size;
  pen.beginPath();
  // Anticlockwise from 0 to π leads over the top, from the right end to the left, where the head
  // points down.
  pen.arc(x, y, radius, 0, Math.PI, true);
  pen.stroke();
  line(pen, [x - radius - 0.12 * size, y], [x - radius, y + 0.18 * size], [x - radius + 0.12 * size, y]);
}

/** A pulse runs down the road, towards the driver. */
function drawChevrons(pen: Pen, x: number, y: number, size: number, now: number): void {
  const span = 0.52 * size;
  for (const place of [0, 1, 2]) {
    const at = y + (place - 1) * 0.72 * 0.42 * size;
    // Each chevron lags 1.1 radians behind the one above it, which makes the brightness travel
    // downwards. The floor of 0.25 keeps all three visible.
    pen.globalAlpha = Math.max(0.25, 0.4 + 0.6 * Math.sin(now / 350 - 1.1 * place));
    line(pen, [x - 0.5 * span, at + 0.32 * span], [x, at - 0.32 * span], [x + 0.5 * span, at + 0.32 * span]);
  }
}

function label(pen: Pen, weight: number, height: number): void {
  // The text takes a tenth of the height: 30 px in a box of 300, but 16 px in one of 120.
  pen.font = `${weight} ${Math.max(LEAST_TEXT_PX, Math.round(0.1 * height))}px system-ui, sans-serif`;
  pen.textAlign = 'center';
  pen.textBaseline = 'middle';
}

const WIDEST_NAME = 0.55;

/** A name too wide loses its end, letter by letter. */
export function fittingName(name: string, fits: (text: string) => boolean): string {
  let shown = name;
  // From the second round on, the two characters cut are the ellipsis and one letter: "Elm
  // Street", "Elm Stre…", "Elm Str…". At four characters it stops, whether or not the text fits.
  while (!fits(shown) && shown.length > 4) shown = `${shown.slice(0, -2)}…`;
  return shown;
}

function drawRoadName(pen: Pen, width: number, height: number, name: string): void {
  pen.save();
  // The font must be set before the name is measured, as the widths depend on it.
  label(pen, 700, height);
  pen.fillStyle = '#fff';
  pen.shadowColor = '#000';
  pen.shadowBlur = 6;
  const shown = fittingName(name, (text) => pen.measureText(text).width <= WIDEST_NAME * width);
  pen.fillText(shown, 0.5 * width, 0.14 * height);
  pen.restore();
}

function drawDistance(pen: Pen, width: number, height: number, metres: number): void {
  const [x, y] = [0.5 * width, 0.92 * height];
  glowing(pen, HIGHLIGHT, 10, () => {
    label(pen, 800, height);
    // A lane's dashes would cross it out.
    pen.strokeStyle = GROUND;
    pen.lineWidth = 5;
    pen.lineJoin = 'round';
    pen.shadowColor = 'transparent';
    // The dark outline comes first and without glow; the bright text is then filled over its inner
    // half.
    pen.strokeText(formatFtMi(metres), x, y);
    pen.shadowColor = `rgb(${HIGHLIGHT})`;
    pen.fillText(formatFtMi(metres), x, y);
  });
}
