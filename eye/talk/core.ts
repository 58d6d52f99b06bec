/*
 * Turns a sentence into an action and a spoken reply. A request runs through asOneRequest with its
 * own share, is classified on the phone, and then goes to a capture, a look at the scene,
 * navigation, a refusal or the co-pilot service. The handlers speak through the share and return
 * an outcome for the caller, though navigation may pass back whatever the app's own navigator
 * returned. Installing provides these functions to the app and starts listening for voice command
 * events, which end in the same path.
 */
import { provide } from '../../browser/kt2.ts';
import { kt2 } from '../../browser/kt2.ts';
import { readSentence } from '../../lib/speech/sentence.ts';
import { asOneRequest, joinRequest, type Share } from '../request.ts';
import { chatVision, isSceneQuestion } from '../scene.ts';
import { toast } from '../shown.ts';
import { askCopilot, eyeAskBackend } from './ask-copilot.ts';
import { CORE, eyeContextSnapshot } from './context-snapshot.ts';
import { eyeClassifyIntent } from './local-intent.ts';
import { CANNOT_LOOK, canLook, describeScene, lookNow } from './look.ts';
import { askWhereTo, leadTo } from './navigate-to.ts';
import { keepPendingDestination } from './pending-destination.ts';
import { getPilotName } from './pilot.ts';

const CAPABILITIES =
  'I can help with navigation, route status, road awareness, camera capture, ride posts, hazard reports, saved preferences, ' +
  'and app controls. For anything sensitive, I will prepare it first and ask before submitting.';

/**
 * ok alone does not prove that a reply was found: consult's fallback also carries ok: true and is
 * told apart by its intent, 'fallback'.
 */
interface Result {
  ok: boolean;
  intent: string;
  [detail: string]: unknown;
}

/**
 * With road 'Main St', speed 42.6 and no route this gives "You're on Main St moving about 43 miles
 * per hour. No active route right now."
 */
function contextLine({ road, speed, routeActive, destination }: ReturnType<typeof eyeContextSnapshot>): string {
  const on = road ? ` on ${road}` : '';
  // Compared with null, not tested for truth, so a standstill of 0 is still spoken.
  const pace = speed === null ? '' : ` moving about ${Math.round(speed)} miles per hour`;
  const bound = destination ? ` to ${String(destination)}` : '';
  return `You're${on}${pace}.${routeActive ? ` Your route is active${bound}.` : ' No active route right now.'}`;
}

/** Opens a capture, which asks the driver before anything is sent. */
function openCapture(intent: string, member: 'hazardOpen' | 'cameraOpen', line: string, requiresConfirmation: boolean, share: Share): Result {
  const open = kt2()[member];
  if (!open) {
    share.answer(`${member === 'hazardOpen' ? 'Hazard' : 'Camera'} capture is not connected yet.`);
    return { ok: false, intent, error: `${member}_missing` };
  }
  // The line is given and the share finished before the capture opens; nothing is said through the
  // share after that.
  share.answer(line);
  share.finish();
  open();
  // requiresConfirmation is only reported to the caller; it does not change how the capture opens.
  return { ok: true, intent, opened: true, requiresConfirmation };
}

async function scan(intent: string, text: string, share: Share): Promise<Result> {
  if (!canLook()) {
    share.answer(CANNOT_LOOK);
    return { ok: false, intent, error: 'vision_missing' };
  }
  share.think();
  // The look has to finish first, since the scene memory is read right after it. An empty reply
  // from the service falls back to describeScene.
  await lookNow();
  const vision = chatVision(window.KTVisionSceneMemory, Date.now());
  const reply = (await eyeAskBackend(text, { userAskedVision: true, vision })) || describeScene();
  share.answer(reply);
  return { ok: true, intent, reply };
}

async function consult(text: string, share: Share): Promise<Result> {
  share.think();
  const { text: reply, isUnknown } = await askCopilot(text);
  // A reply marked unknown is still passed on, but through decline. The returned result does not
  // show the difference: both kinds come back as 'copilot'.
  if (reply && isUnknown) share.decline(reply);
  else if (reply) share.answer(reply);
  else share.fail('I heard you. My deeper brain is not fully connected yet, but the local controls are ready.');
  return reply ? { ok: true, intent: 'copilot', reply } : { ok: true, intent: 'fallback' };
}

/**
 * True for a plain route request that is not a search. Such wording may replace an active route
 * without the question in navigate.
 */
const asksToGo = (text: string) => {
  const { route } = readSentence(text);
  return Boolean(route?.isPlain && !route.isSearch);
};

