import { rememberMapPage } from '../../browser/map-page.ts';
import { installContacts } from '../../one-page/social/contacts.ts';
import { installCommunications } from '../../one-page/social/communications.ts';
import { installMessagingCenter } from '../../one-page/social/messaging-center.ts';
import { installPassphraseReset } from '../../one-page/social/passphrase-reset.ts';
import { installOutbox } from '../../shell/outbox.ts';
import { installPlaceLookup } from '../../shell/place-lookup.ts';
import { installMessagesInCenter } from '../../social/messages/messages-in-center.ts';
import { installReadAloud } from '../../social/messages/read-aloud.ts';
import { installContactFields } from '../../one-page/account/contact-fields.ts';
import { installDirectionsExclusions } from '../../one-page/account/directions-exclusions.ts';
import { installPanels } from '../../one-page/account/panels.ts';
import { installProfile } from '../../one-page/account/profile.ts';
import { installSavePlace } from '../../one-page/account/save-place.ts';
import { installSyncCenter } from '../../one-page/account/sync-center.ts';
import { installMusicCenter } from '../../one-page/music/music-center.ts';
import { installSettings, isVoiceOn } from '../../one-page/account/settings.ts';
import { installBubble } from '../../map/bubble.ts';
import { installMicrophone } from '../../eye/microphone.ts';
import { askWithCard } from '../../eye/question-card.ts';
import { installEyeRouter } from '../../eye/talk/router.ts';
import { speak } from '../../eye/voice.ts';
import { installCapabilityCore } from '../../eye/talk/core.ts';
import { installCommandBridge } from '../../eye/talk/bridge.ts';
import { installPermissions } from '../../account/permissions.ts';
import { installWaveform } from '../../one-page/eye/waveform.ts';
import { installEyeButton } from '../../one-page/eye/eye-button.ts';
import { installTripMode } from '../../one-page/eye/trip-mode.ts';
import { installListener } from '../../one-page/eye/listener.ts';
import { installWakeIntents } from '../../one-page/eye/wake-intents.ts';
import { installReflexVoice } from '../../one-page/eye/reflex-voice.ts';
import { installCameraLayer } from '../../one-page/eye/camera-layer.ts';
import { installGuide } from '../../one-page/eye/guide.ts';
import { installEyeReports } from '../../eye/watch/reports.ts';
import { installShellSettings } from '../../account/shell-settings.ts';
import { installInOrder } from '../../browser/install.ts';
import { kt2 } from '../../browser/kt2.ts';
import { correctSpeedLimit } from '../../browser/records/limit-corrections.ts';
import { installSpeechQueue } from '../../map/speech-queue.ts';
import { installGuidanceEngine } from '../../navigation/guidance-engine.ts';
import { installReroute } from '../../navigation/reroute.ts';
import { installSpokenDistanceRounding } from '../../navigation/spoken-distance-rounding.ts';
import { installSpokenGuidance } from '../../navigation/spoken-guidance.ts';
import { installVoice } from '../../navigation/voice.ts';
import { installContextBridge } from '../../one-page/eye/context-bridge.ts';
import { installBaseMap } from '../../one-page/map/base-map.ts';
import { installCameraKeeper } from '../../one-page/map/camera-keeper.ts';
import { installCameraPreferences } from '../../one-page/map/camera-preferences.ts';
import { installCompass } from '../../one-page/map/compass.ts';
import { installFollowCamera } from '../../one-page/map/follow-camera.ts';
import { installHudOwnership } from '../../one-page/map/hud-ownership.ts';
import { installHud } from '../../one-page/map/hud.ts';
import { installMissionHud } from '../../one-page/map/mission-hud.ts';
import { installPageMap } from '../../one-page/map/page-map.ts';
import { installPositionGlide } from '../../one-page/map/position-glide.ts';
import { installRouteMotion } from '../../one-page/map/route-motion.ts';
import { installSpeed } from '../../one-page/map/speed.ts';
import { installToast } from '../../one-page/map/toast.ts';
import { installWorkbench } from '../../one-page/map/workbench.ts';
import { installRouteDrawing } from '../../one-page/navigation/route-drawing.ts';
import { followedRoute, installRouteFollower } from '../../one-page/navigation/route-follower.ts';
import { installRouteState } from '../../one-page/navigation/route-state.ts';
import { installCardPolish } from '../../one-page/navigation/card-polish.ts';
import { installStartOfDrive } from '../../one-page/navigation/start-of-drive.ts';
import { installStepEvent } from '../../one-page/navigation/step-event.ts';
import { installStoredRoute, resumeDrive } from '../../one-page/navigation/stored-route.ts';
import { installHazardEvidence } from '../../one-page/road/hazard-evidence.ts';
import { installHazardReport } from '../../one-page/road/hazard-report.ts';
import { installHazardTypes } from '../../one-page/road/hazard-types.ts';
import { installHazardsAhead } from '../../one-page/road/hazards-ahead.ts';
import { installRoadControls } from '../../one-page/road/road-controls.ts';
import { installSafetyRecordings } from '../../one-page/road/safety-recordings.ts';
import { installSignConfirm } from '../../one-page/road/sign-confirm.ts';
import { installSigns } from '../../one-page/road/signs.ts';
import { installTrafficStop } from '../../one-page/road/traffic-stop.ts';
import { installLoopDrive } from '../../one-page/search/loop-drive.ts';
import { installOpenDrive } from '../../one-page/search/open-drive.ts';
import { installRouteAdapter } from '../../one-page/search/route-adapter.ts';
import { installRoutePreviews } from '../../one-page/search/route-preview.ts';
import { installSearchScreen } from '../../one-page/search/search-screen.ts';
import { installTrip } from '../../one-page/search/trip.ts';
import { installApiClient } from '../../one-page/shell/api-client.ts';
import { installPersistence } from '../../one-page/shell/persistence.ts';
import { installRuntimeBridge } from '../../one-page/shell/runtime-bridge.ts';
import { installScreenHost } from '../../one-page/shell/screen-host.ts';
import { installStore } from '../../one-page/shell/store.ts';
import { installTravelMode } from '../../one-page/shell/travel-mode.ts';
import { installSpeedLimitSign } from '../../road/speed-limit-sign.ts';
import { ktSearchGeocode } from '../../search/geocode.ts';
import { installChaseCameraTrigger } from '../../shell/actions/chase-camera.ts';
import { installMessageTaps, installMusicTaps, installSettingBoxes } from '../../shell/actions/earlier-clicks.ts';
import { installNightMode } from '../../shell/actions/night-mode.ts';
import { installActions } from '../../shell/actions/router.ts';
import { installEnlargedText } from '../../ui/enlarged-text.ts';
import { installLinks } from '../../ui/page-hop.ts';
import { installSecondTapGuard } from '../../ui/second-tap.ts';

