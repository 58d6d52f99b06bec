/*
 * Assembles the driving page from one ordered list of named install steps. Shared state comes
 * first, then the map and Eye views, the sources that guidance reads, the route with its position
 * and map, the work of each second of a drive, the camera, and the talking Eye. The modules meet
 * here through callbacks and through objects on window: the drive state feeds the road snap, each
 * position fix goes to the environment and then to guidance, and the route course goes to the map
 * engine. The step that opens the drive stands last, when the steps it builds on have had their
 * turn.
 */
import { installSettingsOfOtherPhones } from '../../account/settings-of-other-phones.ts';
import { installInOrder } from '../../browser/install.ts';
import { rememberMapPage } from '../../browser/map-page.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { installArrowRenderer } from '../../drive-core/arrow/renderer.ts';
import { installRouteAim } from '../../drive-core/arrow/route-aim.ts';
import { installAudioGate } from '../../drive-core/boot/audio-gate.ts';
import { openDrive } from '../../drive-core/boot/opening.ts';
import { installPageResume } from '../../drive-core/boot/page-resume.ts';
import { holdDestination, updateEnvironment } from '../../drive-core/camera/environment.ts';
import { installCameraGovernor } from '../../drive-core/camera/governor.ts';
import { installCameraManager } from '../../drive-core/camera/manager.ts';
import { installPictureConsent } from '../../drive-core/camera/picture-consent.ts';
import { installRoadView } from '../../drive-core/camera/road-view.ts';
import { startVision } from '../../drive-core/camera/scene-reader.ts';
import { installAvatarPicker } from '../../drive-core/eye/avatar-picker.ts';
import { wireControls } from '../../drive-core/eye/controls.ts';
import { installEyeDock } from '../../drive-core/eye/eye-dock.ts';
import { installEyeState } from '../../drive-core/eye/eye-state.ts';
import { installHudDebug } from '../../drive-core/eye/hud-debug.ts';
import { installKorvelEye } from '../../drive-core/eye/korvel-eye.ts';
import { installViews, isEyeView } from '../../drive-core/eye/views.ts';
import { installMapEngine } from '../../drive-core/map/engine.ts';
import { installGpsOwner } from '../../drive-core/map/gps-owner.ts';
import { installPhoneBearing } from '../../drive-core/map/phone-bearing.ts';
import { installPositionNotice } from '../../drive-core/map/position-notice.ts';
import { installRoadSnap } from '../../drive-core/map/road-snap.ts';
import { installArrivalBrain } from '../../drive-core/navigation/arrival-brain.ts';
import { installCompass } from '../../drive-core/navigation/compass.ts';
import { driveLayer, installDestinationPill } from '../../drive-core/navigation/destination-pill.ts';
import { enterDrive, installDriveInTunnels, updateGuidance } from '../../drive-core/navigation/drive-control.ts';
import { routeCourse } from '../../drive-core/navigation/follower.ts';
import { installGuidanceBrain } from '../../drive-core/navigation/guidance-brain.ts';
import { installHazardBrain } from '../../drive-core/navigation/hazard-brain.ts';
import { installHighwayIntel } from '../../drive-core/navigation/highway.ts';
import { installLaneModel } from '../../drive-core/navigation/lane-model.ts';
import { installLaneStrip } from '../../drive-core/navigation/lane-strip.ts';
import { installManeuverHud } from '../../drive-core/navigation/maneuver-hud.ts';
import { installNavTick } from '../../drive-core/navigation/nav-tick.ts';
import { installRerouteBrain } from '../../drive-core/navigation/reroute-brain.ts';
import { installRoute } from '../../drive-core/navigation/route.ts';
import { installSearchBar } from '../../drive-core/navigation/search-bar.ts';
import { installSpeech } from '../../drive-core/navigation/speech.ts';
import { installStability } from '../../drive-core/navigation/stability.ts';
import { installTopHud } from '../../drive-core/navigation/top-hud.ts';
import { installWaypoints } from '../../drive-core/navigation/waypoints.ts';
import { installHazardSheet } from '../../drive-core/report/hazard-sheet.ts';
import { installBootMarks } from '../../drive-core/state/boot-marks.ts';
import { installDiagnostics } from '../../drive-core/state/diagnostics.ts';
import { drive, publishDrive } from '../../drive-core/state/drive.ts';
import { installNavState } from '../../drive-core/state/nav-state.ts';
import { installAppDoctor } from '../../drive-core/voice/app-doctor.ts';
import { installCopilot } from '../../drive-core/voice/copilot.ts';
import { installHandsFree } from '../../drive-core/voice/hands-free.ts';
import { installLocalBrain } from '../../drive-core/voice/local-brain.ts';
import { installPassiveMemory } from '../../drive-core/voice/passive-memory.ts';
import { installVoice } from '../../drive-core/voice/realtime.ts';
import { installSafety } from '../../drive-core/voice/safety.ts';
import { installOutbox } from '../../shell/outbox.ts';
import { installPlaceLookup } from '../../shell/place-lookup.ts';
import { installRuntime } from '../../shell/runtime.ts';
import { installEnlargedText } from '../../ui/enlarged-text.ts';
import { installPhoneBack } from '../../ui/phone-back.ts';

