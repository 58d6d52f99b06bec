import { setTimeout } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import type { RemotePhone } from './remote-phone.ts';

export interface Point {
  x: number;
  y: number;
}

/** A finger that has rested this long gives what it draws no momentum. */
const REST_MS = 100;

/** Draws a finger over the screen, slowly enough for the page to follow, and lets it rest: a tap on what still moves only stops it. */
export async function drag(page: Page, phone: RemotePhone, from: Point, to: Point): Promise<void> {
  const screen = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: Point[]) =>
    screen.send('Input.dispatchTouchEvent', { type, touchPoints });
  await touch('touchStart', from);
  for (const part of [0.2, 0.4, 0.6, 0.8, 1]) {
    await touch('touchMove', { x: from.x + (to.x - from.x) * part, y: from.y + (to.y - from.y) * part });
    await phone.nextFrame();
  }
  await setTimeout(REST_MS);
  await touch('touchEnd');
  await screen.detach();
}

/** Taps twice at one place, a moment apart by the phone's own clock, however long the page takes to answer. */
export async function tapTwice(page: Page, at: Point, answer: () => Promise<unknown>): Promise<void> {
  const screen = await page.context().newCDPSession(page);
  const start = Date.now() / 1000;
  for (const after of [0, 0.2]) {
    // Sent together: a finger that rests while a busy page answers is a long press.
    await Promise.all([
      screen.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [at], timestamp: start + after }),
      screen.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [], timestamp: start + after + 0.05 }),
    ]);
    await answer();
  }
  await screen.detach();
}
