import { fetchFiles } from '../files.ts';
import { followAddress } from './page-address.ts';
import { endPage, whilePageLasts } from './page-life.ts';
import { fetchPatiently, type Get, NotToBeHad } from './patient-fetch.ts';
import { buildAnew } from './ready.ts';

/** Styles that scripts have loaded stay: whoever asks for them again gets none. */
const ownStyles = new Set(document.querySelectorAll('link[rel="stylesheet"]'));

const TEXT_SIZE = '-webkit-text-size-adjust';

const isEntryReserved = () => Boolean((history.state as { isForNext?: boolean } | null)?.isForNext);

/**
 * At the tap that asks for a page: Safari's Back passes over whatever is added to the history ten seconds later. Who goes Back
 * from the entry before the page is there doesn't want it any more: the signal that this answers tells of it, to this try alone.
 */
export function reserveEntry(): AbortSignal {
  const back = new AbortController();
  if (!isEntryReserved()) history.pushState({ isForNext: true }, '');
  window.addEventListener('popstate', () => isEntryReserved() || back.abort(), { signal: whilePageLasts() });
  return back.signal;
}

/** The page doesn't come. */
export const giveEntryBack = () => history.back();

/** Opens the page that was fetched; `undo` runs for a driver who goes Back before it holds them. */
export type OpenPage = (undo: () => void) => Promise<void>;

/**
 * Fetches a page that opens without leaving this one, and with it the voice that the driver's tap has woken: iPhones let each
 * new page speak only once it has been touched. It takes the entry that was reserved. Null when there is no connection, or
 * when the driver has gone Back from there.
 */
export async function fetchPage(address: string, back: AbortSignal): Promise<OpenPage | null> {
  try {
    const page = await fetchPatiently((get) => fetchWhole(address, get), () => !back.aborted);
    return page && ((undo) => turnInto(page, address, undo));
  } catch {
    // Not a page of this app, or one that has changed just now: the browser shows what it is.
    return () => Promise.resolve(location.replace(address));
  }
}

async function turnInto(page: NextPage, address: string, undo: () => void): Promise<void> {
  endPage();
  history.replaceState(null, '', address);
  followAddress(undo);
  await show(page);
}

interface NextPage {
  markup: Document;
  styles: HTMLLinkElement[];
}

async function fetchWhole(address: string, get: Get): Promise<NextPage> {
  const page = new DOMParser().parseFromString(await (await get(address)).text(), 'text/html');
  if (!page.querySelector('script[type="module"]')) throw new NotToBeHad(`${address} is no page of the app`);
  const files = [...page.querySelectorAll('link[rel="stylesheet"], link[rel="modulepreload"], script[src]')];
  await fetchFiles(files.map((file) => file.getAttribute('src') ?? file.getAttribute('href')!), get);
  return { markup: page, styles: await loadStyles(page) };
}

/** Loads the next page's styles beside those of this one, without effect yet: a page is never seen without its own. */
async function loadStyles(page: Document): Promise<HTMLLinkElement[]> {
  const styles = [...page.querySelectorAll<HTMLLinkElement>('link[rel="stylesheet"]')].map((link) => {
    link.remove();
    const style = document.importNode(link);
    style.media = 'not all';
    return style;
  });
  const loaded = styles.map(settled);
  document.head.prepend(...styles);
  await Promise.all(loaded);
  if (styles.some(({ sheet }) => !sheet)) {
    for (const style of styles) style.remove();
    throw new Error('a style was lost');
  }
  return styles;
}

async function show({ markup, styles }: NextPage): Promise<void> {
  const ready = buildAnew();
  const root = document.documentElement;
  for (const { name } of [...root.attributes]) root.removeAttribute(name);
  for (const { name, value } of markup.documentElement.attributes) root.setAttribute(name, value);
  const scripts = [...markup.querySelectorAll('script')];
  const stays = (element: Element) => element instanceof HTMLLinkElement && element.rel === 'stylesheet' && !ownStyles.has(element);
  // A style that is moved is loaded again, so the rest of the head changes around them.
  for (const element of [...document.head.children]) if (!stays(element)) element.remove();
  document.head.prepend(...markup.head.childNodes);
  for (const { sheet } of styles) sheet!.media.mediaText = 'all';
  // Phones have written there how large the driver wants text, and don't do so again.
  markup.body.style.setProperty(TEXT_SIZE, document.body.style.getPropertyValue(TEXT_SIZE));
  document.body.replaceWith(markup.body);
  window.scrollTo(0, 0);
  // Scripts that come with markup don't run by themselves.
  for (const script of scripts) await run(script);
  ready();
  if (document.activeElement === document.body) focusBeginning();
}

/** The button that was tapped is gone. Who listens to the page, or goes through it by keys, begins at what it is for. */
function focusBeginning(): void {
  const beginning = document.querySelector<HTMLElement>('[data-begins-here]') ?? document.body;
  beginning.tabIndex = -1;
  beginning.focus({ preventScroll: true });
}

const settled = (file: Element) => new Promise((resolve) => ['load', 'error'].forEach((name) => file.addEventListener(name, resolve)));

function run(script: HTMLScriptElement): Promise<unknown> | undefined {
  const copy = document.createElement('script');
  for (const { name, value } of script.attributes) copy.setAttribute(name, value);
  copy.textContent = script.textContent;
  const done = script.src ? settled(copy) : undefined;
  script.replaceWith(copy);
  return done;
}
