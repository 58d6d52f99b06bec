/*
 * Keeps one view of the road ahead and paints it on a canvas. Navigation events and the published
 * controller write into that view; on each frame that finds the box visible, it is carried forward
 * with what KT2 knows and then drawn. What asTold returns is only drawn, not kept, so hiding a
 * distant turn doesn't lose it.
 */
import { byId, isShown } from '../../browser/dom.ts';
import { isNextPast } from '../../browser/journey.ts';
import { kt2 } from '../../browser/kt2.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { drawMission } from './mission-drawing.ts';
import { asTold, emptyRoad, type MissionView, nextView, stepView, turnTypeOf } from './mission-view.ts';

const LOOK_AGAIN_MS = 200;
const UNSIZED = { width: 320, height: 135 };

let view: MissionView = emptyRoad();
let frame = 0;

/** Draws into a canvas that fills its box, as often as the screen does, while the box is seen. */
function start(box: HTMLElement): void {
  const canvas = document.createElement('canvas');
  canvas.style.cssText = 'display: block; width: 100%; height: 100%';
  box.append(canvas);
  const pen = canvas.getContext('2d');
  if (!pen) return;

  let size = UNSIZED;
  const fit = ({ width, height }: { width: number; height: number }) => {
    // A box without a width or height gets 320 by 135.
    size = width && height ? { width, height } : UNSIZED;
    const density = window.devicePixelRatio || 1;
    // Setting the width also resets the pen's transform, so the scale below doesn't pile up over
    // repeated resizes. At density 2, 320 by 135 becomes 640 by 270 pixels.
    canvas.width = size.width * density;
    canvas.height = size.height * density;
    pen.scale(density, density);
  };
  fit(box.getBoundingClientRect());
  const sizes = new ResizeObserver(([entry]) => entry && fit(entry.contentRect));
  sizes.observe(box);

  const draw = () => {
    // Asked for before the check, or the loop would end the first time the box is hidden.
    frame = requestAnimationFrame(draw);
    if (!isShown(box)) return;
    view = nextView(view, surroundings());
    drawMission(pen, size.width, size.height, asTold(view, isNextPast()), Date.now());
  };
  draw();

  window.KTMissionControlHUD = {
    setTurnType: (turnType) => void (view.turnType = turnType),
    setCurve: (curve) => void (view.curve = curve),
    destroy() {
      cancelAnimationFrame(frame);
      sizes.disconnect();
    },
  };
  console.log('[KTMissionControl] canvas renderer started');
}

function surroundings() {
  const {
    currentRoadState: road,
    currentRoadName: roadName,
    activeHeading: heading,
    currentSpeedMph,
    routeGet,
    _distanceToManeuverM: metres,
  } = kt2();
  return { road, roadName, heading, metres, mph: currentSpeedMph ?? 0, routeActive: routeGet?.().active === true };
}

function startWhenThere(): void {
  const box = byId('ktMissionControlCanvas');
  if (box) start(box);
  else setTimeout(startWhenThere, LOOK_AGAIN_MS);
}

/** The lower half of the maneuver card. */
export function installMissionHud(): void {
  window.addEventListener('kt:maneuver:update', ({ detail: { type, modifier, distanceM } }) => {
    if (type || modifier) view.turnType = turnTypeOf({ maneuver: { type, modifier } });
    // Holds until a frame finds a distance in KT2, which nextView prefers.
    if (typeof distanceM === 'number') view.metres = distanceM;
  });
  window.addEventListener('kt:nav:step', ({ detail }) => Object.assign(view, stepView(detail)));
  whenReady(startWhenThere);
}