/**
 * Gives the road snap the line being driven, or null when there is nothing to snap to. Both
 * conditions count: a route that is loaded while navigating is still false yields null, and so
 * does navigating without a route; only with both does the geometry come back. The function is
 * handed over uncalled and reads the shared drive state afresh at each call, so a route that
 * replaces another, or the end of a drive, shows at the next call without a new install. Keep it a
 * function, since its value at install time would go stale.
 */
const drivenLine = () => (drive.navigating && drive.route ? drive.route.geometry : null);

// Arrow functions delay a lookup until their step runs. The map step reads window.KTGPSManager at
// that moment, and its exclamation mark checks nothing at run time, so the manager must exist by
// then; keep the position step before it. The road snap instead looks up the map at each call and
// gets null while there is none. Steps wrapped in whenReady may do their work later than their
// place in the list suggests. For the phone's Back, the Eye view is listed ahead of the drive
// layer, and closing it does nothing if KTEnterMapView is not set.
installInOrder([
  ['way back to this page', () => rememberMapPage('/korvel-tambo-map')],
  ['enlarged text', installEnlargedText],
  ['outbox', installOutbox],
  ['places without a position', installPlaceLookup],
  // What all others stand on.
  ['boot marks', installBootMarks],
  ['drive state', publishDrive],
  ['diagnostics', installDiagnostics],
  ['navigation state', installNavState],

  // Taps on the bottom bar belong to whoever listens first: the runtime waits for the parsed page.
  ['map and Eye view', installViews],
  ['runtime', installRuntime],
  ["driver's picture", installAvatarPicker],

  ['phone bearing', installPhoneBearing],
  ['road snap', () => installRoadSnap(() => window.KTMap?.map ?? null, drivenLine)],

  // What guidance reads.
  ['distance stability', installStability],
  ['highway texts', installHighwayIntel],
  ['lane model', installLaneModel],
  ['compass', installCompass],
  ['speech', installSpeech],
  ['Eye', installEyeState],
  ["Eye's voice", installKorvelEye],

  // Along the route. After each fix the environment comes first, then the route.
  ['waypoints', installWaypoints],
  ['top HUD', installTopHud],
  ['room below the next turn', () => whenReady(installManeuverHud)],
  ['lane strip', installLaneStrip],
  ['route', () => installRoute(holdDestination)],
  ['position', () => installGpsOwner([updateEnvironment, updateGuidance])],
  ['map', () => installMapEngine(window.KTGPSManager!, routeCourse)],
  ['notice of a missing position', installPositionNotice],
  ['destination', installDestinationPill],
  ['search bar', installSearchBar],

  // Each second of a drive, in this order.
  ['navigation loop', installNavTick],
  ['tunnels', installDriveInTunnels],
  ['guidance brain', installGuidanceBrain],
  ['hazard brain', installHazardBrain],
  ['arrival brain', installArrivalBrain],
  ['reroute brain', installRerouteBrain],

  ['hazard reports', installHazardSheet],

  // The road as the camera sees it.
  ["driver's yes to pictures", () => whenReady(installPictureConsent)],
  ['camera for the night', installCameraGovernor],
  ['camera', installCameraManager],
  ['arrow', installArrowRenderer],
  ['aim of the route', installRouteAim],
  ['road view', installRoadView],

  // Talking with the Eye.
  ['diagnosis', installAppDoctor],
  ['memory', installPassiveMemory],
  ['spoken commands', installHandsFree],
  ['answers of the phone', installLocalBrain],
  ['silence in danger', installSafety],
  ['co-pilot', installCopilot],
  ['live voice', installVoice],
  ["Eye's place", installEyeDock],
  ['HUD probe', installHudDebug],

  ["phone's Back", () => installPhoneBack([{ isOpen: isEyeView, close: () => window.KTEnterMapView?.() }, driveLayer])],
  ['return to the page', installPageResume],
  ['settings of other phones', installSettingsOfOtherPhones],
  ['way in', () => whenReady(() => installAudioGate(enterDrive, () => openDrive({ wireControls, startVision })))],
]);
