/*
 * Combines the latest reading of the camera picture with the fix into measures of trust, and acts
 * on them. The calculation is pure; the other function feeds it from the drive's state, stores the
 * result and may declare the driver ready to leave.
 */
import { note } from '../state/diagnostics.ts';
import { drive, type DriveGps, own } from '../state/drive.ts';
import type { SceneContext } from '../state/scene.ts';
import { becomeReady, isClean, isMoving } from './environment.ts';

const { fused } = own('fused');
const ROAD_HINTS = ['near_intersection', 'mid_block', 'near_destination_frontage', 'near_entrance'];

/** How far position and route can be trusted, by the fix and by what the camera sees. */
export function fuse(scene: SceneContext, gps: Readonly<DriveGps>, isNavigating: boolean) {
  const roadConfirmed = ROAD_HINTS.includes(scene.visualPositionHint ?? '') || scene.laneMarkingsVisible === true;
  const seen = typeof scene.confidence === 'number' ? scene.confidence : 0;
  // The stronger source wins, they don't add up: a clean fix gives 0.55, and a scene confidence of
  // 0.4 changes nothing.
  const positionConfidence = Math.max(isClean(gps) ? 0.55 : 0.25, seen);
  // While navigating, a confirmed road adds 0.2, so 0.55 becomes 0.75, never more than 1.
  const routeConfidence = isNavigating && roadConfirmed ? Math.min(1, positionConfidence + 0.2) : positionConfidence;
  return { roadConfirmed, positionConfidence, routeConfidence, hudAllowed: roadConfirmed || isMoving(gps) || isClean(gps) };
}

export function fuseScene(): void {
  const scene = drive.vision.last;
  if (!scene) return;
  Object.assign(fused, fuse(scene, drive.gps, drive.navigating));
  // A road seen by the camera is enough here, even with a poor fix at standstill.
  if (fused.hudAllowed) becomeReady();
  const { hazards = [], communityEventCandidate, timingAdjustment, visualPositionHint } = scene;
  if (hazards.length && !hazards.includes('none')) note('FUSION', 'Hazard candidates', { hazards, communityEventCandidate });
  if (drive.navigating && timingAdjustment && timingAdjustment !== 'unknown') {
    note('FUSION', 'Timing adjustment hint', { timingAdjustment, visualPositionHint });
  }
}
