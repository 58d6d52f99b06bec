import { byId } from '../../browser/dom.ts';
import { isNextPast } from '../../browser/journey.ts';
import { pause } from '../../lib/pause.ts';
import { isOffRoute } from '../navigation/follower.ts';
import { maneuverAhead } from '../navigation/waypoints.ts';
import { note } from '../state/diagnostics.ts';
import { drive, own } from '../state/drive.ts';
import type * as ThreeLibrary from './library.ts';
import type { ArrowScene } from './scene.ts';
import { approachTo, blendHeadings, turnAngle } from './turn-angle.ts';

const AHEAD = 6.8;
const BELOW = 0.55;
/** On a phone that lies down, what the driver reads covers the left half. */
const ASIDE = 1.4;
/** Towards the driver: flat on the road, an arrow to the side would be no more than a line. */
const TILT = 0.65;
const WALKING_MPH = 2.5;
const CALMED = 0.25;
/** Between the arrow and the edge of the screen. */
const MARGIN = 0.85;
const LARGEST = 1.32;
const NOTED_EVERY_MS = 1200;
const IDLE_NOTED_EVERY_MS = 8000;
const ASK_AGAIN_MS = 5000;

const mine = own('stableHeading');
let view: ArrowScene | null = null;
let arrowLength = 0;

/** Which way the phone looks. At a walk the compass wavers, and so its mean counts. */
function steadyHeading(): void {
  const raw = window._ktCompassHeading ?? drive.gps.heading ?? drive.stableHeading ?? 0;
  const isSure = drive.gps.speedMph > WALKING_MPH && window._ktCompassReady;
  mine.stableHeading = drive.stableHeading === null || isSure ? raw : blendHeadings(drive.stableHeading, raw, CALMED);
}

function pose({ arrow, body, bodyMaterial, ring, shadow, camera, halfWidthAt }: ArrowScene): void {
  const maneuver = maneuverAhead();
  // Where nobody knows how far the turn is, it shows as soon as it may be near.
  const metres = drive.place?.weakSignal?.atLeastM ?? drive.place?.toWaypointM;
  arrow.visible = drive.navigating && drive.gps.lat !== null && !isOffRoute() && maneuver !== null && metres !== undefined;
  if (!arrow.visible || !maneuver || metres === undefined) return;

  const now = Date.now();
  // Never into a turn that lies behind the driver.
  const near = isNextPast() ? 0 : approachTo(maneuver.step, metres);
  const angle = turnAngle(maneuver.step);
  const shown = angle * near;
  // A positive yaw turns to the left.
  arrow.rotation.y += (-shown - arrow.rotation.y) * 0.26;
  arrow.rotation.x += (TILT - arrow.rotation.x) * 0.14;
  arrow.position.set(camera.aspect > 1 ? ASIDE : 0, 0.055 * Math.sin(0.0018 * now) - BELOW, -AHEAD);
  const room = (MARGIN * 2 * halfWidthAt(AHEAD)) / (arrowLength * LARGEST);
  arrow.scale.setScalar((1 + 0.32 * near) * Math.min(1, room));
  shadow.scale.setScalar(1.16 + 0.08 * near);
  shadow.material.opacity = 0.15 + 0.18 * near;
  body.scale.setScalar(1 + 0.07 * Math.sin(now * (0.003 + 0.004 * near)));
  bodyMaterial.emissiveIntensity = 0.8 + 0.7 * near;
  ring.rotation.z = 0.0013 * now;

  if (now - arrowRenderer._lastLog < NOTED_EVERY_MS) return;
  arrowRenderer._lastLog = now;
  const degrees = (radians: number) => Math.round((radians * 180) / Math.PI);
  const { type, instruction } = maneuver;
  note('3D', 'MANEUVER_ONLY_ARROW', {
    type,
    instruction,
    distM: Math.round(metres),
    finalDeg: degrees(angle),
    shownDeg: degrees(shown),
    approach: near.toFixed(2),
  });
}

/** What draws the arrow is asked for on the way, perhaps in a dead spot. */
async function loadScene() {
  for (;;) {
    try {
      return await import('./scene.ts');
    } catch (error) {
      note('3D', 'Arrow not loaded yet', { err: String(error) });
      await pause(ASK_AGAIN_MS);
    }
  }
}

/** The arrow over the road. It only draws: where the driver is on the route is told by each fix. */
export const arrowRenderer = {
  ready: false,
  _THREE: null as typeof ThreeLibrary | null,
  _renderer: null as ArrowScene['renderer'] | null,
  _scene: null as ArrowScene['scene'] | null,
  _camera: null as ArrowScene['camera'] | null,
  _arrow: null as ArrowScene['arrow'] | null,
  _headMesh: null as ArrowScene['body'] | null,
  _shaftMesh: null as ArrowScene['body'] | null,
  _headMat: null as ArrowScene['bodyMaterial'] | null,
  _shaftMat: null as ArrowScene['bodyMaterial'] | null,
  _ringMesh: null as ArrowScene['ring'] | null,
  _ringMat: null as ArrowScene['ringMaterial'] | null,
  _shadow: null as ArrowScene['shadow'] | null,
  _lastLog: 0,

  async init(): Promise<void> {
    const canvas = byId<HTMLCanvasElement>('ar3dCanvas');
    if (!canvas) {
      note('3D', 'ar3dCanvas missing');
      return;
    }
    try {
      const { ARROW_LENGTH, buildScene, THREE } = await loadScene();
      arrowLength = ARROW_LENGTH;
      view = buildScene(canvas);
      const { renderer, scene, camera, arrow, body, bodyMaterial, ring, ringMaterial, shadow } = view;
      note('3D', 'Proper road-projection arrow built');
      Object.assign(arrowRenderer, {
        _THREE: THREE,
        _renderer: renderer,
        _scene: scene,
        _camera: camera,
        _arrow: arrow,
        _headMesh: body,
        _shaftMesh: body,
        _headMat: bodyMaterial,
        _shaftMat: bodyMaterial,
        _ringMesh: ring,
        _ringMat: ringMaterial,
        _shadow: shadow,
        ready: true,
      });
      note('3D', 'Float arrow ready');
    } catch (error) {
      note('3D', 'init failed', { err: String(error) });
    }
  },
  frame(): void {
    if (!view) return;
    steadyHeading();
    pose(view);
    const now = Date.now();
    if (now - arrowRenderer._lastLog > IDLE_NOTED_EVERY_MS) {
      arrowRenderer._lastLog = now;
      note('3D', 'frame', { nav: drive.navigating, wpIdx: window.KTWaypoints?._idx ?? -1, ready: arrowRenderer.ready });
    }
    view.renderer.render(view.scene, view.camera);
  },
};

export function installArrowRenderer(): void {
  window.KT3DRenderer = arrowRenderer;
}
