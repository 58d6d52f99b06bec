import { fetchInTime } from '../../browser/fetch-in-time.ts';
import { kt2 } from '../../browser/kt2.ts';
import { METRES_PER_MILE } from '../../lib/units.ts';
import { eyeContextSnapshot } from './context-snapshot.ts';
import { arrivalTime, nextTurn } from './route-answers.ts';

const ADDRESSES = ['/api/korvel-tambo/korvel-eye/copilot', '/api/korvel-tambo/korvel-eye/talk'];

/** For both together: nobody waits twice for a service that is silent. */
const ANSWER_WITHIN_MS = 15_000;

interface Reply {
  ok?: boolean;
  isUnknown?: boolean;
  reply?: string;
  answer?: string;
  text?: string;
  copilot?: { reply?: string };
}

interface Answer {
  text: string;
  /** The service says that it can't tell. */
  isUnknown?: boolean;
}

const NONE: Answer = { text: '' };

/** Of the route, what the snapshot lacks. */
function routeFacts(): object {
  const { active, remainingSeconds, remainingDistance } = kt2().routeGet?.() ?? {};
  if (!active) return {};
  return {
    nextTurn: nextTurn(),
    arrival: arrivalTime(),
    remainingMinutes: remainingSeconds && Math.ceil(remainingSeconds / 60),
    remainingMiles: remainingDistance && remainingDistance / METRES_PER_MILE,
  };
}

/** The co-pilot service's answer, if it has one. Its second address is asked only when the first is out of order. */
export async function askCopilot(text: string, extra?: object): Promise<Answer> {
  const body = JSON.stringify({ text, context: eyeContextSnapshot({ ...routeFacts(), ...extra }) });
  const signal = AbortSignal.timeout(ANSWER_WITHIN_MS);
  for (const address of ADDRESSES) {
    if (signal.aborted) break;
    try {
      const response = await fetchInTime(address, { method: 'POST', headers: { 'Content-Type': 'application/json' }, body, signal });
      const reply = response.ok ? ((await response.json().catch(() => null)) as Reply | null) : null;
      if (!reply) continue;
      if (reply.ok === false) return NONE;
      const answer = String(reply.reply || reply.answer || reply.text || reply.copilot?.reply || '');
      return { text: answer, isUnknown: reply.isUnknown };
    } catch (error) {
      console.warn('[Korvel Eye Capability Core] backend failed', address, error instanceof Error ? error.message : error);
    }
  }
  return NONE;
}

export const eyeAskBackend = async (text: string, extra?: object) => (await askCopilot(text, extra)).text;
