/*
 * Checks to whom Back shows what was left on a page: to the same driver, but not under another
 * device id, nor once the phone has been signed out since.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { isLeftByAnother, leavePage, pageAsLeft } from './left-page.ts';

const stored = new Map<string, string>();
const profile = (fields: object) => stored.set('kt_user_profile', JSON.stringify(fields));

beforeEach(() => {
  stored.clear();
  stored.set('kt_device_id', 'ktd-ada');
  vi.stubGlobal('localStorage', { getItem: (key: string) => stored.get(key) ?? null });
  // Swaps the whole global, so that later reads of history.state see what leavePage wrote. The
  // sheet entry has to survive that write.
  vi.stubGlobal('history', { state: { sheet: 'chatPanel' }, replaceState: (state: unknown) => vi.stubGlobal('history', { state }) });
});

test.each([
  ['its driver', () => {}, 'a draft'],
  ['the next driver', () => stored.set('kt_device_id', 'ktd-eve'), undefined],
  ['whoever found the phone, which a new password has signed out,', () => profile({ wasSignedIn: true }), undefined],
])('Back shows %s what is theirs to see', (_, happens, shown) => {
  expect(isLeftByAnother('chats')).toBe(false);
  leavePage('chats', 'a draft');
  happens();
  expect([pageAsLeft('chats'), isLeftByAnother('chats')]).toEqual([shown, !shown]);
  expect(history.state).toMatchObject({ sheet: 'chatPanel' });
});
