/*
 * Sends what the driver said to the chat service, together with the screen, position and route,
 * and hands the outcome to a Share. The request is built from the shared app state at the moment
 * of asking. A timer runs beside it and puts in a waiting line when the service is slow. The reply
 * then ends in an answer, in a polite refusal, or in a failure message when nothing usable came
 * back.
 */
import { kt2 } from '../../browser/kt2.ts';
import { askJson } from '../../browser/requests.ts';
import { driverPlace } from '../../browser/weak-signal.ts';
import { METRES_PER_MILE } from '../../lib/units.ts';
import type { Share } from '../request.ts';
import { NO_REPLY } from '../request.ts';
import { shownScreen } from './capabilities.ts';
import { profileName } from './local-answers.ts';
import { arrivalTime, wordsOf } from './route-answers.ts';

const WAIT_LINE_AFTER_MS = 1200;
const ANSWER_AFTER_WAIT_LINE_MS = 400;

interface Reply {
  ok?: boolean;
  /** The service has words, and no answer. */
  isUnknown?: boolean;
  reply?: { text?: string } | string;
  answer?: string;
  message?: string;
  text?: string;
}

/** An error has a message too, and that is none for the driver. */
function answerIn(reply: Reply | null): string {
  if (!reply || reply.ok === false) return '';
  const { reply: own } = reply;
  // Tried in this order, passing over empty strings and anything that isn't text: an empty reply
  // text beside the answer "Left." gives "Left."
  const candidates = [typeof own === 'object' ? own?.text : own, reply.answer, reply.message, reply.text];
  return candidates.find((text): text is string => typeof text === 'string' && text !== '') ?? '';
}

function requestFor(transcript: string) {
  const shared = kt2();
  const fix = driverPlace();
  const route = shared.routeGet?.();
  const step = shared.routeGetCurrentStep?.();
  const { active = false, remainingDistance } = route ?? {};
  // An ended route may still carry its destination, which the service must not take for the
  // current one.
  const destination = active ? route?.destination : null;
  return {
    transcript,
    mode: 'general_conversation',
    appState: {
      screen: shownScreen() ?? 'map',
      speedMph: Number(shared.currentSpeedMph) || 0,
      profileName: profileName(),
      routeActive: active,
      destination: destination?.name ?? null,
      nextManeuver: step ? wordsOf(step) : null,
    },
    gps: {
      lat: fix?.lat || null,
      lng: fix?.lng || null,
      heading: shared.activeHeading ?? fix?.heading ?? null,
      accuracy: fix?.accuracy ?? null,
    },
    route: {
      active,
      destination: destination ?? null,
      remainingMinutes: route?.remainingMinutes,
      arrival: arrivalTime(),
      remainingMiles: remainingDistance ? (remainingDistance / METRES_PER_MILE).toFixed(1) : null,
    },
  };
}

/** Asks the chat service; nobody waits for its reply but the driver. */
export async function askChat(said: string, share: Share): Promise<void> {
  share.think();
  let hasAskedToWait = false;
  // A reply after 900 ms is given at once. One after 1500 ms finds the waiting line already said
  // at 1200 ms, and is held back until 1900 ms so that it doesn't follow on its heels.
  const timer = setTimeout(() => {
    hasAskedToWait = true;
    share.askToWait('Give me one second.');
  }, WAIT_LINE_AFTER_MS);
  try {
    let isError = false;
    const reply = await askJson<Reply | null>('/api/korvel-eye/chat', {
      body: requestFor(said),
      cache: 'no-store',
      // The status is noted apart from the body, so that words sent along with an error status are
      // not read out as an answer.
      onStatus: (status) => (isError = status >= 400),
    }).catch((error: unknown) => {
      // An answer that nobody can read is no answer, but somebody was there.
      if (error instanceof Error && error.cause instanceof SyntaxError) return null;
      // Anything but an unreadable body goes on to the outer catch, which speaks of the connection
      // instead of a missing reply.
      throw error;
    });
    clearTimeout(timer);
    const answer = isError ? '' : answerIn(reply);
    // The empty case comes first: a service that says it can't tell, but sends no words, counts as
    // a failure.
    if (!answer) share.fail(NO_REPLY);
    else if (reply?.isUnknown) share.decline(answer);
    else if (hasAskedToWait) setTimeout(() => share.answer(answer), ANSWER_AFTER_WAIT_LINE_MS);
    else share.answer(answer);
  } catch (error) {
    clearTimeout(timer);
    console.warn('[Korvel Eye] chat failed', error);
    share.fail('My connection to the brain is not ready yet.');
  }
}
