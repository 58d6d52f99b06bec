import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Browser, Page } from 'playwright-core';
import type { Backend } from '../../backend/server.ts';
import type { LatLng } from '../../lib/geo.ts';
import type { RouteOption } from '../../lib/route/route-option.ts';
import { closeInTime } from './browser.ts';
import type { Built } from './build.ts';
import { answerDialogs, type Dialogs } from './dialogs.ts';
import { collectFaults, type Faults } from './faults.ts';
import { type Drive, type DriveOptions, type Heard, playTrack } from './play.ts';
import { type Handset, newHandset } from './handset.ts';
import { type RemotePhone, remotePhone } from './remote-phone.ts';
import { findRoutes } from './routes.ts';
import type { Servers } from './servers.ts';
import { settler } from './settle.ts';
import { drag, type Point, tapTwice } from './touch.ts';
import type { Track } from './track.ts';

/** The app on a phone, in the hands of a test. */
export interface App {
  page: Page;
  phone: RemotePhone;
  backend: Backend;
  dialogs: Dialogs;
  faults: Faults;
  /** Everything said so far. */
  heard: Heard[];
  /** Every address that the pages went to by themselves, phone calls included. */
  leftFor: string[];
  /** Opens a page and lets it load; its clock then stands at one second. */
  open(path: string): Promise<void>;
  /** The same for a page that the app has gone to by itself. */
  arrive(path: string): Promise<void>;
  /** Plays a drive as fast as the machine can. */
  drive<Name extends string = never>(track: Track, options?: DriveOptions<Name>): Promise<Drive<Name>>;
  /** Lets simulated seconds pass. */
  pass(seconds: number): Promise<void>;
  /** Lets time pass until something is so, and fails when it isn't within some simulated seconds. */
  until(isSo: () => unknown, seconds?: number): Promise<void>;
  /** The backend's routes from one place to another, the fastest first. */
  routes(origin: LatLng, destination: LatLng): Promise<RouteOption[]>;
  /** Draws a finger over the screen. */
  drag(from: Point, to: Point): Promise<void>;
  /** Taps twice in quick succession where a control is now, whatever comes to lie there. */
  tapTwice(selector: string): Promise<void>;
  /** Writes a record into device storage, as text or JSON. */
  store(key: string, record: unknown): Promise<void>;
  stored<T>(key: string): Promise<T | null>;
  /** Takes a picture into `.local/screenshots`, for whoever runs single files: `npm test` goes without. */
  screenshot(name: string): Promise<void>;
  close(): Promise<void>;
}

export const SCREENSHOTS = fileURLToPath(new URL('../../.local/screenshots', import.meta.url));

/** An unused phone on an empty page of the site, ready to be prepared before the first page opens. */
export async function openApp(browser: Browser, built: Built, { origin, backend }: Servers, handset?: Handset): Promise<App> {
  handset ??= await newHandset(browser, built);
  const { context } = handset;
  const heard: Heard[] = [];
  const leftFor: string[] = [];
  handset.tell = (event) => {
    if (event.kind === 'said') heard.push({ text: event.text, time: event.time, position: event.position, cut: false });
    if (event.kind === 'cut off') heard.at(-1)!.cut = true;
    if (event.kind === 'left for') leftFor.push(event.address);
  };

  const page = await context.newPage();
  const phone = remotePhone(page);
  const settle = settler(page, phone);
  const dialogs = answerDialogs(page);
  const faults = collectFaults(page);
  await page.goto(`${origin}/manifest.webmanifest`);
  // What the last test's page wrote while it was closed.
  await page.evaluate(() => localStorage.clear());

  const arrive = async () => {
    await settle();
    await phone.reach(1000);
    await phone.attend(false);
  };
  const attended = async <T>(work: () => Promise<T>) => {
    await phone.attend(true);
    try {
      return await work();
    } finally {
      await phone.attend(false);
    }
  };

  /** A page that is left meanwhile takes its time with it. */
  const advance = (ms: number) =>
    phone.advance(ms).catch((error: Error) => {
      if (!/context was destroyed/.test(error.message)) throw error;
    });

  return {
    page,
    phone,
    backend,
    dialogs,
    faults,
    heard,
    leftFor,
    async open(path) {
      await phone.attend(true);
      await page.goto(origin + path);
      await arrive();
    },
    async arrive(path) {
      await page.waitForURL((url) => url.pathname === path);
      await arrive();
    },
    drive: (track, options) => attended(() => playTrack(phone, heard, track, options)),
    pass: (seconds) => advance(seconds * 1000),
    async until(isSo, seconds = 30) {
      const end = (await phone.now()) + seconds * 1000;
      while (!(await isSo())) {
        if ((await phone.now()) > end) throw new Error(`Not so within ${seconds} simulated seconds: ${isSo}`);
        await advance(100);
      }
    },
    routes: (origin, destination) => findRoutes(backend, origin, destination),
    drag: (from, to) => drag(page, phone, from, to),
    async tapTwice(selector) {
      const target = page.locator(selector);
      // Waits for what still slides in.
      await target.scrollIntoViewIfNeeded();
      const { x, y, width, height } = (await target.boundingBox())!;
      await tapTwice(page, { x: x + width / 2, y: y + height / 2 }, () => advance(100));
    },
    async store(key, record) {
      const text = typeof record === 'string' ? record : JSON.stringify(record);
      await page.evaluate(([key, text]) => localStorage.setItem(key, text), [key, text] as const);
    },
    stored: (key) => page.evaluate((key) => JSON.parse(localStorage.getItem(key) ?? 'null'), key),
    async screenshot(name) {
      await settle();
      if (process.env.NO_PICTURES) return;
      await phone.watch(true);
      await phone.nextFrame();
      await page.screenshot({ path: join(SCREENSHOTS, `${name}.png`), animations: 'disabled' });
      await phone.watch(false);
    },
    close: () => closeInTime(context),
  };
}
