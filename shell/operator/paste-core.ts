/*
 * Sends a pasted core to the server in a single request and shows the outcome, each message
 * replacing the one before.
 */
import { byId } from '../../browser/dom.ts';
import { SHORTEST_CORE, sendCore } from './core-copy.ts';
import { clearStatus, type Kind, report } from './status-log.ts';

const say = (kind: Kind, text: string) => {
  clearStatus();
  report(kind, text);
};

export function installPasteCore(): void {
  byId('save')!.addEventListener('click', async () => {
    const data = byId<HTMLTextAreaElement>('src')!.value;
    if (data.length < SHORTEST_CORE) return say('error', 'Too short. Need full file.');
    say('info', 'Saving...');
    // A rejected request becomes a string, which fails the type check below and is shown as the
    // failure's text.
    const reply = await sendCore({ data }).catch(String);
    if (typeof reply === 'object' && reply?.ok) say('success', `✓ SAVED: ${reply.bytes} bytes`);
    else say('error', `✗ FAIL: ${JSON.stringify(reply)}`);
  });
}
