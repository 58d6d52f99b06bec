import type { RequestHandler } from 'express';
import type { GatewaySettings } from './settings.ts';

const LONGEST_TRANSCRIPT = 2000;

const ROLE =
  'You are Korvel Eye, a calm private AR driving co-pilot for Korvel Tambo. Be brief, situational, safety-first, ' +
  'and never noisy. Do not give reckless driving instructions.';

interface Completion {
  choices?: Array<{ message?: { content?: string | null } }>;
}

/** A short reply to what the driver said, from a chat-completion service. */
export function copilotCommand({ openAiApi, openAiKey }: GatewaySettings): RequestHandler {
  return async (req, res) => {
    const key = openAiKey();
    if (!key) return void res.status(500).json({ error: 'eye_offline', detail: 'missing_openai_api_key' });
    const { transcript, context = {} } = req.body ?? {};
    const said = { transcript: String(transcript || '').slice(0, LONGEST_TRANSCRIPT), context };
    try {
      const reply = await fetch(`${openAiApi}/chat/completions`, {
        method: 'POST',
        headers: { Authorization: `Bearer ${key}`, 'Content-Type': 'application/json' },
        body: JSON.stringify({
          model: 'gpt-4o-mini',
          max_tokens: 120,
          temperature: 0.45,
          messages: [
            { role: 'system', content: ROLE },
            { role: 'user', content: JSON.stringify(said) },
          ],
        }),
      });
      if (!reply.ok) throw new Error(`the service answered ${reply.status}`);
      const { choices } = (await reply.json()) as Completion;
      res.json({ ok: true, response: choices?.[0]?.message?.content || 'I am here.' });
    } catch (error) {
      console.error('[KT_V10_COMMAND_ERROR]', error);
      res.status(500).json({ error: 'eye_offline' });
    }
  };
}
