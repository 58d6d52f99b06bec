/*
 * Follows a chosen kind and a backend reply through the whole chain: the reply gives the token,
 * the token decides the kind, and the kind gives button text and style.
 */
import { expect, test } from 'vitest';
import { allowedKind, buttonTextOf, styleOf, tokenOf } from './base-map.ts';

test.each([
  // chosen kind, the backend's reply, what is shown
  ['mapbox-satellite', { hasToken: true, token: 'a b' }, 'mapbox-satellite', 'satellite-streets-v12', 'Satellite'],
  ['mapbox-nav', { hasToken: true, token: 'a b' }, 'mapbox-nav', 'navigation-day-v1', 'Mapbox Nav'],
  ['mapbox-nav', { hasToken: false, token: 'a b' }, 'free', null, 'Free Map'],
  ['mapbox-nav', { hasToken: true, token: '' }, 'free', null, 'Free Map'],
  ['mapbox-nav', null, 'free', null, 'Free Map'],
  ['no-such-map', { hasToken: true, token: 'a b' }, 'no-such-map', null, 'Free Map'],
])('%s with the reply %o', (chosen, reply, kind, vendorStyle, buttonText) => {
  const token = tokenOf(reply);
  expect(allowedKind(chosen, token)).toBe(kind);
  expect(buttonTextOf(kind)).toBe(buttonText);
  const style = styleOf(kind, token);
  if (vendorStyle) {
    // The token's space arrives as %20, while {z}, {x} and {y} keep their braces for the map
    // library.
    const address = `/styles/v1/mapbox/${vendorStyle}/tiles/512/{z}/{x}/{y}@2x?access_token=a%20b`;
    expect(style).toMatchObject({ sources: { ktMapboxRasterV104C: { tiles: [expect.stringContaining(address)] } } });
  } else {
    // toBe compares by identity, so the free style must be the same string or object on each call.
    expect(style).toBe(styleOf('free', ''));
  }
});
