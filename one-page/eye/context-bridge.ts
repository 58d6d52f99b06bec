/*
 * Gives whoever asks a snapshot of the driver's position, the route and the nearest traffic
 * controls. It is built anew on each call from the shared kt2 object and the page's classes, and
 * keeps no state of its own. The observing variant returns the same snapshot and logs it under a
 * label.
 */
import { byId } from '../../browser/dom.ts';
import { kt2, provide } from '../../browser/kt2.ts';
import { distanceBetween } from '../../lib/geo.ts';

declare module '../../browser/kt2.ts' {
  interface KT2 {
    getKorvelEyeContext?: () => KorvelEyeContext;
    korvelEyeObserve?: (label?: string) => KorvelEyeContext;
    /** A host page may tell by these that it shows the camera. */
    mode?: string;
    activeMode?: string;
  }
}

type KorvelEyeContext = ReturnType<typeof getKorvelEyeContext>;

const NEAREST = 12;

/**
 * One sign is enough, be it a body class, the active screen or a mode set by a host page.
 */
const isArShown = () =>
  ['ar-active', 'kt-ar-layer-active'].some((name) => document.body.classList.contains(name)) ||
  byId('scr-ar')?.classList.contains('active') === true ||
  kt2().mode === 'ar' ||
  kt2().activeMode === 'ar';

function nearestControls() {
  const { gpsPosition: fix, trafficRenderV2Store: store } = kt2();
  // Without a fix the position is NaN rather than 0, so no distance is finite and the list stays
  // empty instead of being measured from a false place.
  const at = { lat: Number(fix?.lat ?? NaN), lng: Number(fix?.lng ?? NaN) };
  // Copied into an array first, so sorting leaves the store in its own order. An entry without
  // ctrl or coordinates gets no finite distance and drops out.
  return [...(store?.values?.() ?? [])]
    .map(({ ctrl: { type, lat, lng } = {} }) => ({ type, lat, lng, distanceM: distanceBetween(at.lat, at.lng, lat ?? NaN, lng ?? NaN) }))
    .filter(({ distanceM }) => Number.isFinite(distanceM))
    .sort((a, b) => a.distanceM - b.distanceM)
    .slice(0, NEAREST);
}

/** What the driver and the map show in this moment. */
function getKorvelEyeContext() {
  // Without a fix the coordinates are NaN, which JSON turns into null, while speed and heading are
  // 0. A route's own destination counts only while that route is active.
  const { gpsPosition: fix, activeHeading, compassHeading, routeState, destination } = kt2();
  return {
    mode: isArShown() ? 'ar' : 'map',
    timestamp: new Date().toISOString(),
    gps: {
      lat: Number(fix?.lat ?? NaN),
      lng: Number(fix?.lng ?? NaN),
      speed: Number(fix?.speed || 0),
      heading: Number(activeHeading || compassHeading || fix?.heading || 0),
    },
    routeActive: Boolean(routeState?.active),
    destinationSet: Boolean(destination ?? (routeState?.active && routeState.destination)),
    visibleTrafficControls: nearestControls(),
    canReport: true,
    reportPolicy: { requireConfirmation: true, doNotAutoCreateReports: true, noFakeSigns: true, saveOnlyConfirmedOrObserved: true },
  };
}

export function installContextBridge(): void {
  provide({
    getKorvelEyeContext,
    korvelEyeObserve(label = 'observe') {
      const context = getKorvelEyeContext();
      console.log('[KorvelEyeContext]', label, context);
      return context;
    },
  });
  console.log('[KorvelEyeContext] bridge loaded');
}
