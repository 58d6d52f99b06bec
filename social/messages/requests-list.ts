/*
 * Shows the driver's connection requests as cards in three sections and sends off the answer to an
 * incoming one. `fetch` gathers both directions and sorts the outgoing ones by status, and `draw`
 * turns the result into cards. The `answers` map ties the parts together: `resolveReq` writes it
 * and asks for a redraw, while the buttons, the incoming cards and `draw` read it. So a tap shows
 * at once, before the backend has replied or the list has been loaded again.
 */
import { html } from 'lit-html';
import { avatar } from '../../ui/avatar.ts';
import { emptyState } from '../../ui/empty-text.ts';
import { emptyUnlessSignedOut } from '../../ui/signed-out-state.ts';
import { showToast } from '../../ui/toast.ts';
import { type List, list, toFeed } from './list.ts';
import type { Pictures } from './pictures.ts';
import { answerRequest, type ConnectionRequest, fetchIncoming, fetchOutgoing } from './service.ts';

type Action = 'accept' | 'decline';
/**
 * Keyed by the action itself, like `DONE`, so the stored answer picks its own text.
 */
const BUSY = { accept: 'Accepting...', decline: 'Declining...' };
const DONE = { accept: '✓ Connected! Check your Contacts tab.', decline: 'Request declined.' };
const DONE_MS = 2000;

interface Requests {
  incoming: ConnectionRequest[];
  pending: ConnectionRequest[];
  connected: ConnectionRequest[];
}

/** Who wants to connect, and whom the driver has asked. */
export function requestsList(element: HTMLElement, pictures: Pictures) {
  /** What the driver has answered, until the list has caught up. */
  const answers = new Map<string, { action: Action; stage: 'sending' | 'taken' | 'gone' }>();

  // Takes an id through 'sending', 'taken' and 'gone'. An id that already has an entry is ignored,
  // so a double tap sends one request. A failure deletes the entry, which enables both buttons
  // again for another try.
  async function resolveReq(id: string, action: Action): Promise<void> {
    if (answers.has(id)) return;
    answers.set(id, { action, stage: 'sending' });
    requests.redraw();
    try {
      await answerRequest(id, action);
      answers.set(id, { action, stage: 'taken' });
      // The card shows its result for 2000 ms. The entry turns 'gone' before the load starts, so
      // the card stays away even if the list that comes back still contains the request.
      setTimeout(() => {
        answers.set(id, { action, stage: 'gone' });
        void requests.load();
      }, DONE_MS);
    } catch (error) {
      answers.delete(id);
      showToast(`Could not ${action}: ${(error as Error).message}`, { ms: 3000, isWarning: true });
    }
    requests.redraw();
  }

  const button = (id: string, action: Action, label: string) => {
    // An answer disables both buttons, but only the chosen one changes its label: after 'accept'
    // the first reads "Accepting..." and the second still "Decline".
    const isBusy = answers.get(id)?.action === action;
    return html`<button class="kt-pill ${action}" ?disabled=${answers.has(id)} @click=${() => void resolveReq(id, action)}>
      ${isBusy ? BUSY[action] : label}
    </button>`;
  };

  const incomingCard = ({ connectionId: id, requesterId, requesterName, requesterAvatar }: ConnectionRequest) => {
    const answer = answers.get(id);
    if (answer?.stage === 'taken') return html`<div id="rc_${id}" class="kt-list-item msg-done ${answer.action}">${DONE[answer.action]}</div>`;
    const name = requesterName || 'Driver';
    return html`<div id="rc_${id}" class="kt-list-item msg-request">
      ${avatar(name, pictures.of(requesterId, requesterAvatar))}
      <span class="kt-list-body">
        <span class="kt-list-name" dir="auto">${name}</span><span class="kt-list-meta">wants to connect with you</span>
      </span>
      <span class="msg-answers">${button(id, 'accept', 'Accept')}${button(id, 'decline', 'Decline')}</span>
    </div>`;
  };

  const pendingCard = ({ connectionId, targetId, targetName }: ConnectionRequest) => {
    const name = targetName || 'Driver';
    return html`<div id="ro_${connectionId}" class="kt-list-item msg-pending">
      ${avatar(name, pictures.of(targetId))}
      <span class="kt-list-body">
        <span class="kt-list-name" dir="auto">${name}</span><span class="kt-list-meta">Request sent · awaiting response</span>
      </span>
      <span class="msg-tag">Pending</span>
    </div>`;
  };

  const connectedCard = ({ connectionId, targetId, targetName }: ConnectionRequest) => {
    const name = targetName || 'Driver';
    return html`<div id="ra_${connectionId}" class="kt-list-item msg-connected">
      ${avatar(name, pictures.of(targetId))}
      <span class="kt-list-body"><span class="kt-list-name" dir="auto">${name}</span><span class="kt-list-meta">✓ Connected</span></span>
    </div>`;
  };

  // An empty section draws nothing at all, not even its heading.
  const section = (title: string, requests: ConnectionRequest[], card: (request: ConnectionRequest) => unknown) =>
    requests.length ? html`<h2 class="msg-section">${title}</h2>${requests.map(card)}` : '';

  const requests: List<Requests> = list({
    element,
    failure: 'Could not load requests',
    signedOut: 'Sign in to see connection requests',
    async fetch() {
      // Both lists are asked for at the same time, and if either is refused the whole fetch
      // rejects rather than giving half a picture.
      const [incoming, outgoing] = await Promise.all([fetchIncoming(), fetchOutgoing()]);
      // A request the driver sent with a status other than 'pending' or 'accepted' gets no card.
      const having = (status: string) => outgoing.filter((request) => request.status === status);
      return { incoming, pending: having('pending'), connected: having('accepted') };
    },
    draw({ incoming: all, pending, connected }) {
      // Filtered before the count below, so once the only request is 'gone' the empty state
      // appears without waiting for the backend to drop it.
      const incoming = all.filter(({ connectionId }) => answers.get(connectionId)?.stage !== 'gone');
      return incoming.length + pending.length + connected.length
        ? html`${section('Incoming', incoming, incomingCard)} ${section('Sent — Pending', pending, pendingCard)}
          ${section('Connected', connected, connectedCard)}`
        : emptyUnlessSignedOut(
            emptyState('📭', 'No requests yet', 'Search for drivers in the Feed and send a connect request', toFeed),
            requests.redraw,
          );
    },
  });
  // An answer given from outside through `resolveReq` goes through the same `answers`, so it locks
  // and redraws the card just as a tap does.
  return { load: requests.load, redraw: requests.redraw, resolveReq };
}
