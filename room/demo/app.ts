/*
 * Joins the room's screens into one page and starts it on demo content. installRoomDemo first
 * publishes the operations on window and registers the renderers, then waits for the page to be
 * ready before it touches elements. From there the identity, the interface and the data are set up
 * in that order, and the gardens are shown.
 */
import { byId } from '../../browser/dom.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { deviceStore } from '../../browser/storage.ts';
import { renderConsole } from './console.ts';
import { fillDemoData, setDemoIdentity } from './demo-data.ts';
import { renderRadar, sendMirzo, toggleRadarSettings, viewProfile } from './discover.ts';
import { commentPost, giftPost, likePost, openCompose, renderFeed, setFeedMode, submitPost, updateUIForUser, winkPost } from './gardens.ts';
import { closeGiftModal, openGiftModal, sendGift, updateGiftQuote } from './gift.ts';
import { renderProfile } from './profile.ts';
import { goBack, renderers, showScreen } from './screens.ts';
import { logout, toggleSetting } from './settings.ts';
import { state } from './state.ts';
import { connectWallet } from './wallet.ts';
import { openThread, renderMessages, renderThreads, sendMessage, startNewThread } from './whisper.ts';
import { escapeHtml, formatTimeAgo } from './words.ts';

/** Page-wide: the markup's buttons call these, and the live loader fills the state and calls the renderers. */
const operations = {
  state,
  showScreen,
  goBack,
  setFeedMode,
  renderFeed,
  renderRadar,
  renderThreads,
  renderMessages,
  renderConsole,
  renderProfile,
  updateUIForUser,
  likePost,
  commentPost,
  winkPost,
  giftPost,
  openCompose,
  submitPost,
  viewProfile,
  sendMirzo,
  toggleRadarSettings,
  openThread,
  sendMessage,
  startNewThread,
  connectWallet,
  openGiftModal,
  updateGiftQuote,
  sendGift,
  closeGiftModal,
  toggleSetting,
  logout,
  escapeHtml,
  formatTimeAgo,
};
/**
 * Taken from the object itself, so an operation added above is in the type without a second list
 * to maintain.
 */
export type RoomOperations = typeof operations;

export function installRoomDemo(): void {
  // The state goes out by reference: whoever writes to window.state changes what the renderers
  // read. Its fields may be replaced, the object itself may not.
  Object.assign(window, operations);
  Object.assign(renderers, { gardens: renderFeed, discover: renderRadar, whisper: renderThreads, console: renderConsole, profile: renderProfile });
  state.token = deviceStore.readText('kr_token');
  whenReady(() => {
    initAuth();
    showScreen('gardens');
    const sheet = byId('gift-modal')!;
    // A click inside the sheet bubbles up with another target, so only one on the backdrop itself
    // closes it.
    sheet.addEventListener('click', ({ target }) => target === sheet && closeGiftModal());
    byId('chat-input')!.addEventListener('keydown', ({ key }) => key === 'Enter' && sendMessage());
  });
}

function initAuth(): void {
  // Has to come first, since updateUIForUser returns early without a user and a profile.
  setDemoIdentity();
  updateUIForUser();
  fillDemoData();
  renderFeed();
}
