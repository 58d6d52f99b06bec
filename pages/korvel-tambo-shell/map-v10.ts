import { installInOrder } from '../../browser/install.ts';
import { boot } from '../../map/boot.ts';
import { installControls, installSearchButton } from '../../map/controls.ts';
import { installState } from '../../map/state.ts';
import { requestServiceWorker } from '../../shell/service-worker-request.ts';

/**
 * The order is behaviour: a later module owns any member of `KT2` that an earlier one also set, and fix
 * subscribers, event listeners and document-ready work run in the order in which they are installed here.
 */
installInOrder([
  ['search button', installSearchButton],
  // base-map switcher
  ['page state', installState],
  // compass, speech queue and bubble, Eye hooks
  ['controls', installControls],
  ['boot', boot],
  // speed-limit sign, spoken limit changes
  // guidance engine, maneuver banner, route-time surface switch, spoken guidance, hood colours
  // hazard alerts, click actions, Eye controller
  // route follower, navigation wiring, reroute
  // hazards, rail crossings and work zones ahead
  // live GPS feed, End Route
  ['service worker request', requestServiceWorker],
  // capture and hazard reports, camera broker, power gate, surface crossfade
  // debug-button hider, evidence photos, road controls, spoken-distance rounding
]);
