import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Browser, Page } from 'playwright-core';
import type { LatLng } from '../../lib/geo.ts';
import type { RouteOption, RouteReply } from '../../lib/route-option.ts';
import type { Backend } from '../../backend/server.ts';
import type { Built } from './build.ts';
import { answerDialogs, type Dialogs } from './dialogs.ts';
import { collectFaults, type Faults } from './faults.ts';
import { type RemotePhone, remotePhone } from './phone.ts';
import type { PhoneEvent } from './phone/state.ts';
import { type Drive, type DriveOptions, playTrack } from './play.ts';
import type { Servers } from './servers.ts';
import { settler } from './settle.ts';
import type { Reading, Track } from './track.ts';

/** A line that the driver heard, or began to hear. */
export interface Heard {
  text: string;
  /** Simulated time, ms since 1970. */
  time: number;
  position: Reading | null;
  /** Something cut it off. */
  cut: boolean;
}

interface Point {
  x: number;
  y: number;
}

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
  /** Opens a page, lets it load and draw, and leaves its clock at one second. */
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
  /** Writes a record into device storage, as text or JSON. */
  store(key: string, record: unknown): Promise<void>;
  stored<T>(key: string): Promise<T | null>;
  /** Takes a picture into `.local/screenshots`. */
  screenshot(name: string): Promise<void>;
  close(): Promise<void>;
}

const SCREENSHOTS = fileURLToPath(new URL('../../.local/screenshots', import.meta.url));
const PHONE = { viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true, locale: 'en-US', ignoreHTTPSErrors: true };

/** Where it is about noon, so that no test sees the app by night unless it wants to. */
const noon = () => {
  const hours = 12 - new Date().getUTCHours();
  return `Etc/GMT${hours > 0 ? '-' : '+'}${Math.abs(hours)}`;
};

/** An unused phone on an empty page of the site, ready to be prepared before the first page opens. */
export async function openApp(browser: Browser, { phoneScript }: Built, { origin, backend }: Servers): Promise<App> {
  const context = await browser.newContext({ ...PHONE, timezoneId: noon() });
  const heard: Heard[] = [];
  const leftFor: string[] = [];
  await context.exposeBinding('phoneTells', (_, event: PhoneEvent) => {
    if (event.kind === 'said') heard.push({ text: event.text, time: event.time, position: event.position, cut: false });
    if (event.kind === 'cut off') heard.at(-1)!.cut = true;
    if (event.kind === 'left for') leftFor.push(event.address);
  });
  await context.addInitScript({ content: `if (window === top && location.protocol === 'https:') { ${phoneScript} }` });

  const page = await context.newPage();
  const phone = remotePhone(page);
  const settle = settler(page, phone);
  const dialogs = answerDialogs(page);
  const faults = collectFaults(page);
  await page.goto(`${origin}/manifest.webmanifest`);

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
    pass: (seconds) => phone.advance(seconds * 1000),
    async until(isSo, seconds = 30) {
      const end = (await phone.now()) + seconds * 1000;
      while (!(await isSo())) {
        if ((await phone.now()) > end) throw new Error(`Not so within ${seconds} simulated seconds: ${isSo}`);
        await phone.advance(100);
      }
    },
    async routes(origin, destination) {
      const reply = await fetch(`http://127.0.0.1:${backend.port}/api/korvel-tambo/route`, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body: JSON.stringify({ origin, destination }),
      });
      return ((await reply.json()) as RouteReply).result?.options ?? [];
    },
    async drag(from, to) {
      const screen = await context.newCDPSession(page);
      const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: Point[]) =>
        screen.send('Input.dispatchTouchEvent', { type, touchPoints });
      await touch('touchStart', from);
      for (const part of [0.2, 0.4, 0.6, 0.8, 1]) {
        await touch('touchMove', { x: from.x + (to.x - from.x) * part, y: from.y + (to.y - from.y) * part });
        await phone.nextFrame();
      }
      await touch('touchEnd');
      await screen.detach();
    },
    store: (key, record) =>
      page.evaluate(([key, text]) => localStorage.setItem(key, text), [key, typeof record === 'string' ? record : JSON.stringify(record)] as const),
    stored: (key) => page.evaluate((key) => JSON.parse(localStorage.getItem(key) ?? 'null'), key),
    async screenshot(name) {
      await phone.watch(true);
      await settle();
      await page.screenshot({ path: join(SCREENSHOTS, `${name}.png`), animations: 'disabled' });
      await phone.watch(false);
    },
    close: () => context.close(),
  };
}
