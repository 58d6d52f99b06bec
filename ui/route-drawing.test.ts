/*
 * Checks that the route's line keeps a contrast of at least 3 to 1 with road colours, read from
 * the app's own style or listed here.
 */
import { expect, test } from 'vitest';
import { mapStyle } from '../backend/world/map/style.ts';
import { ON_DARK, ON_LIGHT } from './route-drawing.ts';

function luminance(colour: string): number {
  // Needs six-digit hex: '#7b18ff' gives 123, 24 and 255 before scaling, while '#fff' would end in
  // NaN.
  const [red, green, blue] = [1, 3, 5].map((at) => {
    const part = Number.parseInt(colour.slice(at, at + 2), 16) / 255;
    return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red! + 0.7152 * green! + 0.0722 * blue!;
}

function contrast(a: string, b: string): number {
  // Sorting makes the arguments' order irrelevant; black and white give 1.05 / 0.05 = 21.
  const [darker, lighter] = [luminance(a), luminance(b)].sort((one, other) => one - other);
  return (lighter! + 0.05) / (darker! + 0.05);
}

/** What the line lies on: not the roads' rims, and no railway. */
const ownRoads = (light: 'day' | 'night') =>
  mapStyle(light).layers.flatMap((layer) => (layer.type === 'line' && /^road-\w+$/.test(layer.id) ? [String(layer.paint!['line-color'])] : []));

test.each([
  ['our own map by night', ON_DARK.line, ownRoads('night')],
  ['our own map by day', ON_LIGHT.line, ownRoads('day')],
  ['the usual colours of light maps', ON_LIGHT.line, ['#ffffff', '#ffeeaa', '#ffcc88', '#e9ac77']],
])('the route stands out from every road of %s', (_, line, roads) => {
  // With an empty list the loop below would pass without comparing anything.
  expect(roads.length).toBeGreaterThan(3);
  for (const road of roads) expect(contrast(line, road), road).toBeGreaterThanOrEqual(3);
});
