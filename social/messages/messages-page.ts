/*
 * Wires the page with three tabs to its lists, the chat panel and the sheet for a new message.
 * Choosing a tab shows its list and loads it; contacts and threads lead into the same chat, whose
 * closing loads the threads again. Pictures are shared by the lists, and one that arrives redraws
 * all three. The chat panel is made first, as it may reopen a chat by itself, and that decides
 * whether the address may open one.
 */
import { html } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { avatar } from '../../ui/avatar.ts';
import { installBackButton } from '../../ui/back-button.ts';
import { emptyState } from '../../ui/empty-text.ts';
import { emptyUnlessSignedOut } from '../../ui/signed-out-state.ts';
import { chatPanel } from './chat.ts';
import { list, toFeed } from './list.ts';
import { newMessageSheet } from './new-message.ts';
import { driverPictures } from './pictures.ts';
import { requestsList } from './requests-list.ts';
import { type ConnectedDriver, fetchAvatar, fetchContacts, getMyId } from './service.ts';
import { threadsList } from './threads-list.ts';

type Tab = 'requests' | 'contacts' | 'messages';

/** Requests to connect, connected drivers, and what they write to each other. */
export function installMessagesPage(): void {
  // Reads `lists`, which is declared further down, so it mustn't be called before that has been
  // assigned.
  const redraw = () => {
    for (const one of Object.values(lists)) one.redraw();
  };
  const pictures = driverPictures(redraw);
  const chat = chatPanel(() => void lists.messages.load());
  const openComposeTo = chat.openChat;

  const contactCard = ({ deviceId, displayName, avatar: picture }: ConnectedDriver) =>
    html`<button id="ct_${deviceId}" class="kt-list-item" @click=${() => openComposeTo(deviceId, displayName)}>
      ${avatar(displayName, pictures.of(deviceId, picture))}
      <span class="kt-list-body">
        <span class="kt-list-name" dir="auto">${displayName}</span><span class="kt-list-meta">Korvel Tambo Driver</span>
      </span>
      <span class="msg-tag lit">Message</span>
    </button>`;

  const lists = {
    requests: requestsList(byId('requestsList')!, pictures),
    contacts: list({
      element: byId('contactsList')!,
      failure: 'Could not load contacts',
      fetch: fetchContacts,
      draw: (contacts) =>
        contacts.length
          ? html`${contacts.map(contactCard)}`
          : emptyUnlessSignedOut(emptyState('👥', 'No contacts yet', 'Search for drivers in the Feed and send a connect request', toFeed), redraw),
    }),
    messages: threadsList({ element: byId('messagesList')!, pictures, openChat: openComposeTo }),
  };

  let current: Tab = 'requests';
  function setTab(tab: Tab): void {
    current = tab;
    for (const button of document.querySelectorAll<HTMLElement>('[data-tab]')) {
      const isCurrent = button.dataset['tab'] === tab;
      button.classList.toggle('active', isCurrent);
      button.setAttribute('aria-selected', String(isCurrent));
      // The tab's value names its list: `requests` belongs to `#requestsList`. A tab button
      // without such an element would throw here.
      byId(`${button.dataset['tab']}List`)!.hidden = !isCurrent;
    }
    void lists[tab].load();
  }

  const sheet = newMessageSheet(() => setTab('messages'));
  for (const button of document.querySelectorAll<HTMLElement>('[data-tab]')) {
    button.addEventListener('click', () => setTab(button.dataset['tab'] as Tab));
  }
  installBackButton();
  byId('messagesNew')!.addEventListener('click', () => void sheet.openCompose());
  // Whoever comes back to the app sees what has happened meanwhile.
  document.addEventListener('visibilitychange', () => document.visibilityState === 'visible' && void lists[current].load());

  // A chat that was restored when the panel was made goes before the one that the address asks
  // for.
  if (!chat.isOpen()) void composeTo(new URLSearchParams(location.search).get('compose'));
  setTab('requests');

  /** Writes to the contact of that name, or lets the driver choose one. */
  async function composeTo(name: string | null): Promise<void> {
    // An empty `?compose=` is not null and goes on, usually to the sheet.
    if (name === null || !getMyId()) return;
    // A failure counts as no contacts: the sheet then opens, fetches them itself and can offer
    // another try.
    const contacts = await fetchContacts().catch(() => []);
    // Upper and lower case don't matter, but the whole name must match; among equal names the
    // first contact wins.
    const contact = contacts.find(({ displayName }) => displayName.toLowerCase() === name.toLowerCase());
    if (contact) openComposeTo(contact.deviceId, contact.displayName);
    else await sheet.openCompose();
  }

  // These become globals of the page. The sheet's methods are spread under their own names, so
  // renaming one there renames the global too.
  Object.assign(window, {
    setTab,
    loadRequests: lists.requests.load,
    loadContacts: lists.contacts.load,
    loadMessages: lists.messages.load,
    resolveReq: lists.requests.resolveReq,
    openComposeTo,
    closeChat: chat.closeChat,
    sendChatMessage: chat.sendChatMessage,
    ...sheet,
    fetchAvatar,
    // The first argument is ignored: asking for the picture is enough, as its arrival redraws the
    // lists.
    hydrateAv: (_card: string, deviceId: string) => void pictures.of(deviceId),
  });
}
