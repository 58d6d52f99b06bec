/*
 * Gives the page a header bar at the top of its body: a back link, a title and an action button,
 * with empty spacers where a side has nothing. The page's mode is settled as the script loads; the
 * builder then goes on `window` and is run without arguments through `whenReady`. Title and back
 * link follow the configuration of the current path unless a caller says otherwise.
 */
import { byId } from '../../browser/dom.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { deviceStore } from '../../browser/storage.ts';
import type { HeaderOptions } from '../header-options.ts';
import { resolveConfig } from '../platform-pages.ts';
import { MODE_KEY } from '../session.ts';

const ID = 'kr-unified-header';

const { dataset } = document.body;
// A page that names a mode is remembered; one that doesn't takes the remembered one.
if (!dataset.mode || dataset.mode === 'all') dataset.mode = deviceStore.readText(MODE_KEY) || 'all';
else deviceStore.writeText(MODE_KEY, dataset.mode);

window.initUnifiedHeader = initUnifiedHeader;
whenReady(() => initUnifiedHeader());

/**
 * Whoever calls first wins: once an element has the header's id, a later call returns without
 * changing the title or the buttons.
 */
function initUnifiedHeader(titleOverride?: string, { showBack, backUrl, rightAction }: HeaderOptions = {}): void {
  if (byId(ID)) return;
  const { title, back } = resolveConfig(location.pathname);
  const header = document.createElement('header');
  Object.assign(header, { id: ID, className: 'kr-page-header', role: 'banner' });
  const heading = document.createElement('h1');
  heading.className = 'header-title';
  heading.textContent = titleOverride || title;
  // With `??` an explicit `showBack: false` hides the link even where the path's configuration
  // wants one. A spacer fills either empty side, so the bar has three children in every case.
  header.append((showBack ?? back) ? backLink(backUrl) : spacer(), heading, rightAction ? actionButton(rightAction) : spacer());
  document.body.prepend(header);
}

function spacer(): HTMLElement {
  const element = document.createElement('span');
  element.className = 'header-spacer';
  element.ariaHidden = 'true';
  return element;
}

function backLink(address?: string): HTMLElement {
  const link = document.createElement('a');
  Object.assign(link, { className: 'header-action', href: address ?? '#', textContent: '←', ariaLabel: 'Back' });
  // An empty address counts as none here, too: the click is then cancelled and goes one step back
  // in the history.
  if (!address) {
    link.addEventListener('click', (event) => {
      event.preventDefault();
      history.back();
    });
  }
  return link;
}

/** `onClick` and `icon` are the page's own script and markup, so they aren't escaped. */
function actionButton({ onClick, label, icon }: NonNullable<HeaderOptions['rightAction']>): HTMLElement {
  const button = document.createElement('button');
  button.className = 'header-action';
  button.ariaLabel = label || 'Action';
  button.setAttribute('onclick', onClick ?? '');
  button.innerHTML = icon ?? '';
  return button;
}
