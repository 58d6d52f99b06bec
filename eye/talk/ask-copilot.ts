import { eyeContextSnapshot } from './context-snapshot.ts';

const ADDRESSES = ['/api/korvel-tambo/korvel-eye/copilot', '/api/korvel-tambo/korvel-eye/talk'];

interface Reply {
  ok?: boolean;
  reply?: string;
  answer?: string;
  text?: string;
  copilot?: { reply?: string };
}

/** The co-pilot service's answer, or an empty text. Its second address is asked only when the first is out of order. */
export async function eyeAskBackend(text: string, extra?: object): Promise<string> {
  const body = JSON.stringify({ text, context: eyeContextSnapshot(extra) });
  for (const address of ADDRESSES) {
    try {
      const response = await fetch(address, { method: 'POST', headers: { 'Content-Type': 'application/json' }, body });
      const reply = response.ok ? ((await response.json().catch(() => null)) as Reply | null) : null;
      if (!reply) continue;
      if (reply.ok === false) return '';
      return String(reply.reply || reply.answer || reply.text || reply.copilot?.reply || '');
    } catch (error) {
      console.warn('[Korvel Eye Capability Core] backend failed', address, error instanceof Error ? error.message : error);
    }
  }
  return '';
}
