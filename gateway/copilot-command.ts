import type { RequestHandler } from 'express';
import { completeChat } from './chat-completion.ts';
import type { GatewaySettings } from './settings.ts';

const LONGEST_TRANSCRIPT = 2000;

/** A short reply to what the driver said, from a chat-completion service. */
export function copilotCommand({ openAiApi, openAiKey }: GatewaySettings): RequestHandler {
  return async (req, res) => {
    const key = openAiKey();
    if (!key) return void res.status(500).json({ error: 'eye_offline', detail: 'missing_openai_api_key' });
    const { transcript, context = {} } = req.body ?? {};
    const said = { transcript: String(transcript || '').slice(0, LONGEST_TRANSCRIPT), context };
    try {
      res.json({ ok: true, response: (await completeChat(openAiApi, key, said)) || 'I am here.' });
    } catch (error) {
      console.error('[KT_V10_COMMAND_ERROR]', error);
      res.status(500).json({ error: 'eye_offline' });
    }
  };
}
