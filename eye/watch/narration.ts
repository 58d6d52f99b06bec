import { kt2 } from '../../browser/kt2.ts';
import { askJson } from '../../browser/requests.ts';
import { pageContext } from '../talk/map-chat.ts';
import { isAskedAbout } from './hazard-sightings.ts';

const LEAST_MPH = 5;
const LAST_SCENES = 3;
const MOST_SCENES = 10;
const SHORTEST_ANSWER = 6;
const SHOWN_MS = 7000;
/** Later than this the road looks different. */
const ANSWER_WITHIN_MS = 12_000;
const REQUEST = '[PROACTIVE] Briefly describe what you observe in one sentence. Do not ask any questions. Do not wait for a response.';

interface Reply {
  ok?: boolean;
  reply?: { text?: string } | string;
}

/** Has the service describe the scene, when there is something that the driver hasn't just heard of. */
async function narrate(): Promise<void> {
  const pace = window.KTProactive;
  const { speedMph = 0 } = window.KTState ?? {};
  if (!window.ktEyeAwarenessEnabled?.() || !pace?.enabled || kt2()._eyeMuted) return;
  if (speedMph < LEAST_MPH || pace.pendingHazard || Date.now() - pace.lastNarration < pace.narrationIntervalMs) return;
  const vision = window.ktGetSceneSummary?.();
  const scene = vision?.[0]?.class;
  // Of somebody on the road the driver is warned, and asked about them; a remark would be the third line.
  if (!scene || isAskedAbout(scene) || pace.spokenScenes.slice(-LAST_SCENES).includes(scene)) return;

  pace.lastNarration = Date.now();
  pace.spokenScenes = [...pace.spokenScenes, scene].slice(-MOST_SCENES);
  const { route: _, vehicle, ...context } = pageContext();
  const body = {
    userId: window.currentDeviceId?.(),
    message: REQUEST,
    pageContext: { ...context, mode: 'driving', proactive: true, vehicle: { ...vehicle, moving: true }, vision },
  };
  try {
    const reply = await askJson<Reply | null>('/api/korvel-eye/chat', { body, timeoutMs: ANSWER_WITHIN_MS, mustSucceed: true });
    const text = typeof reply?.reply === 'object' ? reply.reply.text : reply?.reply;
    if (reply?.ok === false || typeof text !== 'string' || text.length < SHORTEST_ANSWER || kt2()._eyeMuted) return;
    // Meanwhile the Eye has asked something, and listens.
    if (pace.pendingHazard) return;
    window.ktBubble?.(text, SHOWN_MS);
    window.ktSpeak?.(text);
  } catch (error) {
    console.warn('[Proactive]', error);
  }
}

export function installNarration(): void {
  window.ktProactiveNarrate = narrate;
}
