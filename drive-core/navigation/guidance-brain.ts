/*
 * Turns the next waypoint and the metres left to it into a phase, a text for the bar on the page,
 * a spoken line and the guidance state. `update` first scores how far position and camera can be
 * trusted, then words the maneuver, stores it, redraws the bar and speaks when the phase has
 * changed. The score is also renewed on each navigation pass, and each score feeds the next one.
 * Reads go through `drive`, writes through `mine`.
 */
import { byId } from '../../browser/dom.ts';
import { readStep } from '../../lib/route/route-step.ts';
import { note } from '../state/diagnostics.ts';
import { drive, type DriveGps, type GuidancePhase, own, type ReadonlyDrive } from '../state/drive.ts';
import type { SceneContext } from '../state/scene.ts';
import { coachSpeech, type HighwayMeta, laneAdvice, rememberLane } from './highway.ts';
import { laneModel } from './lane-model.ts';
import { onNavPass } from './nav-tick.ts';
import { stability, type TimingProfile } from './stability.ts';
import { maneuverAt, type Waypoint } from './waypoint.ts';
import { waypoints } from './waypoints.ts';
import { isCompassDeparture } from './wording.ts';

const mine = own('guidance', 'fused');

const CLEAN_M = 45;
const WEAK_M = 85;
const MOVING_MPH = 1.2;
const ROAD_HINTS = ['mid_block', 'near_intersection', 'near_destination_frontage', 'near_entrance'];

export interface Confidence {
  /** 0 to 1. */
  score: number;
  level: 'high' | 'medium' | 'low' | 'blocked';
  gpsClean: boolean;
  moving: boolean;
  roadSeen: boolean;
}

const seesRoad = (scene: SceneContext | null) =>
  Boolean(scene && (scene.laneMarkingsVisible || ROAD_HINTS.includes(scene.visualPositionHint ?? '')));

/** How far guidance can be trusted. What was known before counts for a little. */
export function confidenceIn({ accuracy, speedMph }: Readonly<DriveGps>, scene: SceneContext | null, before: number): Confidence {
  // An unknown accuracy is not clean, but it does not block either: `isBlocked` asks for a known
  // accuracy worse than 85 m.
  const gpsClean = accuracy !== null && accuracy <= CLEAN_M;
  const moving = speedMph >= MOVING_MPH;
  const roadSeen = seesRoad(scene);
  // The parts add up to 1 at most. A clean position on the move without a visible road gives 0.5,
  // then 0.6, then 0.62 as the last score feeds in, and so stays medium. High takes both a clean
  // position and a visible road, since no other pair gets beyond 0.7.
  const sum = (gpsClean ? 0.32 : 0) + (moving ? 0.18 : 0) + (roadSeen ? 0.3 : 0) + Math.min(0.2, before * 0.2);
  const score = Math.min(1, Math.max(0, sum));
  const isBlocked = accuracy !== null && accuracy > WEAK_M && !roadSeen && !moving;
  const level = isBlocked ? 'blocked' : score >= 0.72 ? 'high' : score >= 0.46 ? 'medium' : 'low';
  return { score, level, gpsClean, moving, roadSeen };
}

/**
 * Tested from the nearest bound outward, so the profile has to keep executeM <= warnM <= prepM.
 * Bounds belong to the nearer phase: with a prepM of 400, 400 m is `prepare`, 700 m still
 * `preview` and 701 m `cruise`.
 */
export function phaseAt(metres: number, { prepM, warnM, executeM }: TimingProfile): GuidancePhase {
  if (metres <= executeM) return 'execute';
  if (metres <= warnM) return 'commit';
  if (metres <= prepM) return 'prepare';
  return metres <= prepM * 1.75 ? 'preview' : 'cruise';
}

interface Meta {
  displayInstruction?: string;
  distMeters?: number;
  timing?: TimingProfile;
  [detail: string]: unknown;
}

function adviceFor(scene: SceneContext | null, highway: HighwayMeta | undefined, side: string): string {
  // What the camera recommends wins over the text of the step. An exit or merge that names no side
  // gives `center`.
  const seen = scene?.recommendedLaneSide;
  if (seen && seen !== 'unknown') return seen;
  if (highway?.isExit || highway?.isMerge) return laneAdvice(highway);
  return side === 'continue' ? 'center' : side;
}

function confidence(gps: Readonly<DriveGps>, scene: SceneContext | null, fused: ReadonlyDrive['fused']): Confidence {
  const found = confidenceIn(gps, scene, fused.routeConfidence || 0);
  // Stored for the next call to build on, so calling this twice with the same input can still move
  // the score.
  Object.assign(mine.fused, { routeConfidence: found.score, hudAllowed: found.level !== 'blocked' });
  return found;
}

