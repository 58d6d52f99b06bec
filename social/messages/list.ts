/*
 * Draws what a fetch brings into one element and holds it between loads. `load` redraws at once
 * with what is held, fetches, and redraws with the outcome, while `redraw` alone asks for nothing.
 * Both look at `getMyId()` first, so without an id the sign-in state takes the place of items and
 * failures.
 */
import { html, render, type TemplateResult } from 'lit-html';
import { pageAddress } from '../../browser/page/addresses.ts';
import { emptyState, emptyText } from '../../ui/empty-text.ts';
import { hopTo } from '../../ui/page-hop.ts';
import { getMyId } from './service.ts';

const open = (page: string) => () => void hopTo(pageAddress(page));
export const toFeed = { text: 'Open Feed', go: open('road-feed') };
const toSignIn = { text: 'Sign In', go: open('signin') };

interface ListOf<T> {
  element: HTMLElement;
  fetch: () => Promise<T>;
  draw: (items: T) => TemplateResult;
  failure: string;
  signedOut?: string;
}

export interface List<T> {
  load(): Promise<void>;
  redraw(): void;
  /** What was loaded last. */
  items(): T | null;
}

/** A list from the backend. What it held stays until the new one is there, and when there is no connection. */
export function list<T>({ element, fetch, draw, failure, signedOut }: ListOf<T>): List<T> {
  let items: T | null = null;
  let hasFailed = false;
  let latest = 0;

  const again = { text: 'Try again', go: () => void load() };
  const redraw = () => {
    if (!getMyId()) render(emptyState('🔒', 'Not signed in', signedOut, toSignIn), element);
    else if (items) {
      const notice = hasFailed ? html`<button class="kt-notice" @click=${again.go}>${failure}. Tap to try again.</button>` : '';
      render(html`${notice}${draw(items)}`, element);
    } else render(hasFailed ? emptyState('⚠️', failure, '', again) : emptyText('Loading...'), element);
  };

  async function load(): Promise<void> {
    // Only the newest load may change the list: if turn 1 answers after turn 2 has begun, its
    // items or its failure are dropped.
    const turn = ++latest;
    // Whoever signs in next mustn't see these items while their own are being fetched.
    if (!getMyId()) items = null;
    redraw();
    if (!getMyId()) return;
    try {
      const found = await fetch();
      if (turn !== latest) return;
      items = found;
      hasFailed = false;
    } catch {
      if (turn !== latest) return;
      hasFailed = true;
    }
    redraw();
  }
  return { load, redraw, items: () => items };
}
