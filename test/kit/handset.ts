import { setTimeout } from 'node:timers/promises';
import type { Browser, BrowserContext, CDPSession, Page } from 'playwright-core';
import { ANSWER_LIMIT_MS } from './browser.ts';
import type { Built } from './build.ts';
import type { PhoneEvent } from './phone/state.ts';

/**
 * What the app runs on. Tests use one after the other, emptied each time: what pages are built of stays in its browser,
 * and so does the process in which they run. Starting anew costs more than many a test.
 */
export interface Handset {
  context: BrowserContext;
  /** Told of what the phone does; each test listens for itself. */
  tell: (event: PhoneEvent) => void;
  /** Stays open all the time, and with it the process of the site. */
  keeper: Page;
  keeperSession: CDPSession;
}

const PHONE = { viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true, locale: 'en-US', ignoreHTTPSErrors: true };
const STORED = 'cookies,file_systems,indexeddb,local_storage,service_workers,cache_storage';

/** Where it is about noon, so that no test sees the app by night unless it wants to. */
const noon = () => {
  const hours = 12 - new Date().getUTCHours();
  return `Etc/GMT${hours > 0 ? '-' : '+'}${Math.abs(hours)}`;
};

export async function newHandset(browser: Browser, { phoneScript }: Built): Promise<Handset> {
  const context = await browser.newContext({ ...PHONE, timezoneId: noon() });
  const keeper = await context.newPage();
  await keeper.route('**', (route) => route.fulfill({ body: '' }));
  await keeper.goto('https://127.0.0.1/');
  await keeper.unrouteAll();
  const handset: Handset = { context, keeper, keeperSession: await context.newCDPSession(keeper), tell: () => {} };
  await context.exposeBinding('phoneTells', (_, event: PhoneEvent) => handset.tell(event));
  await context.addInitScript({ content: `if (window === top && location.protocol === 'https:') { ${phoneScript} }` });
  return handset;
}

async function empty({ context, keeper, keeperSession }: Handset, origin: string): Promise<boolean> {
  await Promise.all(context.pages().map((page) => page !== keeper && page.close()));
  await Promise.all([context.unrouteAll({ behavior: 'ignoreErrors' }), context.setOffline(false), context.clearPermissions()]);
  await keeperSession.send('Storage.clearDataForOrigin', { origin, storageTypes: STORED });
  return true;
}

/** Makes it an unused one again; false when its browser doesn't answer. */
export const isEmptied = (handset: Handset, origin: string): Promise<boolean> =>
  Promise.race([empty(handset, origin), setTimeout(ANSWER_LIMIT_MS, false, { ref: false })]).catch(() => false);