/**
 * The order is behaviour: a later module owns any member of `KT2` that an earlier one also set, and listeners are called
 * in the order in which they are installed here.
 */
installInOrder([
  ['way back to this page', () => rememberMapPage('/kt2')],
  ['enlarged text', installEnlargedText],
  ['outbox', installOutbox],
  ['places without a position', installPlaceLookup],
  ['links', installLinks],
  ['second taps', installSecondTapGuard],
  // What all others stand on.
  ['route state and bus', installRouteState],
  ['API client', installApiClient],
  ['data store', installStore],
  ['persistence bridge', installPersistence],
  ['older runtime', installRuntimeBridge],
  ['base maps', installBaseMap],
  ['map and position', installPageMap],
  ['speech queue', installSpeechQueue],

  ['click actions', installActions],
  ['travel mode', installTravelMode],
  ['night mode', installNightMode],
  ["the one-page app's settings", installShellSettings],
  ['setting boxes', installSettingBoxes],
  ['music taps', installMusicTaps],
  ['message taps', installMessageTaps],
  ['chase camera trigger', installChaseCameraTrigger],

  // Camera, HUD and controls.
  ['toast', installToast],
  ['follow camera', installFollowCamera],
  ['camera preferences', installCameraPreferences],
  ['speed', installSpeed],
  ['speed-limit sign', installSpeedLimitSign],
  ['corrected limits', () => void (kt2().correctSpeedLimit = correctSpeedLimit)],
  ['compass', installCompass],
  ['position glide', installPositionGlide],
  ['route motion', installRouteMotion],
  ['camera keeper', installCameraKeeper],
  ['HUD', installHud],
  ['HUD ownership', installHudOwnership],
  ['mission HUD', installMissionHud],
  ['start of a drive', installStartOfDrive],
  ['earlier maneuver card', installCardPolish],
  ['workbench', installWorkbench],

  // Search, routes and guidance.
  ['place search', () => void (window.ktSearchGeocode = ktSearchGeocode)],
  ['route adapter', installRouteAdapter],
  ['route line', installRouteDrawing],
  ['stored route', installStoredRoute],
  ['step event', installStepEvent],
  ['guidance engine', installGuidanceEngine],
  ['spoken guidance', () => installSpokenGuidance(() => (isVoiceOn() ? followedRoute() : undefined))],
  ['route follower', () => installRouteFollower(isVoiceOn)],
  ['voice', installVoice],
  ['reroute', () => installReroute(isVoiceOn)],
  ['search screen', installSearchScreen],
  ['route previews', installRoutePreviews],
  ['choice and start of a route', installTrip],
  ['Open Drive', installOpenDrive],
  ['loop drives', installLoopDrive],

  // Safety.
  ['signs', installSigns],
  ['road controls', installRoadControls],
  ['signs that the Eye has seen', installSignConfirm],
  ['hazard types', installHazardTypes],
  ['hazard evidence', installHazardEvidence],
  ['hazard reports', installHazardReport],
  ['hazards ahead', installHazardsAhead],
  ['recordings of traffic stops', installSafetyRecordings],

  // The Eye. Each wraps what the ones before it make of a command.
  ['bubble', installBubble],
  ['Eye tile', installWaveform],
  ['microphone', installMicrophone],
  ['Eye button', installEyeButton],
  ['Eye commands', installEyeRouter],
  ['Eye core', installCapabilityCore],
  ['core before commands', installCommandBridge],
  ['trip mode', () => installTripMode(askWithCard)],
  ['Eye reports', installEyeReports],
  ['permissions', installPermissions],
  ['wake word', () => installListener(speak)],
  ['coarse intents', installWakeIntents],
  ['reflex voice', installReflexVoice],
  ['camera layer', installCameraLayer],
  ['landmark guide', installGuide],

  // People and settings.
  ['contacts', installContacts],
  ['emergency contacts', installCommunications],
  ['Messaging Center', installMessagingCenter],
  ['messages in it', installMessagesInCenter],
  ['messaging password', installPassphraseReset],
  ['message read-aloud', installReadAloud],
  ['settings', installSettings],
  ["vendor's routes", installDirectionsExclusions],
  ['panels', installPanels],
  ['contact fields', installContactFields],
  ['profile', installProfile],
  ['save a place', installSavePlace],
  ['Sync Center', installSyncCenter],

  // Hears everything that is said to the Eye before anybody else.
  ['traffic stop', installTrafficStop],
  // Lowers the music under whatever speaks by now.
  ['music center', installMusicCenter],
  ['Eye context', installContextBridge],

  // Listens to what all others have made of the screens.
  ['screens', installScreenHost],
  ['spoken-distance rounding', installSpokenDistanceRounding],
  ['drive begun before', resumeDrive],
]);
