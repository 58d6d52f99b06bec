/*
 * Takes a picture of the page's state, holds a list of rules against it and turns those that fit
 * into a text report of problems and actions. diagnose makes that run, keeps the outcome in
 * appDoctor.last and shows it in the console and the Eye's bubble; openDoctor also fills the
 * page's panel. The co-pilot reads the kept outcome to send it along with a question. The report
 * only advises: none of its actions is carried out here.
 */
import { isLive } from '../../browser/media/camera.ts';
import { byId } from '../../browser/dom.ts';
import { cameraPicture } from '../camera/manager.ts';
import { note } from '../state/diagnostics.ts';
import { drive } from '../state/drive.ts';

/**
 * The limit itself still passes: an accuracy of 85 is not reported, 86 is. A missing accuracy
 * counts as 0 there, so it is left to the rule about the unlocked position.
 */
const WEAK_M = 85;
const LOGS = 12;

/**
 * The groups are copied so that a report kept in last does not change when the drive's fields do.
 * The copy is one level deep, so objects inside them, such as vision.last, are still shared.
 */
function stateOf(label: string) {
  const { arActive, navigating, gps, route, activeRouteCoords, vision, fused, environment, guidance } = drive;
  const video = cameraPicture();
  // Without a picture both sizes become 0, so hasVideo is false and the rules need no check for a
  // missing element.
  const { videoWidth = 0, videoHeight = 0 } = video ?? {};
  return {
    label,
    time: new Date().toISOString(),
    arActive,
    navigating,
    mode: byId('mode')?.textContent ?? null,
    gps: { ...gps },
    camera: { hasVideo: videoWidth > 0 && videoHeight > 0, streamLive: isLive(video?.srcObject), videoWidth, videoHeight },
    route: { hasRoute: route !== null, activeCoords: activeRouteCoords.length, steps: route?.steps.length ?? 0, dest: route?.dest.name ?? null },
    vision: { ...vision },
    fused: { ...fused },
    environment: { ...environment },
    guidance: { ...guidance },
  };
}

type DoctorState = ReturnType<typeof stateOf>;

/**
 * Number.isFinite does not convert its argument, so null is unknown while a coordinate of 0 is
 * known. The global isFinite would turn null into 0 and accept it.
 */
const isKnown = (place: number | null) => Number.isFinite(place);

/** What may be wrong, and what to do about it. */
const RULES: ReadonlyArray<[holds: (state: DoctorState) => boolean, problem: string, action: string]> = [
  [
    ({ arActive, camera }) => arActive && !camera.streamLive,
    'AR is active but the camera stream is not live.',
    'Rewake the camera with KTAR.resumeCamera(). Browser may have paused camera access.',
  ],
  [
    ({ navigating, route }) => navigating && !route.hasRoute,
    'Navigation is active but no route object exists.',
    'Route state needs to be rebuilt from destination and GPS.',
  ],
  [
    ({ navigating, route }) => navigating && route.activeCoords < 2,
    'Navigation is active but route geometry is missing or too short.',
    'Fetch ORS route again and verify feature.geometry.coordinates.',
  ],
  [
    ({ navigating, route }) => navigating && route.steps < 1,
    'Route exists but ORS maneuver steps are missing.',
    'Street-aware guidance may fall back to generic turn logic.',
  ],
  [
    ({ gps }) => !isKnown(gps.lat) || !isKnown(gps.lng),
    'GPS location is not locked.',
    'Wait for GPS or request location permission again.',
  ],
  [({ gps }) => (gps.accuracy ?? 0) > WEAK_M, 'GPS accuracy is weak.', 'Use camera/vision confirmation before firing precise turn prompts.'],
  [
    ({ vision }) => vision.enabled && !vision.last,
    'Vision is enabled but no OpenAI visual context has returned yet.',
    'Check /api/korvel-eye/context, camera frame capture, and OPENAI_API_KEY.',
  ],
  [
    ({ navigating, fused }) => navigating && fused.hudAllowed === false,
    'Guidance HUD is blocked by low confidence.',
    'Fusion needs stronger GPS, motion, or visual road confirmation.',
  ],
];
/**
 * Read by position in diagnose: the first text stands in for the problems, the second for the
 * actions.
 */
