import { installSettingsOfOtherPhones } from '../../account/settings-of-other-phones.ts';
import { installShellSettings } from '../../account/shell-settings.ts';
import { installInOrder } from '../../browser/install.ts';
import { rememberMapPage } from '../../browser/map-page.ts';
import { seenNow } from '../../browser/records/seen-place.ts';
import { installDismissedReports } from '../../eye/dismissed-report.ts';
import { installMicrophone } from '../../eye/microphone.ts';
import { installEyeHooks } from '../../eye/page-hooks.ts';
import { installCommandBridge } from '../../eye/talk/bridge.ts';
import { installCapabilityCore } from '../../eye/talk/core.ts';
import { installMapChat } from '../../eye/talk/map-chat.ts';
import { installEyeRouter } from '../../eye/talk/router.ts';
import { installDetector } from '../../eye/watch/detector.ts';
import { installHazardProposals } from '../../eye/watch/hazard-proposal.ts';
import { installNarration } from '../../eye/watch/narration.ts';
import { installEyeReports } from '../../eye/watch/reports.ts';
import { baseMapMenu, installBaseMapSwitcher } from '../../map/base-map-menu.ts';
import { boot } from '../../map/boot.ts';
import { installBubble } from '../../map/bubble.ts';
import { installCameraBroker, installEarlyCameraStart } from '../../map/camera-broker.ts';
import { installCompass } from '../../map/compass.ts';
import { installControls, installRecenterCommand, installSearchButton } from '../../map/controls.ts';
import { installDebugButtonHider } from '../../map/debug-button-hider.ts';
import { installLayerController } from '../../map/layer-controller.ts';
import { installLiveGpsFeed } from '../../map/live-gps-feed.ts';
import { installPowerGate } from '../../map/power-gate.ts';
import { installRouteSurfaceSwitch } from '../../map/route-surface-switch.ts';
import { installSpeechQueue } from '../../map/speech-queue.ts';
import { installState } from '../../map/state.ts';
import { eyeLayer } from '../../map/surface.ts';
import { installSurfaceCrossfade } from '../../map/surface-crossfade.ts';
import { installEndRoute, routeLayer } from '../../navigation/end-route.ts';
import { installGuidanceEngine } from '../../navigation/guidance-engine.ts';
import { installHoodColours } from '../../navigation/hood-colours.ts';
import { installManeuverBanner } from '../../navigation/maneuver-banner.ts';
import { installNavigationAuthority } from '../../navigation/navigation-authority.ts';
import { installReroute } from '../../navigation/reroute.ts';
import { installRouteFollower } from '../../navigation/route-follower.ts';
import { installSpokenDistanceRounding } from '../../navigation/spoken-distance-rounding.ts';
import { installSpokenGuidance } from '../../navigation/spoken-guidance.ts';
import { installVoice } from '../../navigation/voice.ts';
import { installDistanceCounter } from '../../road/distance-counter.ts';
import { installHazardAnnouncements } from '../../road/hazard-announcement.ts';
import { installHazardMarkers } from '../../road/hazard-markers.ts';
import { installHazardOverride } from '../../road/hazard-override.ts';
import { installHazardsAhead } from '../../road/hazards-ahead.ts';
import { installLimitCorrection } from '../../road/limit-correction.ts';
import { installRailCrossings } from '../../road/rail-crossings.ts';
import { installBestStill } from '../../road/report/best-still.ts';
import { installCapture } from '../../road/report/capture.ts';
import { installRoadControls } from '../../road/road-controls.ts';
import { installSpeedChangeWarning } from '../../road/speed-change-warning.ts';
import { installSpeedLimitSign } from '../../road/speed-limit-sign.ts';
import { installWorkZones } from '../../road/work-zones.ts';
import { installSpokenSearch } from '../../search/spoken-search.ts';
import { installChaseCameraTrigger } from '../../shell/actions/chase-camera.ts';
import { installMessageTaps, installMusicTaps, installSettingBoxes } from '../../shell/actions/earlier-clicks.ts';
import { installNightMode } from '../../shell/actions/night-mode.ts';
import { installActions } from '../../shell/actions/router.ts';
import { installOutbox } from '../../shell/outbox.ts';
import { installPlaceLookup } from '../../shell/place-lookup.ts';
import { requestServiceWorker } from '../../shell/service-worker-request.ts';
import { installSignedOutNotice } from '../../shell/signed-out-notice.ts';
import { installReadAloud } from '../../social/messages/read-aloud.ts';
import { installEnlargedText } from '../../ui/enlarged-text.ts';
import { installPhoneBack } from '../../ui/phone-back.ts';
import { installSecondTapGuard } from '../../ui/second-tap.ts';

