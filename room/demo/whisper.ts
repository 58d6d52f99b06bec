/*
 * Lists the threads, opens one as a chat and answers each sent text with a fixed reply. The path
 * runs through the shared state: openThread sets currentThread, and renderMessages and sendMessage
 * take their thread from it. Each change to the state is followed by a render, as nothing redraws
 * by itself.
 */
import { html, nothing, render } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { showScreen } from './screens.ts';
import { type RoomMessage, type RoomThread, state } from './state.ts';
import { emptyHtml, formatTimeAgo, initialsOf } from './words.ts';

const ANSWER_MS = 1500;

export function renderThreads(): void {
  const list = byId('whisper-threads');
  if (!list) return;
  const empty = () => emptyHtml('No whispers yet', 'Start a conversation with someone from Discover.');
  render(state.threads.length > 0 ? state.threads.map(threadHtml) : empty(), list);
}

const threadHtml = ({ _id, name, preview, updatedAt, unread }: RoomThread) => html`
  <button class="card thread" @click=${() => openThread(_id)}>
    <span class="initials">${initialsOf(name)}</span>
    <span class="who"><b>${name}</b><small>${preview}</small></span>
    <small>${formatTimeAgo(updatedAt)}</small>
    ${unread > 0 ? html`<i class="unread">${unread}</i>` : nothing}
  </button>
`;

export function openThread(threadId: string): void {
  // Set first, because renderMessages reads it. An id that isn't in the list still opens the chat,
  // with the title left as it was.
  state.currentThread = threadId;
  const thread = state.threads.find(({ _id }) => _id === threadId);
  if (thread) {
    byId('chat-title')!.textContent = thread.name;
    // Cleared before the list is drawn, so that the badge goes at once.
    thread.unread = 0;
    renderThreads();
  }
  showScreen('chat');
  // Comes after showScreen because it measures the list, and an element that isn't displayed has a
  // height of zero.
  renderMessages();
}

export function renderMessages(): void {
  const list = byId('chat-messages');
  if (!list || state.currentThread === null) return;
  render((state.messages[state.currentThread] ?? []).map(bubbleHtml), list);
  // Messages run oldest first, so the end of the list is the newest one.
  list.scrollTop = list.scrollHeight;
}

const bubbleHtml = ({ text, sent, createdAt }: RoomMessage) => html`
  <div class="chat-bubble ${sent ? 'sent' : 'received'}">${text}<small>${formatTimeAgo(createdAt)}</small></div>
`;

export function sendMessage(): void {
  const input = byId<HTMLInputElement>('chat-input')!;
  const text = input.value.trim();
  // Held for the delayed reply, which must land in this thread even if another has been opened
  // meanwhile. renderMessages then draws whichever thread is open.
  const thread = state.currentThread;
  if (!text || thread === null) return;
  // Makes the thread's list on its first message.
  const add = (text: string, sent: boolean) => {
    (state.messages[thread] ??= []).push({ _id: `m${Date.now()}`, text, sent, createdAt: new Date().toISOString() });
    renderMessages();
  };
  add(text, true);
  input.value = '';
  setTimeout(() => add('Received! (demo reply)', false), ANSWER_MS);
}

export const startNewThread = (): void => alert('New thread: Search for a user to whisper with.');
