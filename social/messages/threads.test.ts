/*
 * Checks in one test how messages become conversations, and that `threadKey` ignores the order of
 * its ids.
 */
import { expect, test } from 'vitest';
import { threadKey, threadsOf } from './threads.ts';

/**
 * The "!" sets labels apart from ids, so a thread named by an id would fail the test.
 */
const message = (senderId: string, receiverId: string, createdAt: number | string, body = '', read = false) => ({
  senderId,
  receiverId,
  senderLabel: `${senderId}!`,
  receiverLabel: receiverId && `${receiverId}!`,
  createdAt,
  body,
  read,
});

test('messages are grouped by the other driver, the conversation that began first on top', () => {
  const messages = [
    message('ben', 'me', 50),
    message('me', 'ada', 20),
    // Sent from, and to, another phone of mine.
    message('my-tablet', 'ben', new Date(10).toISOString()),
    message('ada', 'my-tablet', 60),
    message('ada', 'me', 70, 'newest', true),
  ];
  // Ben's thread begins at 10, Ada's at 20. Ada's message at 60 went to the tablet and the one at
  // 70 is read, hence 0 unread.
  const threads = threadsOf(messages, 'me', ['me', 'my-tablet']);
  expect(threads.map(({ otherId, name, unread }) => [otherId, name, unread])).toEqual([
    ['ben', 'ben!', 1],
    ['ada', 'ada!', 0],
  ]);
  expect(threads[1]!.messages.at(-1)!.body).toBe('newest');
  expect(threadKey('b', 'a')).toBe(threadKey('a', 'b'));
});
