/*
 * Shows a post's menu as an element in the page body, driven by capture listeners on the document
 * rather than by handlers on each card. A press on a menu button goes to openOrClose, which closes
 * what is open and then builds and places a new menu, unless the menu of that same post was open.
 * A tap on an entry passes the document's listeners first, so the post is in tab storage before
 * the Edit or Pin handler leaves the page. The post last pressed stays in
 * window.__krActiveMenuPostId, for delete entries that carry no id.
 */
import './post-menu.css';
import { html, type TemplateResult } from 'lit-html';
import { freshAddress, plainAddress } from '../../browser/page/addresses.ts';
import { tabStore } from '../../browser/storage.ts';
import { elementOf } from '../element.ts';
import { krDeletePostById, MISSING_ID } from './delete-post.ts';
import { state } from './state.ts';

const GAP_PX = 8;
const MENU = '.krBodyPostMenu';
const BUTTON = '.postcard-menu-btn';
/** Menus that other scripts of the platform open; one of them is enough. */
const OTHER_MENUS = '.post-menu, .kr-menu, .menu-overlay';
const SWEEPS = [
  { everyMs: 500, kept: 0 },
  { everyMs: 300, kept: -1 },
];

/**
 * A target without closest, such as the document itself, gives null instead of throwing.
 */
const closestTo = (event: Event, selector: string) => (event.target as Element).closest?.<HTMLElement>(selector) ?? null;

/** By a key or a screen reader. */
const isByKey = (event: Event) => event.type === 'click' && (event as MouseEvent).detail === 0;

function closePostMenus(): void {
  for (const menu of document.querySelectorAll(MENU)) menu.remove();
}

/**
 * The menu of a post card. Its taps are taken on the way down to the card, so that nothing on the card acts on them;
 * the order of these listeners counts.
 */
export function installPostMenu(): void {
  window.krDeletePostById = krDeletePostById;
  // The flag lives on window, so installing again in the same page does not add these listeners
  // twice.
  const once = (flag: '__KR_FORCE_POST_MENU_CLICK__' | '__KR_FORCE_POST_MENU_POINTER_V2__' | '__KR_GLOBAL_DELETE_CAPTURE__', install: () => void) => {
    if (window[flag]) return;
    window[flag] = true;
    install();
  };
  // Listeners on one node run in the order they were added, and stop() in one of them withholds
  // the event from those added later.
  const listen = (events: string[], listener: (event: Event) => void) => {
    for (const event of events) document.addEventListener(event, listener, true);
  };

  // The menu has opened at the pointer's press; its click has nothing more to do. Keys click without a press.
  once('__KR_FORCE_POST_MENU_CLICK__', () => listen(['click'], (event) => closestTo(event, BUTTON) && !isByKey(event) && stop(event)));
  once('__KR_FORCE_POST_MENU_POINTER_V2__', () => {
    listen(['pointerdown', 'click'], openOrClose);
    // The menu is placed once, from where the button stands in the viewport, so scrolling would
    // part the two. Capture is needed to hear inner elements too, as their scroll events do not
    // bubble.
    window.addEventListener('scroll', closePostMenus, true);
    window.addEventListener('resize', closePostMenus);
  });
  for (const { everyMs, kept } of SWEEPS) setInterval(() => sweepMenus(kept), everyMs);
  // A press on a menu button does not get this far: openOrClose stops it and notes the id itself.
  listen(['pointerdown', 'click'], (event) => {
    const id = closestTo(event, '[data-post-id]')?.dataset.postId;
    if (id) window.__krActiveMenuPostId = id;
  });
  listen(['click'], handOverForEditing);
  once('__KR_GLOBAL_DELETE_CAPTURE__', () => {
    listen(['click'], (event) => {
      const entry = closestTo(event, '[data-kr-delete]');
      if (!entry) return;
      stop(event);
      closePostMenus();
      void krDeletePostById(entry.dataset.postId || window.__krActiveMenuPostId || '');
    });
  });
}

/**
 * The index is read as by Array.at: 0 keeps the first menu, -1 the last. A single menu is both, so
 * neither sweep removes it.
 */
function sweepMenus(kept: number): void {
  const menus = [...document.querySelectorAll(OTHER_MENUS)];
  for (const menu of menus) if (menu !== menus.at(kept)) menu.remove();
}

function stop(event: Event): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}

function openOrClose(event: Event): void {
  const button = closestTo(event, BUTTON);
  if (!button) {
    if (!closestTo(event, MENU)) closePostMenus();
    return;
  }
  stop(event);
  const postId = (button.dataset.postId || button.closest<HTMLElement>('article')?.dataset.postId || '').trim();
  // Has to be read before closePostMenus removes the menu, or a second press would open it again
  // instead of closing it.
  const isOpen = document.querySelector<HTMLElement>(MENU)?.dataset.anchorId === postId;
  closePostMenus();
  if (isOpen) return;
  window.__krActiveMenuPostId = postId;
  const menu = menuOf(button, postId);
  const { top, bottom, right } = button.getBoundingClientRect();
  // The menu must be in the page before it is measured; offsetHeight is 0 for a detached element.
  document.body.append(menu);
  // Never over the button: the finger's click would land on an entry.
  const below = bottom + GAP_PX;
  // With a button from 700 to 730, a window 780 high and a menu of 120, below is 738 and 858 does
  // not fit, so the menu goes to 700 - 8 - 120 = 572.
  const hasRoomBelow = below + menu.offsetHeight <= innerHeight;
  menu.style.top = `${Math.round(hasRoomBelow ? below : Math.max(0, top - GAP_PX - menu.offsetHeight))}px`;
  menu.style.right = `${Math.round(Math.max(GAP_PX, innerWidth - right))}px`;
  if (isByKey(event)) menu.querySelector('button')!.focus({ preventScroll: true });
}

function menuOf({ dataset }: HTMLElement, postId: string): HTMLElement {
  const mode = dataset.postMode || 'social';
  const edit = (pin: { openPin?: string }) => () => {
    if (!postId) return alert(MISSING_ID);
    location.href = freshAddress(plainAddress('/post-edit', { editPostId: postId, mode, ...pin, returnTo: '/feed' }));
  };
  // Delete has no handler here, because the capture listener for data-kr-delete takes its click.
  const entries: TemplateResult =
    dataset.canManage === '1'
      ? html`
        <button data-kr-edit="1" data-post-id=${postId} @click=${edit({})}>Edit post</button>
        <button data-kr-pin="1" data-post-id=${postId} @click=${edit({ openPin: '1' })}>${dataset.isPinned === '1' ? 'Unpin post' : 'Pin post'}</button>
        <button data-kr-delete="1" data-post-id=${postId}>Delete post</button>
      `
      : html`<button data-kr-report="1" @click=${() => alert('Report flow selected.')}>Report post</button>`;
  return elementOf(html`<div class="krBodyPostMenu" data-anchor-id=${postId}>${entries}</div>`);
}

/** The editor finds the post as the feed has it. */
function handOverForEditing(event: Event): void {
  const id = closestTo(event, '[data-kr-edit]')?.dataset.postId;
  const post = id && state.posts.find((one) => one.id === id);
  if (!post) return;
  for (const key of [`kr_edit_post_exact_${id}`, 'kr_edit_post_last']) tabStore.writeJson(key, post);
}
