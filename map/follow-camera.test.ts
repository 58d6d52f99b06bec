/*
 * Checks when a fix moves the camera and how, and where on the screen the driver is put.
 */
import { expect, test } from 'vitest';
import { nextCameraMove, placeOnScreen } from './follow-camera.ts';

/**
 * In degrees of latitude; the test only moves north, where longitude's narrowing plays no part.
 */
const METRE = 1 / 111_320;
const from = { at: [10, 50] as [number, number], bearing: 80 };
const movedBy = (metres: number): [number, number] => [10, 50 + metres * METRE];

// Below 4 mph the heading is ignored and the bearing stays 80. At 4 mph and 1.5 m, heading 85
// turns 5 degrees, under the dead band's 6, while 87 turns 7 and moves the camera.
test.each([
  // metres, mph, heading, what the camera does
  [3, 0.5, 200, null],
  [5, 0.5, 200, { zoom: 18, duration: 300, bearing: 80 }],
  [1.5, 4, 85, null],
  [1.5, 4, 87, { zoom: 17.5, duration: 500, bearing: 87 }],
  [0.8, 30, 82, null],
  [9, 3, 200, { bearing: 80 }],
  [9, 10, 90, { zoom: 17.5, duration: 500, bearing: 90 }],
  [9, 11, 90, { zoom: 17.5, duration: 700, bearing: 90 }],
  [9, 70, Number.NaN, { zoom: 16, bearing: 80 }],
])('%d m at %d mph heading %d', (metres, mph, heading, expected) => {
  const move = nextCameraMove(from, 300, movedBy(metres), mph, heading);
  if (expected) expect(move).toMatchObject(expected);
  else expect(move).toBeNull();
});

test('the first fix always moves the camera, turned by the compass while standing', () => {
  // Without a last place the distance counts as infinite, so no dead band applies.
  expect(nextCameraMove({}, 300, [10, 50], 0, Number.NaN)).toMatchObject({ center: [10, 50], bearing: 300 });
});

test('the driver sits low on the screen, and beside the banner on a phone that lies on its side', () => {
  expect(placeOnScreen(390, 844)).toEqual([0, 160]);
  // Gives about 118 to the right and 94 down, so the driver sits at 195 + 94 = 289 of 390.
  const [right, down] = placeOnScreen(844, 390);
  expect(right).toBeGreaterThan(60);
  // Above the lower edge, with room for the arrow.
  expect(390 / 2 + down).toBeLessThan(390 - 50);
});
