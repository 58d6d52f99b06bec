/*
 * Estimates how many lanes the driver has and which of them to take. `laneModel.update` gets the
 * count from the scene, the step or the speed, picks a side by the best source at hand, and turns
 * both into an index. The result goes to `laneModel.state` and the shared guidance state alike.
 */
import { drive, type DriveGps, type LaneState, own } from '../state/drive.ts';
import type { SceneContext } from '../state/scene.ts';
import type { Maneuver, Waypoint } from './waypoint.ts';

type On = Partial<Pick<Maneuver & Waypoint, 'instruction' | 'name' | 'highway'>> | null | undefined;
type Scene = SceneContext | null | undefined;
type Gps = Pick<DriveGps, 'speedMph'> | null | undefined;

const MOST_LANES = 8;
const HIGHWAY = /interstate|highway|freeway|parkway|turnpike|i[- ]?\d/i;

const isYes = (value: unknown) => value === true || value === 'yes';
const isOneWay = (told: Pick<SceneContext, 'oneway' | 'direction'> | null | undefined) => isYes(told?.oneway) || told?.direction === 'one_way';

/** Lanes in the driver's direction. */
export function estimateLaneCount(on?: On, scene?: Scene, gps?: Gps): number {
  const mph = gps?.speedMph ?? 0;
  const oneWay = isOneWay(on?.highway) || isOneWay(scene);
  const seen = Number(scene?.laneCount);
  if (seen > 0 && Number.isFinite(seen)) {
    // The camera counts both directions, so a two-way road is halved and rounded up: 5 lanes give
    // 3, and 12 are cut to 8 and give 4. One-way roads keep the full count.
    const lanes = Math.min(MOST_LANES, Math.max(1, Math.round(seen)));
    return oneWay ? lanes : Math.ceil(lanes / 2);
  }
  const { isExit, isMerge, isHighway } = on?.highway ?? {};
  // At 50 mph on a one-way highway this is 3. The guesses below serve steps without such a record.
  if (isExit || isMerge || isHighway) return (mph > 45 ? 2 : 1) + Number(oneWay);
  if (HIGHWAY.test(on?.instruction || on?.name || '') || mph > 55) return 2 + Number(oneWay);
  if (mph > 40) return 2;
  return mph > 25 && oneWay ? 2 : 1;
}

/** Counted from the left. */
export function preferredIndex(side: string | null, laneCount?: number): number {
  const count = Math.max(1, laneCount || 1);
  if (side === 'left') return 0;
  // The middle leans left when the count is even: index 1 of 4 lanes, index 0 of 2.
  return side === 'right' ? count - 1 : Math.floor((count - 1) / 2);
}

function choice(on: On, scene: Scene, advice?: string | null): Pick<LaneState, 'preferredSide' | 'reason' | 'confidence'> {
  const memory = drive.guidance.laneMemory;
  const { isExit, isMerge, side } = on?.highway ?? {};
  const seen = scene?.recommendedLaneSide;
  // From here down the sources get weaker, and their confidence falls with them; the first that
  // names a side wins.
  if (seen && seen !== 'unknown') return { preferredSide: seen, reason: 'vision', confidence: 0.86 };
  if ((isExit || isMerge) && side) return { preferredSide: side, reason: isExit ? 'exit_side' : 'merge_side', confidence: 0.82 };
  // An expired memory may still be there, as it is cleared in `rememberLane`, hence the check of
  // the time.
  if (memory?.side && memory.expiresAt > Date.now()) return { preferredSide: memory.side, reason: 'lane_memory', confidence: 0.74 };
  return { preferredSide: advice || 'center', reason: 'guidance', confidence: 0.45 };
}

export const laneModel = {
  state: { laneCount: 1, preferredSide: 'center', preferredIndex: 0, confidence: 0, reason: 'default', updatedAt: 0 } as LaneState,
  estimateLaneCount,
  preferredIndex,
  update(on?: On, scene?: Scene, gps?: Gps, advice?: string | null, phase?: string): LaneState {
    const laneCount = estimateLaneCount(on, scene, gps);
    const chosen = choice(on, scene, advice);
    // In `execute` with visible markings this adds 0.14, which takes the camera's 0.86 to the full
    // 1.
    const surer = (phase === 'execute' ? 0.08 : 0) + (scene?.laneMarkingsVisible ? 0.06 : 0);
    // A new object each time, so a state that somebody kept from before does not change under
    // them.
    laneModel.state = {
      ...chosen,
      laneCount,
      preferredIndex: preferredIndex(chosen.preferredSide, laneCount),
      confidence: Math.min(1, chosen.confidence + surer),
      phase: phase ?? 'unknown',
      updatedAt: Date.now(),
    };
    own('guidance').guidance.laneModel = laneModel.state;
    return laneModel.state;
  },
};

export function installLaneModel(): void {
  window.KTLaneModel = laneModel;
}
