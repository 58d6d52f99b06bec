/*
 * Pins down how paths and nav elements map to views, including those that must give null.
 */
import { expect, test } from 'vitest';
import { viewOf, viewOfPath } from './runtime.ts';

// "/korvel-tambo-map" gives null because a path needs "map" as its whole last part.
test.each([
  ['/kt', 'map'],
  ['/korvel-tambo-shell/map', 'map'],
  ['/korvel-tambo-shell/search-v2', 'search'],
  ['/korvel-tambo-shell/open-drive', 'openDrive'],
  ['/korvel-tambo-shell/route-picker', 'routePicker'],
  ['/korvel-tambo-map', null],
])('the page %s shows the view %s', (path, view) => {
  expect(viewOfPath(path)).toBe(view);
});

// The rule for links is looser: there an address that ends in "map" before its query is enough.
test.each([
  ['/kt', '', 'map'],
  ['', '/korvel-tambo-map?x=1', 'map'],
  ['eye-view', '', 'eye'],
  ['search-v2', '', 'search'],
  ['open-drive', '', 'openDrive'],
  ['road-feed', '', null],
])('a tap on target "%s", link "%s" leads to %s', (target, link, view) => {
  expect(viewOf({ target, link })).toBe(view);
});
