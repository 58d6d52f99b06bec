import { fetchFiles } from '../files.ts';
import { followAddress } from './page-address.ts';
import { endPage } from './page-life.ts';
import { buildAnew } from './ready.ts';

/** Then the page comes the usual way, which has more patience. */
const PATIENCE_MS = 5000;

/** Styles that scripts have loaded stay: whoever asks for them again gets none. */
const ownStyles = new Set(document.querySelectorAll('link[rel="stylesheet"]'));

const isEntryReserved = () => Boolean((history.state as { isForNext?: boolean } | null)?.isForNext);

/** At the tap that asks for a page: Safari's Back passes over whatever is added to the history ten seconds later. */
export function reserveEntry(): void {
  if (!isEntryReserved()) history.pushState({ isForNext: true }, '');
}

/** The page doesn't come. */
export function giveEntryBack(): void {
  if (isEntryReserved()) history.back();
}

/**
 * Opens a page without leaving this one, and with it the voice that the driver's tap has woken: iPhones let each new page
 * speak only once it has been touched. Where that can't be done, the page opens like any other.
 */
export async function turnInto(address: string): Promise<void> {
  const late = new Promise<null>((resolve) => setTimeout(resolve, PATIENCE_MS, null));
  const page = await Promise.race([fetchPage(address).catch(() => null), late]);
  if (!page) {
    if (isEntryReserved()) location.replace(address);
    else location.href = address;
    return;
  }
  endPage();
  if (isEntryReserved()) history.replaceState(null, '', address);
  else history.pushState(null, '', address);
  followAddress();
  await show(page);
}

async function fetchPage(address: string): Promise<Document> {
  const answer = await fetch(address);
  if (!answer.ok) throw new Error(`${address}: ${answer.status}`);
  const page = new DOMParser().parseFromString(await answer.text(), 'text/html');
  if (!page.querySelector('script[type="module"]')) throw new Error(`${address} is no page of the app`);
  const files = [...page.querySelectorAll('link[rel="stylesheet"], link[rel="modulepreload"], script[src]')];
  await fetchFiles(files.map((file) => file.getAttribute('src') ?? file.getAttribute('href')!));
  return page;
}

async function show(page: Document): Promise<void> {
  const ready = buildAnew();
  const root = document.documentElement;
  for (const { name } of [...root.attributes]) root.removeAttribute(name);
  for (const { name, value } of page.documentElement.attributes) root.setAttribute(name, value);
  const loadedStyles = [...document.querySelectorAll('link[rel="stylesheet"]')].filter((link) => !ownStyles.has(link));
  const scripts = [...page.querySelectorAll('script')];
  const styled = Promise.all([...page.querySelectorAll('link[rel="stylesheet"]')].map(settled));
  document.head.replaceWith(page.head);
  document.head.append(...loadedStyles);
  document.body.replaceWith(page.body);
  window.scrollTo(0, 0);
  // Scripts that come with markup don't run by themselves, and those of the app measure what they find.
  for (const script of scripts) {
    if (script.src) await styled;
    await run(script);
  }
  ready();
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
