/*
 * Checks mergePlaces with lists written as short texts, which the place helper turns into full
 * records. The table leaves out isOlderHere, so createdAt settles conflicts there; the tests after
 * it pass that callback, whose answer outranks the dates.
 */
import { expect, test } from 'vitest';
import { type ListedPlace, mergePlaces } from './merge-places.ts';

/** As in "gym", "gym: moved" and "home: moved @2", which was made on the second day. */
const place = (text: string) => {
  // Without "@" the day is the number 1, otherwise a digit as text; both end up in the same ISO
  // form, whose text order is the order of time.
  const [, id = '', address = '', day = 1] = /^(\w+)(?:: (\w+))?(?: @(\d))?$/.exec(text)!;
  const type = ['home', 'work'].includes(id) ? id : 'custom';
  return { id, type, icon: '📍', name: id, address, lat: null, lng: null, createdAt: `2026-01-0${day}` };
};

// The columns are own, accounts, common and merged. Order counts: what the account lacks comes
// first, then the account's order, so pool stands before lake and gym.
test.each([
  ['a new phone gets all', [], ['gym', 'home'], [], ['gym', 'home']],
  ['each phone has added one', ['pool', 'gym'], ['lake', 'gym'], ['gym'], ['pool', 'lake', 'gym']],
  ['each phone has removed one', ['gym', 'pool'], ['gym', 'lake'], ['gym', 'lake', 'pool'], ['gym']],
  ['each phone has changed one', ['gym: moved', 'pool'], ['gym', 'pool: moved'], ['gym', 'pool'], ['gym: moved', 'pool: moved']],
  ['what was changed here stays, though removed elsewhere', ['gym: moved'], [], ['gym'], ['gym: moved']],
  ['of a Home changed on both the latest counts', ['home: mine @2', 'work: mine @3'], ['home: theirs @3', 'work: theirs @2'], ['home', 'work'], ['home: theirs @3', 'work: mine @3']],
  ['of two Homes that never met the latest counts', ['home: old @1', 'work: new @2'], ['home: new @2', 'work: old @1'], [], ['home: new @2', 'work: new @2']],
])('%s', (_, own, accounts, common, merged) => {
  expect(mergePlaces(own.map(place), accounts.map(place), common.map(place))).toEqual(merged.map(place));
});

test('of what was changed on both sides, what was said last counts, also of a place that one has removed', () => {
  const merged = (ownAgo: number, theirsAgo: number, own: string[]) =>
    mergePlaces(own.map(place), [place('gym: theirs')], [place('gym')], () => ownAgo > theirsAgo).map(({ address }) => address);
  // Whatever the clocks of the phones say.
  expect([merged(5, 1, ['gym: mine @3']), merged(1, 5, ['gym: mine @1'])]).toEqual([['theirs'], ['mine']]);
  expect([merged(5, 1, []), merged(1, 5, [])]).toEqual([['theirs'], []]);
});

test('a Home that was removed on the other side later is gone, also where both sides never met', () => {
  const merged = (ownAgo: number, removedAgo: number) => mergePlaces([place('home')], [], [], () => ownAgo > removedAgo).length;
  expect([merged(5, 1), merged(1, 5)]).toEqual([0, 1]);
});

test('who has only found out where a place is takes back no later word', () => {
  // Only the coordinates differ from the common place, so this phone counts as untouched and the
  // account's place is taken, even though the callback says that this side isn't older.
  const located = { ...place('home: old'), lat: 1, lng: 2 };
  const merged = (theirs: string) => mergePlaces<ListedPlace>([located], [place(theirs)], [place('home: old')], () => false);
  expect(merged('home: new')).toEqual([place('home: new')]);
  expect(merged('home: old')).toEqual([located]);
});
