/*
 * Puts the map page's chat functions on window. A typed or spoken text goes first through the
 * destination check: a destination is stored and the page left for the search, while other text is
 * posted to the chat service with a snapshot of the drive. Answers appear in the bubble and are
 * spoken unless _eyeMuted is set. The window helpers are called optionally, so a page without them
 * skips that output.
 */
import { kt2 } from '../../browser/kt2.ts';
import { pageAddress } from '../../browser/page/addresses.ts';
import { leaveFor } from '../../browser/page/leave-page.ts';
import { spokenName } from '../../browser/records/driver-name.ts';
import { askJson } from '../../browser/requests.ts';
import { deviceStore } from '../../browser/storage.ts';
import { driverPlace } from '../../browser/weak-signal.ts';
import { ktExtractDestinationCommand } from '../destination-command.ts';
import { chatVision, summarize } from '../scene.ts';
import { keepPendingDestination } from './pending-destination.ts';

const ANSWER_MS = 9000;
const LEAVE_AFTER_MS = 500;

interface Reply {
  ok?: boolean;
  reply?: { text?: string } | string;
  text?: string;
}

/** What the map page tells the chat service beside the driver's words. */
export function pageContext() {
  const { currentRoadName: road = null, activeHeading, ktRouteActive, currentDestination } = kt2();
  // Without KTState the view is 'map' and the speed 0. Moving starts above 2, so exactly 2 still
  // counts as standing.
  const { view = 'map', speedMph = 0 } = window.KTState ?? {};
  const fix = driverPlace();
  return {
    page: 'kt-map',
    mode: view,
    vehicle: { speedMph, heading: activeHeading || null, moving: speedMph > 2, roadName: road },
    location: { lat: fix?.lat || null, lng: fix?.lng || null, road },
    route: { active: Boolean(ktRouteActive), destination: currentDestination || '' },
    vision: chatVision(window.KTVisionSceneMemory, Date.now()),
  };
}

/** The page's own chat, for when the Eye's command entry is missing or broken. */
async function ktAsk(text: string): Promise<void> {
  if (!text) return;
  const destination = ktExtractDestinationCommand(text);
  if (destination) {
    ktRouteToDestinationQuery(destination);
    return;
  }
  window.ktBubble?.('…');
  try {
    const body = { userId: window.currentDeviceId?.() ?? 'unknown-driver', message: text, pageContext: pageContext() };
    // An empty response becomes {}, so it ends as 'no answer' below and not as a destructuring
    // error.
    const { ok, reply, text: plain } = (await askJson<Reply | null>('/api/korvel-eye/chat', { body })) ?? {};
    // The reply may be an object or a plain string, and an empty one falls back to text: { ok:
    // true, reply: { text: '' }, text: 'Hi' } gives 'Hi'. Without ok being exactly true, no text
    // counts.
    const answer = ok === true && ((typeof reply === 'object' ? reply.text : reply) || plain);
    if (!answer) throw new Error('no answer');
    window.ktBubble?.(answer, ANSWER_MS);
    if (!kt2()._eyeMuted) window.ktSpeak?.(answer);
  } catch (error) {
    // Clears the waiting '…'; the failure is only logged, so callers see no rejection.
    window.ktBubbleClear?.();
    console.warn('[Korvel]', error);
  }
}

/** Hands a spoken destination over to the search page. */
function ktRouteToDestinationQuery(q: string): void {
  const wishes = { mode: 'fastest', avoidTolls: true, allowTolls: false, localFirst: true };
  const { lat, lng } = driverPlace() ?? {};
  // Both writes must succeed before anything is announced or the page is left. If the first fails,
  // the second is not tried.
  const isKept =
    deviceStore.writeJson('kt_route_preference', { ...wishes, source: 'korvel_voice_destination', updatedAt: Date.now() }) &&
    keepPendingDestination({ q, lat: lat || null, lng: lng || null, ...wishes });
  if (!isKept) return;
  window.ktBubble?.(`Finding the closest ${q}. Fastest route, no tolls.`, 5000);
  if (!kt2()._eyeMuted) window.ktSpeak?.(`Finding the closest ${q}. Getting directions now.`);
  const address = pageAddress('search-v2', { q, mode: 'fastest', avoidTolls: 1, allowTolls: 0, localFirst: 1 });
  setTimeout(() => void leaveFor(address), LEAVE_AFTER_MS);
}

/** The map page's share of the Eye. */
export function installMapChat(): void {
  Object.assign(window, {
    ktAskKorvelEye: ktAsk,
    ktRouteToDestinationQuery,
    ktGetSceneSummary: () => summarize(window.KTVisionSceneMemory, Date.now()),
    currentDisplayName: () => spokenName() || 'Driver',
  });
}
