/*
 * Checks which of several hops sets the address, with a stubbed location that writes down whatever
 * is assigned to its href.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { keepPage, leaveFor } from './leave-page.ts';

afterEach(() => void vi.unstubAllGlobals());

test('two listeners that take one tap open one page, the later one’s', async () => {
  const opened: string[] = [];
  const answers: Array<() => void> = [];
  vi.stubGlobal('fetch', () => new Promise<Response>((resolve) => void answers.push(() => resolve(new Response()))));
  vi.stubGlobal('location', { set href(address: string) { opened.push(address); } });

  const hops = [leaveFor('/first'), leaveFor('/second')];
  // The later hop is answered first; the earlier one then finds its number, 1, behind the last, 2,
  // and opens nothing, though it still answers true.
  for (const answer of answers.toReversed()) answer();
  expect(await Promise.all(hops)).toEqual([true, true]);
  expect(opened).toEqual(['/second']);
});

test('a page stays while it is kept, whoever was about to leave it', async () => {
  const opened: string[] = [];
  vi.stubGlobal('fetch', async () => new Response());
  vi.stubGlobal('location', { set href(address: string) { opened.push(address); } });

  // Under way when the page is kept, this hop ends by the raised count; the one to /meanwhile
  // turns back at the flag.
  const hop = leaveFor('/before');
  const letGo = keepPage();
  await Promise.all([hop, leaveFor('/meanwhile')]);
  letGo();
  await leaveFor('/after');
  expect(opened).toEqual(['/after']);
});