async function navigate(intent: string, destination: string, text: string, share: Share): Promise<unknown> {
  // The share is finished before askWhereTo puts its own question.
  if (!destination) {
    share.finish();
    askWhereTo();
    return { ok: false, intent, error: 'destination_missing' };
  }
  // Whoever is on the way already hears first where they would go instead.
  if (kt2().routeGet?.()?.active && !asksToGo(text)) {
    // Returns without waiting for the driver: prepared means the question was put, not that a
    // route began. leadTo is handed over as the callback.
    share.ask(`Should I start a route to ${destination}?`, () => leadTo(destination));
    return { ok: true, intent, destination, prepared: true };
  }
  // From here the first available way wins: the app's navigator, then the place search, then a
  // kept destination.
  if (kt2().eyeNavigateTo) {
    share.answer(`Preparing navigation to ${destination}.`);
    share.finish();
    return kt2().eyeNavigateTo!(destination);
  }
  if (kt2().searchSelectPlace) {
    share.answer(`Searching for ${destination}.`);
    // Only the name is passed on, without coordinates.
    kt2().searchSelectPlace!({ name: destination });
    return { ok: true, intent, destination, prepared: true };
  }
  // With neither member present, the destination is kept so that it is not lost.
  keepPendingDestination({ destination, source: CORE });
  share.answer(`I saved ${destination} as the pending destination. Open search to choose the exact place.`);
  return { ok: true, intent, destination, pending: true };
}

/** Nothing keeps memories yet, so none is promised. */
function refuse(intent: string, line: string, share: Share): Result {
  share.answer(line);
  toast(line);
  return { ok: false, intent, error: 'memory_missing' };
}

async function carryOut(text: string, share: Share): Promise<unknown> {
  // A missing destination becomes an empty string, which navigate answers by asking where to go.
  const { intent, destination = '' } = eyeClassifyIntent(text);
  switch (intent) {
    case 'empty': {
      const name = getPilotName();
      share.answer(name ? `I'm here, ${name}.` : "I'm here.");
      return { ok: true, intent };
    }
    case 'capabilities':
      // Where both share the bubble, the answer stays.
      toast('Korvel Eye capabilities ready');
      share.answer(CAPABILITIES);
      return { ok: true, intent, reply: CAPABILITIES };
    case 'context': {
      const context = eyeContextSnapshot();
      const reply = contextLine(context);
      share.answer(reply);
      return { ok: true, intent, context, reply };
    }
    case 'visual_scan':
      return scan(intent, text, share);
    case 'open_hazard_capture':
      return openCapture(intent, 'hazardOpen', 'Opening hazard capture. I will not submit it until you confirm.', true, share);
    case 'open_camera_capture':
      return openCapture(intent, 'cameraOpen', 'Opening camera capture.', false, share);
    case 'prepare_ride_post':
      return openCapture(intent, 'cameraOpen', 'Opening camera capture for a ride post. I will ask before publishing.', true, share);
    case 'navigate_prepare':
      return navigate(intent, destination, text, share);
    case 'memory_prepare':
      return refuse(intent, "I can't remember things for you here.", share);
    case 'discard_prepare':
      return refuse(intent, "There's nothing saved here to forget.", share);
    default:
      // Sentences the classifier did not place are tested once more for being about the scene. The
      // result then keeps the classifier's intent, not 'visual_scan'.
      return isSceneQuestion(text) ? scan(intent, text, share) : consult(text, share);
  }
}

/** Carries out one request by what the phone knows, or asks the co-pilot service. Who asks makes no difference. */
const eyeDo = (said: string, _options?: { source: string }): Promise<unknown> =>
  asOneRequest(() => carryOut(String(said ?? '').trim(), joinRequest('core')));

/** Whoever else takes such an event cancels it; they listen behind this one. */
function onVoiceCommand(event: Event): void {
  // An event without detail yields no fields and is dropped below.
  const { text, transcript, command, isFromEye } =
    (event as CustomEvent<{ text?: string; transcript?: string; command?: string; isFromEye?: boolean } | null>).detail ?? {};
  // Empty strings are skipped too: text '' with transcript 'go home' gives 'go home'.
  const said = text || transcript || command;
  if (!said || isFromEye) return;
  // Listeners registered later run after this one, so defaultPrevented is read in a microtask,
  // once they have had their turn. Read at once, it would miss their cancelling and the command
  // would be carried out twice. This works only for events created as cancelable.
  queueMicrotask(() => {
    if (!event.defaultPrevented) void eyeDo(said, { source: 'kt:voice-command' });
  });
}

export function installCapabilityCore(): void {
  const shared = kt2();
  // A second copy of this module would have its own onVoiceCommand, which addEventListener would
  // not recognise as a duplicate, and each command would run twice.
  if (shared.eyeCapabilityCoreV1?.version === 'v50') {
    console.log('[Korvel Eye Capability Core] already loaded');
    return;
  }
  provide({ eyeContextSnapshot, eyeClassifyIntent, eyeAskBackend, eyeDo });
  const core = {
    version: 'v50',
    classify: eyeClassifyIntent,
    context: eyeContextSnapshot,
    doCommand: eyeDo,
    askBackend: eyeAskBackend,
    capabilitiesText: () => CAPABILITIES,
  };
  // This is the mark that the check at the top reads on a later call.
  shared.eyeCapabilityCoreV1 = core;
  document.addEventListener('kt:voice-command', onVoiceCommand);
}
