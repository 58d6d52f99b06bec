/*
 * Pins down the wording of ages, the suspension countdown, and the titles and navigation entries
 * of paths. The cases sit mostly at the edges where one wording gives way to the next.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { ageLabel } from '../lib/ages.ts';
import { formatTime } from './feed/suspension-screen.ts';
import { getActiveId, resolveConfig } from './platform-pages.ts';

// With a running clock, an age of 59.999 seconds could pass the full minute before its label is
// made.
beforeAll(() => void vi.useFakeTimers({ now: new Date('2026-04-01T12:00:00Z') }));
afterAll(() => void vi.useRealTimers());

const DAY = 86_400;
// Negative seconds are times that lie ahead of the clock.
test.each<[place: Parameters<typeof ageLabel>[0], labels: Array<[seconds: number, label: string]>]>([
  ['post', [[-5, '0s ago'], [59.999, '59s ago'], [3600, '1h ago'], [7 * DAY, '1w ago'], [35 * DAY, '1mo ago'], [362 * DAY, '1y ago'], [400 * DAY, '1y ago']]],
  ['comment', [[59, 'just now'], [60, '1m ago'], [6 * DAY, '6d ago'], [70 * DAY, '10w ago']]],
  ['notice', [[-9, 'just now'], [59, 'just now'], [90, '1m ago'], [7200, '2h ago'], [30 * DAY, '30d ago']]],
  ['demo', [[-60, 'now'], [59, 'now'], [3599, '59m'], [DAY - 1, '23h'], [DAY, '1d']]],
])('ages of a %s', (place, labels) => {
  for (const [seconds, label] of labels) expect(ageLabel(place, Date.now() - seconds * 1000)).toBe(label);
  expect(ageLabel(place, 'no time')).toBe('');
});

test('the countdown of a suspension', () => {
  // One millisecond short of a day must still read as hours, because seconds are rounded down.
  const texts = [0, 65, 3725, DAY - 0.001, DAY, 2 * DAY].map((seconds) => formatTime(seconds * 1000));
  expect(texts).toEqual(['0:00', '1:05', '1:02:05', '23:59:59', '1 day', '2 days']);
});

// Keys with a hyphen don't occur in paths with a slash: "/profile/edit" is matched by "profile",
// and "/post/new" by no key at all.
test.each([
  ['/original-surfaces/message-center', 'Messages', false, undefined],
  ['/original-surfaces/messages', 'Conversation', true, undefined],
  ['/profile/edit', 'Profile', false, 'profile'],
  ['/post/new', 'Korvel Room', false, undefined],
  ['/dashboard', 'Dashboard', false, undefined],
  ['/wallet', 'Wallet', true, 'vault'],
  ['/messages/123', 'Conversation', true, 'message-center'],
])('%s is titled %s', (path, title, back, active) => {
  expect(resolveConfig(path)).toEqual({ title, back });
  expect(getActiveId(path)).toBe(active);
});
