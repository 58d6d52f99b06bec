/*
 * Feeds readPickerState records in the shapes of its four writers, then ones without a usable
 * destination, and checks only the destination that comes out.
 */
import { expect, test } from 'vitest';
import { readPickerState } from './picker-state.ts';

/**
 * Has both lng and lon because the reader's result carries both, and toMatchObject compares each
 * field given here.
 */
const home = { name: 'Home', lat: 48.85, lng: 2.35, lon: 2.35 };

test.each([
  ['search', { destination: home, origin: null, selectedRoute: null, routes: [], timestamp: 1 }],
  ['the route picker', { destination: home, selectedIndex: 0, selectedRouteMeta: { name: 'Fastest' }, timestamp: 1 }],
  ['a route card', { destination: home, selectedRoute: { type: 'scenic' }, timestamp: 1 }],
  ['the storage layer', { destination: home, route: null, preferences: null, selectedAt: null }],
])('the destination that %s stored is found', (_, stored) => {
  expect(readPickerState(stored).destination).toMatchObject(home);
});

test.each([null, 'text', {}, { destination: null }, { destination: { name: 'Nowhere', lat: null, lng: null } }])(
  'nothing to drive to in %j',
  (stored) => {
    expect(readPickerState(stored).destination).toBeNull();
  },
);
