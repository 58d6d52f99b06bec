import { installInOrder } from '../../browser/install.ts';
import { whenReady } from '../../browser/ready.ts';
import { installAudioGate } from '../../drive-core/boot/audio-gate.ts';
import { openDrive } from '../../drive-core/boot/opening.ts';
import { installPageResume } from '../../drive-core/boot/page-resume.ts';
import { installMapEngine } from '../../drive-core/map/engine.ts';
import { installGpsOwner } from '../../drive-core/map/gps-owner.ts';
import { installPhoneBearing } from '../../drive-core/map/phone-bearing.ts';
import { installRoadSnap } from '../../drive-core/map/road-snap.ts';
import { routeCourse } from '../../drive-core/navigation/follower.ts';
import { installHighwayIntel } from '../../drive-core/navigation/highway.ts';
import { installSpeech } from '../../drive-core/navigation/speech.ts';
import { installWaypoints } from '../../drive-core/navigation/waypoints.ts';
import { installBootMarks } from '../../drive-core/state/boot-marks.ts';
import { installDiagnostics } from '../../drive-core/state/diagnostics.ts';
import { drive, publishDrive } from '../../drive-core/state/drive.ts';
import { installNavState } from '../../drive-core/state/nav-state.ts';
import { installRuntime } from '../../shell/runtime.ts';

const drivenLine = () => (drive.navigating && drive.route ? drive.route.geometry : null);

installInOrder([
  // What all others stand on.
  ['boot marks', installBootMarks],
  ['drive state', publishDrive],
  ['diagnostics', installDiagnostics],
  ['navigation state', installNavState],

  // Taps on the bottom bar belong to whoever listens first: the runtime waits for the parsed page.
  ['runtime', installRuntime],

  ['phone bearing', installPhoneBearing],
  ['road snap', () => installRoadSnap(() => window.KTMap?.map ?? null, drivenLine)],
  ['map', () => installMapEngine(routeCourse)],

  ['highway texts', installHighwayIntel],
  ['waypoints', installWaypoints],
  ['speech', installSpeech],
  // After each fix, in this order.
  ['position', () => installGpsOwner([])],

  ['return to the page', installPageResume],
  ['way in', () => whenReady(() => installAudioGate(() => openDrive({ wireControls: () => {}, startVision: () => {} })))],
]);
