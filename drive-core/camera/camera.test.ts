/*
 * Pins the thresholds of camera choice, light measuring and scene fusion by calling their pure
 * functions with small made-up inputs.
 */
import { expect, test } from 'vitest';
import { cameraFor } from './governor.ts';
import { fuse } from './scene-fusion.ts';
import { lightOf } from './scene-reader.ts';

// The edges count as not passed: 12 isn't dark and 0.035 isn't glaring. A brightness of 40 keeps
// the night camera on, though it would never turn it on.
test.each([
  [{ avgLuma: 11.9, glareRatio: 0.035 }, 'normal', 'night'],
  [{ avgLuma: 12, glareRatio: 0 }, 'normal', 'normal'],
  [{ avgLuma: 5, glareRatio: 0.036 }, 'normal', 'normal'],
  [{ avgLuma: 5, glareRatio: 0.036 }, 'night', 'normal'],
  [{ avgLuma: 40 }, 'night', 'night'],
  // Of a picture that couldn't be measured.
  [{ avgLuma: null, glareRatio: 0 }, 'normal', 'normal'],
] as const)('the light %j with the %s camera asks for the %s one', (light, mode, suited) => {
  expect(cameraFor(light, mode)).toBe(suited);
});

test('light is weighed as an eye sees it', () => {
  const [white, black, red] = [[255, 255, 255, 255], [0, 0, 0, 255], [255, 0, 0, 255]] as const;
  expect(lightOf([...white, ...black])).toMatchObject({ avgLuma: expect.closeTo(127.5), glareRatio: 0.5, lowLight: false });
  expect(lightOf([...red, ...black])).toMatchObject({ avgLuma: expect.closeTo(27.11), glareRatio: 0, lowLight: true });
});

test('a road that the camera sees makes up for a weak position', () => {
  // An accuracy of 100 m at standstill is neither clean nor moving, so position starts at 0.25 and
  // only the camera can raise it. Then 0.9 + 0.2 is capped at 1.
  const gps = { lat: 1, lng: 1, heading: null, speedMph: 0, accuracy: 100 };
  expect(fuse({ laneMarkingsVisible: true, confidence: 0.9 }, gps, true)).toEqual({
    roadConfirmed: true,
    positionConfidence: 0.9,
    routeConfidence: 1,
    hudAllowed: true,
  });
  expect(fuse({}, gps, true)).toMatchObject({ hudAllowed: false, routeConfidence: 0.25 });
});
