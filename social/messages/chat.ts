import './chat.css';
import { html, render } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { leavePage, pageAsLeft } from '../../browser/records/left-page.ts';
import { isSignedOut } from '../../browser/sign-in/signed-out.ts';
import { clockTime } from '../../lib/figures.ts';
import { randomDigits } from '../../lib/random-digits.ts';
import { openSheet } from '../../ui/sheet.ts';
import { emptyUnlessSignedOut } from '../../ui/signed-out-state.ts';
import { showToast } from '../../ui/toast.ts';
import { fetchThread, getMyId, sendDirect } from './service.ts';
import type { DirectMessage } from './threads.ts';

/** A chat that is open and seen looks for answers by itself. */
const ASK_AGAIN_MS = 4000;
const LOAD_FAILURE = 'Could not load messages';
const TALLEST_INPUT = 100;

interface Other {
  id: string;
  name: string;
}

interface Sent {
  to: string;
  text: string;
  clientId: string;
  /** How often the driver had written the same before, as far as that was known. */
  earlier: number;
}

/** How the driver left the page. */
interface Left {
  chat: Other | null;
  drafts: Map<string, string>;
  failed: Sent | null;
}

const together = (text: string, since?: string) => (since ? `${text}\n${since}` : text);

/** The conversation with one driver, over the lists. */
export function chatPanel(onClose: () => void) {
  const panel = byId<HTMLDialogElement>('chatPanel')!;
  const log = byId('chatMessages')!;
  const input = byId<HTMLTextAreaElement>('chatInput')!;
  const button = byId<HTMLButtonElement>('chatSend')!;

  let other: Other | null = null;
  let messages: DirectMessage[] | null = null;
  /** What went wrong last. */
  let complaint = '';
  /** On their way, by driver; each is in the list until it has arrived or comes back. */
  const underway = new Map<string, Sent>();
  const sending = () => underway.get(other?.id ?? '');
  let latest = 0;
  let isAsking = false;
  /** What was typed and not sent, by driver, and the last try that failed. */
  let drafts = new Map<string, string>();
  let failed: Sent | null = null;

  const bubble = ({ senderId, body, createdAt }: DirectMessage) =>
    html`<div class="chat-bubble ${senderId === getMyId() ? 'mine' : ''}"><p dir="auto">${body}</p><time>${clock(createdAt)}</time></div>`;

  function draw(): void {
    const sent = sending();
    button.disabled = Boolean(sent);
    const content = messages?.length
      ? messages.map(bubble)
      : messages
        ? !sent && emptyUnlessSignedOut(html`<p class="chat-empty">No messages yet.<br />Say hello!</p>`, draw)
        : !complaint && html`<p class="chat-empty">Loading...</p>`;
    const mark = sent && html`<div class="chat-bubble mine sending"><p dir="auto">${sent.text}</p><time>Sending…</time></div>`;
    render(html`${content || ''}${mark || ''}${complaint && html`<p class="chat-failed" role="alert">${complaint}</p>`}`, log);
  }
  const showEnd = () => void (log.parentElement!.scrollTop = 0);

  /** Nobody knows before the conversation has come. */
  const timesWritten = (text: string) =>
    messages?.filter(({ senderId, body }) => senderId === getMyId() && body === text).length ?? Number.POSITIVE_INFINITY;

  /** Only the answer was lost: the message has arrived, and mustn't wait to be sent. */
  function takeBack(text: string): void {
    failed = null;
    complaint = '';
    if (input.value === text || input.value.startsWith(`${text}\n`)) input.value = input.value.slice(text.length + 1);
    grow();
  }

  async function loadChatMessages(): Promise<void> {
    const [chat, turn] = [other, ++latest];
    if (!chat) return;
    const found = await fetchThread(chat.id).catch(() => null);
    // The driver has opened another chat, or a newer answer is on its way.
    if (chat !== other || turn !== latest) return;
    if (!found) complaint ||= LOAD_FAILURE;
    else if (complaint === LOAD_FAILURE) complaint = '';
    messages = found ?? messages;
    isAsking = false;
    if (failed?.to === chat.id && !sending() && timesWritten(failed.text) > failed.earlier) takeBack(failed.text);
    draw();
  }

  setInterval(() => {
    if (!other || isAsking || sending() || document.visibilityState !== 'visible') return;
    isAsking = true;
    void loadChatMessages();
  }, ASK_AGAIN_MS);

  function openChat(id: string, name: string): void {
    keepDraft();
    other = { id, name };
    messages = null;
    complaint = '';
    isAsking = false;
    byId('chatTitle')!.textContent = name;
    input.value = drafts.get(id) ?? '';
    openSheet(panel, { keepsBar: true });
    grow();
    draw();
    showEnd();
    void loadChatMessages();
  }

  function keepDraft(): void {
    if (other) drafts.set(other.id, input.value);
  }

  panel.addEventListener('close', () => {
    keepDraft();
    other = null;
    onClose();
  });

  // The bar below a chat leads to other pages.
  window.addEventListener('pagehide', () => {
    keepDraft();
    const left: Left = { chat: other, drafts: new Map(drafts), failed };
    // Nobody here will learn whether these arrive.
    for (const sent of underway.values()) {
      left.failed = sent;
      left.drafts.set(sent.to, together(sent.text, drafts.get(sent.to)));
    }
    leavePage('chats', left);
  });
  function openAsLeft(): void {
    const left = pageAsLeft<Left>('chats');
    if (!left) return;
    ({ drafts, failed } = left);
    if (left.chat) openChat(left.chat.id, left.chat.name);
  }

  function grow(): void {
    input.style.height = 'auto';
    input.style.height = `${Math.min(input.scrollHeight, TALLEST_INPUT)}px`;
  }

  async function sendChatMessage(): Promise<void> {
    const text = input.value.trim();
    const chat = other;
    if (!text || !chat || sending()) return;
    const isAgain = failed?.to === chat.id && failed.text === text;
    const sent = isAgain ? failed! : { to: chat.id, text, clientId: `message_${Date.now()}_${randomDigits(5)}`, earlier: timesWritten(text) };
    underway.set(chat.id, sent);
    // An answer that is on its way may hold this message already.
    latest++;
    input.value = '';
    complaint = '';
    grow();
    draw();
    showEnd();
    try {
      const message = await sendDirect(chat, text, sent.clientId);
      // The same words later are another message.
      if (failed === sent) failed = null;
      if (chat === other) messages = [...(messages ?? []), message];
    } catch (error) {
      const reason = isSignedOut() ? 'you are signed out' : (error as Error).message;
      failed = sent;
      giveBack(chat, text);
      if (chat.id === other?.id) complaint = `Not sent: ${reason}`;
      else showToast(`Not sent to ${chat.name}: ${reason}`, { ms: 3000, isWarning: true });
    }
    underway.delete(chat.id);
    draw();
    void loadChatMessages();
  }

  /** What couldn't be sent goes back where it was typed, before what was typed since. */
  function giveBack({ id }: Other, text: string): void {
    const draft = together(text, other?.id === id ? input.value : drafts.get(id));
    drafts.set(id, draft);
    if (other?.id !== id) return;
    input.value = draft;
    grow();
  }

  input.addEventListener('input', grow);
  input.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return;
    event.preventDefault();
    void sendChatMessage();
  });
  button.addEventListener('click', () => void sendChatMessage());
  openAsLeft();

  return { isOpen: () => other !== null, openChat, closeChat: () => panel.close(), sendChatMessage, loadChatMessages };
}

function clock(time: DirectMessage['createdAt']): string {
  return time ? clockTime(time) : '';
}
