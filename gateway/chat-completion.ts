interface Completion {
  choices?: Array<{ message?: { content?: string | null } }>;
}

const ROLE =
  'You are Korvel Eye, a calm private AR driving co-pilot for Korvel Tambo. Be brief, situational, safety-first, ' +
  'and never noisy. Do not give reckless driving instructions.';

/** Asks the chat-completion service for a short reply to what a driver said; empty when it has none. `rule` is one more for it to keep. */
export async function completeChat(
  api: string,
  key: string,
  said: object,
  { rule = '', signal }: { rule?: string; signal?: AbortSignal } = {},
): Promise<string> {
  const reply = await fetch(`${api}/chat/completions`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${key}`, 'Content-Type': 'application/json' },
    body: JSON.stringify({
      model: 'gpt-4o-mini',
      max_tokens: 120,
      temperature: 0.45,
      messages: [
        { role: 'system', content: [ROLE, rule].filter(Boolean).join(' ') },
        { role: 'user', content: JSON.stringify(said) },
      ],
    }),
    signal,
  });
  if (!reply.ok) throw new Error(`the service answered ${reply.status}`);
  const { choices } = (await reply.json()) as Completion;
  return choices?.[0]?.message?.content ?? '';
}