/**
 * The order is behaviour: a later module owns any member of `KT2` that an earlier one also set, and fix
 * subscribers, event listeners and document-ready work run in the order in which they are installed here.
 */
installInOrder([
  ['way back to this page', () => rememberMapPage('/kt')],
  ['enlarged text', installEnlargedText],
  ['outbox', installOutbox],
  ['places without a position', installPlaceLookup],
  ['second taps', installSecondTapGuard],
  ['search button', installSearchButton],
  ['base-map switcher', installBaseMapSwitcher],
  ['page state', installState],
  ['early camera start', installEarlyCameraStart],
  ['compass', installCompass],
  ['speech queue', installSpeechQueue],
  ['bubble', installBubble],
  ['Eye hooks', installEyeHooks],
  ['Eye microphone', installMicrophone],
  ['Eye chat', installMapChat],
  ['Eye narration', installNarration],
  ['hazard proposals', installHazardProposals],
  ['controls', installControls],
  ['boot', boot],
  ['object detector', installDetector],
  ['speed-limit sign', installSpeedLimitSign],
  ['spoken limit changes', installSpeedChangeWarning],
  ['navigation authority', installNavigationAuthority],
  ['guidance engine', installGuidanceEngine],
  ['layer controller', installLayerController],
  ['maneuver banner', installManeuverBanner],
  ['route-time surface switch', installRouteSurfaceSwitch],
  ['spoken guidance', () => installSpokenGuidance(() => window.KTNav)],
  ['hood colours', installHoodColours],
  ['hazard override', installHazardOverride],
  ['click actions', installActions],
  ['night mode', installNightMode],
  ["the one-page app's settings", installShellSettings],
  ['setting boxes', installSettingBoxes],
  ['music taps', installMusicTaps],
  ['message taps', installMessageTaps],
  ['chase camera trigger', installChaseCameraTrigger],
  ['recentering by command', installRecenterCommand],
  ['spoken search', installSpokenSearch],
  // The bridge keeps the command entry that it finds, so these come in this order, and once.
  ['Eye router', installEyeRouter],
  ['Eye capability core', installCapabilityCore],
  ['Eye command bridge', installCommandBridge],
  ['Eye reports', installEyeReports],
  ['dismissed reports', installDismissedReports],
  ['hazard markers', installHazardMarkers],
  ['route follower', installRouteFollower],
  ['voice', installVoice],
  ['reroute', installReroute],
  ['hazard announcements', installHazardAnnouncements],
  ['hazards ahead', installHazardsAhead],
  ['rail crossings ahead', installRailCrossings],
  ['work zones ahead', installWorkZones],
  ['live GPS feed', installLiveGpsFeed],
  ['speed-limit correction', installLimitCorrection],
  ['End Route', installEndRoute],
  ['service worker request', requestServiceWorker],
  ['notice of a signing out', installSignedOutNotice],
  ['settings of other phones', installSettingsOfOtherPhones],
  ['position for reports', () => void (window.currentGps = seenNow)],
  ['capture and hazard reports', installCapture],
  ['camera broker', installCameraBroker],
  ['power gate', installPowerGate],
  ['surface crossfade', installSurfaceCrossfade],
  ['debug-button hider', installDebugButtonHider],
  ['evidence photos', installBestStill],
  ['road controls', installRoadControls],
  ['distance counter', installDistanceCounter],
  ['spoken-distance rounding', installSpokenDistanceRounding],
  ['message read-aloud', installReadAloud],
  ["phone's Back", () => installPhoneBack([baseMapMenu, eyeLayer, routeLayer])],
]);
