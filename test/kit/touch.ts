import type { Page } from 'playwright-core';
import type { RemotePhone } from './remote-phone.ts';

export interface Point {
  x: number;
  y: number;
}

/** Draws a finger over the screen, slowly enough for the page to follow. */
export async function drag(page: Page, phone: RemotePhone, from: Point, to: Point): Promise<void> {
  const screen = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: Point[]) =>
    screen.send('Input.dispatchTouchEvent', { type, touchPoints });
  await touch('touchStart', from);
  for (const part of [0.2, 0.4, 0.6, 0.8, 1]) {
    await touch('touchMove', { x: from.x + (to.x - from.x) * part, y: from.y + (to.y - from.y) * part });
    await phone.nextFrame();
  }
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
