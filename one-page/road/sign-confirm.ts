/*
 * Asks the driver to confirm a detected traffic control and sends it to the backend only after a
 * tap on Confirm. A detection comes in as a window event, passes through the queue function, which
 * fills in defaults and tags, and reaches the function that draws the box. Both are called through
 * the shared page object, so they work only after the install function has put them there.
 */
import './sign-confirm.css';
import { html, render } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { kt2 } from '../../browser/kt2.ts';
import { askJson } from '../../browser/requests.ts';

const BOX = 'ktEyeTrafficConfirm';
const ANSWER_WITHIN_MS = 15_000;

const VALID_TYPES: Record<string, string> = {
  traffic_signals: '🚦 Traffic light',
  stop: '🛑 Stop sign',
  yield: '⚠️ Yield sign',
  crossing: '🚸 Crossing',
  level_crossing: '🚂 Railroad crossing',
  traffic_calming: '🟨 Traffic calming',
  roundabout: '🔄 Roundabout',
  toll_booth: '💵 Toll booth',
  hazard: '⚠️ Hazard',
  unknown: '⛔ Unknown control',
};

export interface SignDetection {
  type?: string;
  lat?: number;
  lng?: number;
  source?: string;
  label?: string;
  confidence?: number;
  frameId?: unknown;
  raw?: unknown;
}

interface Details {
  source?: string;
  label?: string;
  confidence?: number;
  tags?: object;
}

/** Nothing is kept without the driver's tap. */
function ask(named: string, givenLat?: number, givenLng?: number, { source, label, confidence, tags = {} }: Details = {}): void {
  // Only one question stands at a time: a newer detection replaces the one still unanswered.
  byId(BOX)?.remove();
  const type = Object.hasOwn(VALID_TYPES, named) ? named : 'unknown';
  const words = VALID_TYPES[type]!;
  const fix = kt2().gpsPosition;
  // Each coordinate falls back to the GPS fix on its own. A given 0 counts as a real coordinate,
  // while NaN or undefined doesn't; with neither source there is no question.
  const lat = Number.isFinite(givenLat) ? givenLat! : fix?.lat;
  const lng = Number.isFinite(givenLng) ? givenLng! : fix?.lng;
  if (lat === undefined || lng === undefined) return;
  const box = Object.assign(document.createElement('section'), { id: BOX });
  let isSending = false;

  const confirm = async () => {
    // A second tap while the first is under way would save the sign twice.
    if (isSending) return;
    isSending = true;
    const body = {
      type,
      lat,
      lng,
      source: source || 'korvel_eye_confirmed',
      label: label || words,
      confidence: Number.isFinite(confidence) ? confidence : 0.85,
      status: 'confirmed',
      tags,
    };
    try {
      const reply = await askJson<{ ok?: boolean }>('/api/korvel-tambo/road/traffic-controls/persist', { body, timeoutMs: ANSWER_WITHIN_MS });
      // Another sign may have its box by now.
      box.remove();
      if (reply?.ok !== true) return;
      kt2().hudShowToast?.(`${words} saved`);
      kt2().eyeReportMissingControl?.(type, lat, lng, 'korvel_eye_confirmed');
    } catch (error) {
      console.warn('[Korvel Eye] traffic control save failed', error);
      // A failed request throws before the box is removed, so it is still there for another tap.
      kt2().hudShowToast?.('Not saved. Tap Confirm to try again.');
    } finally {
      isSending = false;
    }
  };
  render(
    html`
      <div>Korvel Eye detected</div>
      <b>${words}</b>
      <small>Confirm before saving this to the Korvel Tambo traffic intelligence map.</small>
      <footer>
        <button id="ktEyeConfirmTraffic" @click=${confirm}>Confirm</button>
        <button id="ktEyeDismissTraffic" @click=${() => box.remove()}>Dismiss</button>
      </footer>
    `,
    box,
  );
  byId('kt-hud-notes')?.prepend(box);
}

function queue({ type = 'unknown', lat, lng, source, label, confidence, frameId = null, raw = null }: SignDetection = {}): void {
  const tags = { vision: true, frameId, detectedAt: new Date().toISOString(), raw };
  // The confidence default of 0.75 is set here, so the 0.85 used when saving applies only to
  // callers that come without this step. A confidence of 0 is finite and stays 0.
  kt2().eyeDetectedTrafficControl?.(type, lat, lng, {
    source: source || 'korvel_eye_vision',
    label,
    confidence: Number.isFinite(confidence) ? confidence : 0.75,
    tags,
  });
}

/** Asks the driver about a sign that the Eye has seen. */
export function installSignConfirm(): void {
  kt2().eyeDetectedTrafficControl = ask;
  kt2().eyeQueueTrafficDetection = queue;
  window.addEventListener('korvel-eye:traffic-control-detected', ({ detail }) => kt2().eyeQueueTrafficDetection?.(detail ?? {}));
  console.log('[Korvel Eye] Traffic control confirmation pipeline loaded');
}
