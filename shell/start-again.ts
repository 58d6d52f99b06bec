import { fetchInTime } from '../browser/fetch-in-time.ts';
import { fetchFile, fetchFiles } from '../browser/files.ts';
import { tabStore } from '../browser/storage.ts';
import { pause } from '../lib/pause.ts';
import { tellOldBrowser } from './old-browser.ts';

/**
 * Runs from every page's head. A page whose script or style was lost on the way would look ready and do nothing, so it is
 * opened again as soon as the network answers.
 */
const WORDS = 'No connection. Trying again…';
const TRIES = 'kt_lost_starts';
const FIRST_WAIT_MS = 1000;
const LONGEST_WAIT_MS = 30_000;
/** A connection that died without a word is never told from a slow one, so each try gets twice the time of the one before. */
const PATIENCE_MS = 20_000;
const ANSWER_WITHIN_MS = 10_000;

const isOwnScript = (target: EventTarget | null) => target instanceof HTMLScriptElement && target.type === 'module';
const isOwnStyle = (target: EventTarget | null) => target instanceof HTMLLinkElement && target.rel === 'stylesheet';

const hasNetwork = () =>
  fetchInTime(location.href, { cache: 'no-store', timeoutMs: ANSWER_WITHIN_MS }).then(
    ({ ok }) => ok,
    () => false,
  );

const OWN_FILES = 'script[src], link[rel="modulepreload"], link[rel="stylesheet"]';
/** After an update a page names files that are gone for good: only the new page knows the others. */
async function fetchIfThere(address: string): Promise<Response> {
  const answer = await fetchFile(address);
  return answer.status === 404 ? new Response() : answer;
}
/** Safari remembers a lost file for whatever page asks for it next, until somebody fetches it. */
const hasFiles = () =>
  fetchFiles(
    [...document.querySelectorAll<HTMLScriptElement & HTMLLinkElement>(OWN_FILES)].map(({ src, href }) => src || href),
    fetchIfThere,
  ).then(
    () => true,
    () => false,
  );

const LOOK = 'position:fixed;z-index:99999;margin:0;background:#150a26;color:#fff;font:18px system-ui,sans-serif;text-align:center;';
/** Taps go through to what works without scripts. */
const CARD = 'inset:40% 32px auto;padding:20px;border-radius:18px;pointer-events:none';
/** Without its style the page is one long white list. */
const WHOLE_SCREEN = 'inset:0;padding:40vh 32px 0';
const CALL =
  'display:block;width:96px;margin:32px auto;border-radius:50%;background:#d0122a;color:#fff;font-weight:800;line-height:96px;text-decoration:none';

const note = Object.assign(document.createElement('div'), { textContent: WORDS });
note.setAttribute('role', 'status');
let isWithoutStyle = false;

async function tell(): Promise<void> {
  await isParsed();
  note.style.cssText = LOOK + (isWithoutStyle ? WHOLE_SCREEN : CARD);
  const call = isWithoutStyle && document.querySelector<HTMLAnchorElement>('a[href^="tel:"]');
  if (call) {
    call.style.cssText = CALL;
    note.append(call);
  }
  document.documentElement.append(note);
}

/** Until all of the page's markup is there. */
const isParsed = () =>
  new Promise<unknown>((resolve) =>
    document.readyState === 'loading' ? document.addEventListener('readystatechange', resolve, { once: true }) : resolve(null),
  );

const isOld = tellOldBrowser((words) => {
  note.textContent = words;
  void tell();
  return note;
});

const tries = Number(tabStore.readText(TRIES)) || 0;
let isUp = false;
let isWaiting = false;

async function startAgain(): Promise<void> {
  // Another try would bring the same.
  if (isOld) return;
  void tell();
  if (isWaiting) return;
  isWaiting = true;
  for (let wait = FIRST_WAIT_MS * 2 ** tries; ; wait *= 2) {
    await pause(Math.min(wait, LONGEST_WAIT_MS));
    if (isUp) return;
    if ((await hasNetwork()) && (await hasFiles())) break;
  }
  tabStore.writeText(TRIES, String(tries + 1));
  location.reload();
}

const giveUp = setTimeout(() => void startAgain(), PATIENCE_MS * 2 ** tries);
document.addEventListener(
  'error',
  ({ target }) => {
    // What scripts load later, they ask for again themselves.
    if (isUp || !(isOwnScript(target) || isOwnStyle(target))) return;
    isWithoutStyle ||= isOwnStyle(target);
    void startAgain();
  },
  true,
);
document.addEventListener(
  'load',
  ({ target }) => {
    if (isWithoutStyle || !isOwnScript(target)) return;
    isUp = true;
    if (!isOld) note.remove();
    clearTimeout(giveUp);
    tabStore.remove(TRIES);
  },
  true,
);