/** One step of guidance in phases. The pass of each second speaks itself, so nobody calls this while it runs. */
function update(gps: Readonly<DriveGps>, waypoint: Waypoint | null, metres: number): void {
  if (!drive.navigating || !waypoint || gps.lat === null || gps.lng === null) return;
  const scene = drive.vision.last;
  const { level, score } = confidence(gps, scene, drive.fused);
  // The score is already stored here, blocked or not. At the first waypoint guidance goes on even
  // when blocked.
  if (level === 'blocked' && waypoints._idx > 0) {
    updateBar('Waiting for location lock...', 'blocked', score);
    return;
  }
  // Looked up by identity: `waypoint` has to be the very object in `waypoints._wps`, as a copy
  // would give -1.
  const maneuver = maneuverAt(waypoints._wps, waypoints._wps.indexOf(waypoint));
  const told = waypoints.format(waypoint);
  if (!maneuver || typeof told === 'string') return;
  if (isCompassDeparture(maneuver.instruction) && maneuver.street.length < 2) return;
  const { highway } = maneuver;
  const turnType = readStep(maneuver.step).side ?? 'continue';
  const timing = stability.timingProfile(maneuver.instruction);
  const phase = phaseAt(metres, timing);
  const advice = adviceFor(scene, highway, turnType);

  const lead = leadIn(scene, phase, told.display);
  const isHazard = scene?.hazards?.some((hazard) => hazard !== 'none');
  // The caution goes into the shown text; the spoken line is built from `lead` and `told.speak`
  // without it.
  const instruction = `${isHazard ? 'Caution ahead. ' : ''}${lead}${told.display}`;
  const spoken = coachSpeech(lead + told.speak, highway, phase, told.distanceText, advice);
  // `coachSpeech` above and `rememberLane` here renew the lane memory before `laneModel.update`
  // falls back on it, so the model has to stay below them.
  Object.assign(mine.guidance, {
    currentStreet: told.street || null,
    distanceText: told.distanceText,
    phase,
    nextInstruction: instruction,
    laneAdvice: advice,
    laneMemory: rememberLane(highway, advice, phase),
    laneModel: laneModel.update(maneuver, scene, gps, advice, phase),
  });
  const doubt = level === 'low' ? 'Confirming road position. ' : level === 'medium' && phase === 'execute' ? 'Visual confidence medium. ' : '';
  updateBar(doubt + instruction, phase, score);
  // The bar follows every step, speech and the log just a change of phase.
  if (phase === drive.guidance.lastPhase) return;
  note('GUIDE', 'Phase change', { phase, instruction, turnType, laneAdvice: advice, distance: Math.round(metres) });
  maybeSpeak(spoken, phase, { displayInstruction: instruction, distMeters: metres, timing });
  mine.guidance.lastPhase = phase;
}

/**
 * Both openings can meet: in `preview` near an intersection it may read "Early heads up:
 * Intersection ahead. ".
 */
function leadIn(scene: SceneContext | null, phase: GuidancePhase, instruction: string): string {
  if (/continue/i.test(instruction)) return '';
  const isEarly = scene?.timingAdjustment === 'announce_earlier' && phase === 'preview';
  const isAtIntersection = scene?.visualPositionHint === 'near_intersection' && phase !== 'execute';
  return `${isEarly ? 'Early heads up: ' : ''}${isAtIntersection ? 'Intersection ahead. ' : ''}`;
}

/**
 * Least time in ms between two lines. `execute` is tested first, so a turn that is due waits 2.5 s
 * even where the long preparation of 1000 m or more would ask for 11 s.
 */
function gapFor(phase: string, timing?: TimingProfile): number {
  if (phase === 'execute') return 2500;
  if ((timing?.prepM ?? 0) >= 1000) return 11_000;
  return stability.speedMps() > 12 ? 9000 : 7000;
}

function maybeSpeak(instruction: string | undefined, phase: string, { displayInstruction, distMeters, timing }: Meta = {}): void {
  const now = Date.now();
  // Rounded to steps of 25 m so that small changes keep the same key: 110 m counts as 100, 113 m
  // as 125.
  const near = Number.isFinite(distMeters) ? Math.round(distMeters! / 25) * 25 : '';
  const key = [phase, (instruction ?? '').replace(/\s+/g, ' ').trim(), near].join('|');
  const { lastSpeakKey, lastSpokenAt } = drive.guidance;
  // The last key is refused however long ago it was spoken; a new key still has to wait for the
  // gap.
  if (key === lastSpeakKey || now - lastSpokenAt < gapFor(phase, timing)) return;
  const spoken = (instruction || displayInstruction || 'Continue').trim();
  const isHeard = drive.audioEnabled && !drive.eyeMuted && !drive.safetyMode;
  if (isHeard) window.KorvelEye?.speak(spoken);
  else window.KorvelEye?.bubble((displayInstruction || spoken).trim());
  // Noted for a silent bubble as well, so muting does not make the lines come faster.
  Object.assign(mine.guidance, { lastSpeakKey: key, lastSpokenAt: now });
}

function updateBar(text: string, phase: string, score: number): void {
  const bar = byId('ktManeuverBar');
  if (!bar) return;
  // A score that rounds to 0 leaves the percentage out.
  const percent = Math.round(score * 100);
  bar.textContent = percent ? `${text} · ${percent}%` : text;
  bar.style.display = 'block';
  bar.dataset['phase'] = phase;
}

function reset(): void {
  // Without a last phase the next `update` takes its phase as new. The last key and time stay, so
  // the gap still holds across a reset.
  Object.assign(mine.guidance, { phase: 'idle', lastPhase: null, laneAdvice: null });
  if (!drive.navigating) mine.guidance.nextInstruction = null;
  const bar = byId('ktManeuverBar');
  if (bar) bar.style.display = 'none';
}

export const guidanceBrain = { update, confidence, maybeSpeak, updateBar, reset };

export function installGuidanceBrain(): void {
  window.KTGuidanceBrain = guidanceBrain;
  onNavPass(() => void confidence(drive.gps, drive.vision.last, drive.fused));
}
