/*
 * Works the fair queue by hand, on a clock that moves only when a test says so. Each test pushes
 * askers, takes the next one, lets the time pass that its work would need and calls done, which
 * books that time on its block, network and phone. The order, or the time somebody waited, is then
 * checked. What is taken must be done before the next take, or its network counts as busy and is
 * passed over.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { blockOf } from '../gateway/networks.ts';
import { fairQueue } from './turns.ts';

// The queue measures with performance.now(), so faking that alone decides how long each thing
// takes.
beforeEach(() => void vi.useFakeTimers({ toFake: ['performance'] }));
afterEach(() => void vi.useRealTimers());

test('who has used the least time lately goes first: by network, then phone; quick things come before slow ones', () => {
  const queue = fairQueue();
  const ask = (...asked: string[]) => {
    for (const one of asked) {
      const [network = '', phone = '', what = ''] = one.split(' ');
      queue.push({ network, phone, what });
    }
  };
  /** What comes next, of which a tile takes long. */
  const answer = () => {
    const next = queue.take();
    vi.advanceTimersByTime(next?.what === 'tile' ? 300 : 25);
    if (next) queue.done(next);
    return next && Object.values(next).join(' ');
  };
  ask('hostile invented-1 tile', 'hostile invented-2 tile', 'hostile invented-3 tile', 'home ann tile', 'home ann tile', 'home ann limit', 'home bob tile');
  const order = Array.from({ length: 8 }, answer);
  // The first tile's 300 ms put hostile behind home. There the limit goes before the tiles, which
  // are known to be slow by now, and its 25 ms then put ann behind bob.
  expect(order).toEqual([
    'hostile invented-1 tile',
    'home ann limit',
    'home bob tile',
    'hostile invented-2 tile',
    'home ann tile',
    'hostile invented-3 tile',
    'home ann tile',
    undefined,
  ]);
});

test('however many networks somebody has, none waits long for its turn', () => {
  const queue = fairQueue();
  const takeOne = () => {
    const next = queue.take()!;
    vi.advanceTimersByTime(5);
    queue.done(next);
    return next.network;
  };
  for (let i = 0; i < 4; i++) queue.push({ network: 'home', phone: 'ann' });
  for (let i = 0; i < 3; i++) takeOne();
  // Two new networks come in for each turn, so one that has used nothing is always waiting. Home
  // last had its turn at 15 ms and wins only when over 500 ms have passed since, after about a
  // hundred turns.
  const isFresh = () => {
    for (let i = 0; i < 2; i++) queue.push({ network: `hostile ${Math.random()}`, phone: '' });
    return takeOne() !== 'home';
  };
  let turns = 0;
  while (turns < 1000 && isFresh()) turns++;
  expect(turns * 5).toBeLessThan(600);
});

test.each([
  ['a home with a block of its own keeps no driver waiting who lives elsewhere', ['hostile'], ['elsewhere'], 600],
  ['a town that shares a block gets its little things while many homes ask for much', Array.from({ length: 10 }, (_, i) => `home${i}`), Array(40).fill('town'), 4000],
  ['a town behind one address, too', Array.from({ length: 10 }, (_, i) => `home${i}`), Array(40).fill('address'), 4000],
])('%s', (_, busyBlocks, driverBlocks, within) => {
  const queue = fairQueue();
  const askForMuch = (block: string) => queue.push({ network: `${block}/${Math.floor(Math.random() * 256)}`, phone: '', what: 'far route' });
  for (const block of busyBlocks) for (let i = 0; i < 100; i++) askForMuch(block);
  const takeOne = () => {
    const next = queue.take()!;
    vi.advanceTimersByTime(next.what === 'far route' ? 300 : 5);
    queue.done(next);
    return next;
  };
  for (let i = 0; i < 20; i++) askForMuch(blockOf(takeOne().network));
  for (const [i, block] of driverBlocks.entries()) {
    // Some carriers give each driver of a town a network in a block, others give all of them one address.
    const network = block.startsWith('address') ? block : `${block}/${i}`;
    queue.push({ network, phone: `driver ${i}`, isKnown: true, what: 'limit' });
  }
  const asked = performance.now();
  for (let answered = 0; answered < driverBlocks.length; ) {
    const { network, phone } = takeOne();
    if (phone.startsWith('driver')) answered++;
    else askForMuch(blockOf(network));
  }
  // A limit takes 5 ms and a far route 300, so 600 leaves room for one route before the single
  // driver, and 4000 for twelve before the last of forty.
  expect(performance.now() - asked).toBeLessThan(within);
});

test('whoever invents names behind an address keeps nobody waiting who is known to drive', () => {
  const queue = fairQueue();
  const invent = () => queue.push({ network: 'a carrier', phone: `invented ${Math.random()}` });
  for (let i = 0; i < 60; i++) invent();
  for (let i = 0; i < 20; i++) {
    queue.push({ network: 'a carrier', phone: 'ann', isKnown: true });
    let turns = 0;
    for (let isAnn = false; !isAnn; turns++) {
      const next = queue.take()!;
      isAnn = next.phone === 'ann';
      vi.advanceTimersByTime(isAnn ? 10 : 100);
      queue.done(next);
      invent();
    }
    // Ann's own turn is counted too, so at most one invented phone goes before her.
    expect(turns).toBeLessThan(3);
  }
});