const NOTHING = [
  'No obvious failure detected from current frontend state.',
  'If behavior is still wrong, inspect backend route response and vision schema.',
] as const;

function summarise({ label, arActive, navigating, camera, gps, route, vision, fused }: DoctorState, problems: string[], actions: string[]): string {
  const item = (text: string) => `- ${text}`;
  // Filters before cutting, so these are the last 12 VISION entries even when other modules have
  // logged in between.
  const logs = drive.diag.filter(({ mod }) => mod === 'VISION').slice(-LOGS);
  return [
    'KORVEL EYE APP DOCTOR',
    `Attempt: ${label}`,
    '',
    'What I see:',
    `- AR active: ${arActive}`,
    `- Navigating: ${navigating}`,
    `- Camera live: ${camera.streamLive}`,
    `- GPS accuracy: ${gps.accuracy}`,
    `- Route points: ${route.activeCoords}`,
    `- Route steps: ${route.steps}`,
    `- Vision last result: ${vision.last !== null}`,
    `- HUD allowed: ${fused.hudAllowed}`,
    '',
    'Likely issue:',
    ...problems.map(item),
    '',
    'Recent VISION logs:',
    ...(logs.length ? logs.map(({ msg, data }) => item(`${msg} ${JSON.stringify(data)}`)) : ['- none']),
    '',
    'Boot timing:',
    window.KTBootMark?.summary() ?? 'KTBootMark missing',
    '',
    'What should be done:',
    ...actions.map(item),
  ].join('\n');
}

/** Looks the page over and writes a report that can be pasted into a chat. */
export const appDoctor = {
  last: null as { state: DoctorState; problems: string[]; actions: string[]; summary: string } | null,

  diagnose(label = 'manual') {
    const state = stateOf(label);
    // Several rules can hold together, and the report keeps their order. Navigating with no route
    // and no coordinates gives at least three problems: no route, too short a geometry, and no
    // steps, as a missing route counts 0 steps. Problems and actions come from the same list, so
    // the first action belongs to the first problem.
    const found = RULES.filter(([holds]) => holds(state));
    const problems: string[] = found.length ? found.map(([, problem]) => problem) : [NOTHING[0]];
    const actions: string[] = found.length ? found.map(([, , action]) => action) : [NOTHING[1]];
    const summary = summarise(state, problems, actions);
    // Kept before anything is shown, so the outcome is there for copy and the co-pilot even if
    // showing it throws.
    appDoctor.last = { state, problems, actions, summary };
    console.log(summary);
    console.log(state);
    window.KorvelEye?.bubble(summary);
    return appDoctor.last;
  },
  copy(): string {
    // Reuses the last report however old it is, and makes a new one only when there is none yet.
    const { summary } = appDoctor.last ?? appDoctor.diagnose('copy');
    try {
      void navigator.clipboard.writeText(summary).catch(() => {});
      window.KorvelEye?.bubble('Diagnostic copied. Paste it back into chat.');
    } catch {
      // Reached when the try block throws at once, for instance where navigator.clipboard does not
      // exist; the driver then gets the report itself to read.
      window.KorvelEye?.bubble(summary);
    }
    return summary;
  },
};

/** Shows the report, where the page has a panel for it. */
export function openDoctor(label = 'korvel_eye') {
  // The text field and the panel are each optional, and the run is returned without them. A
  // failure is noted and gives null, so callers must expect that.
  try {
    const run = appDoctor.diagnose(label);
    const report = byId<HTMLTextAreaElement>('doctorText');
    const panel = byId('doctorPanel');
    if (report) report.value = run.summary || 'App Doctor ran.';
    if (panel) panel.style.display = 'block';
    return run;
  } catch (error) {
    note('DOCTOR', 'Open doctor failed', { error: String(error) });
    return null;
  }
}

export function installAppDoctor(): void {
  window.KTAppDoctor = appDoctor;
  window.ktOpenDoctor = openDoctor;
  window.ktDoctor = () => appDoctor.diagnose('manual console check');
  // copy can be handed over bare because it refers to appDoctor by name and not through this.
  window.ktDoctorCopy = appDoctor.copy;
}
