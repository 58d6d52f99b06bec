/*
 * Turns a driver's words into one request to the chat-completion service. A key comes first, then
 * where the request is from and the allowance, and only then the service is asked. Refusals and
 * failures alike answer 500 with eye_offline.
 */
import type { RequestHandler } from 'express';
import { answerAllowance } from './allowance.ts';
import { completeChat } from './chat-completion.ts';
import { blockOf, networkPart } from './networks.ts';
import { isFromElsewhere } from './other-sites.ts';
import type { GatewaySettings } from './settings.ts';

const LONGEST_TRANSCRIPT = 2000;

/** A short reply to what the driver said, from a chat-completion service. */
export function copilotCommand({ openAiApi, openAiKey, answersADay }: GatewaySettings): RequestHandler {
  // Made once, so that all requests to this handler draw on the same allowance.
  const mayAnswer = answerAllowance(answersADay);
  return async (req, res) => {
    const key = openAiKey();
    if (!key) return void res.status(500).json({ error: 'eye_offline', detail: 'missing_openai_api_key' });
    const { transcript, context = {} } = req.body ?? {};
    const said = { transcript: String(transcript || '').slice(0, LONGEST_TRANSCRIPT), context };
    // The order matters: a request from elsewhere is refused before it reaches the allowance.
    const isAllowed = !isFromElsewhere(req) && mayAnswer(blockOf(networkPart(req.ip ?? '')), said);
    if (!isAllowed) return void res.status(500).json({ error: 'eye_offline' });
    try {
      // An empty reply would leave the driver without an answer, so a fixed one takes its place.
      res.json({ ok: true, response: (await completeChat(openAiApi, key, said)) || 'I am here.' });
    } catch (error) {
      console.error('[KT_V10_COMMAND_ERROR]', error);
      res.status(500).json({ error: 'eye_offline' });
    }
  };
}
