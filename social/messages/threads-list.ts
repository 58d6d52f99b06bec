/*
 * Draws the driver's conversations as buttons that open a chat. `fetch` brings a flat list of
 * messages along with the driver's own ids; `draw` has `threadsOf` group it and makes a card of
 * each group, in the order it returns them.
 */
import './threads-list.css';
import { html } from 'lit-html';
import { localDate } from '../../lib/figures.ts';
import { avatar } from '../../ui/avatar.ts';
import { emptyState } from '../../ui/empty-text.ts';
import { emptyUnlessSignedOut } from '../../ui/signed-out-state.ts';
import { list } from './list.ts';
import type { Pictures } from './pictures.ts';
import { fetchMessages, getMyId } from './service.ts';
import { type Thread, threadsOf } from './threads.ts';

/**
 * Counted in code points, since the body is spread into an array before it is cut; an emoji made
 * of a surrogate pair isn't split in half.
 */
const LONGEST_GLIMPSE = 60;

interface Threads {
  element: HTMLElement;
  pictures: Pictures;
  openChat: (id: string, name: string) => void;
}

/** The driver's conversations, each with what was written last. */
export function threadsList({ element, pictures, openChat }: Threads) {
  const threadCard = ({ otherId, name, messages, unread }: Thread) => {
    // There is a last message in each thread, because `threadsOf` creates one only together with
    // its first message.
    const { body, createdAt } = messages.at(-1)!;
    return html`<button id="th_${otherId}" class="kt-list-item ${unread ? 'msg-unread' : ''}" @click=${() => openChat(otherId, name)}>
      ${avatar(name, pictures.of(otherId))}
      <span class="kt-list-body">
        <span class="kt-list-name" dir="auto">${name}</span>
        <span class="kt-list-meta" dir="auto">${[...body].slice(0, LONGEST_GLIMPSE).join('')}</span>
      </span>
      <span class="msg-when">
        ${createdAt ? localDate(createdAt) : ''} ${unread ? html`<i role="img" aria-label="Unread"></i>` : ''}
      </span>
    </button>`;
  };

  const threads = list({
    element,
    failure: 'Could not load messages',
    fetch: fetchMessages,
    draw({ messages, myIds }) {
      // The two kinds of id do different work: `myIds` decides which messages are the driver's
      // own, while `getMyId()` decides what counts as unread, so a message to another of their
      // phones isn't marked here.
      const found = threadsOf(messages, getMyId(), myIds);
      return found.length
        ? html`${found.map(threadCard)}`
        : emptyUnlessSignedOut(
            emptyState('💬', 'No messages yet', 'Messages from your Korvel Tambo contacts will appear here'),
            () => threads.redraw(),
          );
    },
  });
  return threads;
}
