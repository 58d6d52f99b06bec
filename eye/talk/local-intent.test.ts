/*
 * Pins which intent eyeClassifyIntent gives to sample sentences, near misses included: "help" or
 * "camera" in a sentence is not enough by itself.
 */
import { expect, test } from 'vitest';
import { eyeClassifyIntent } from './local-intent.ts';

// The two spaces in the last row are trimmed away before matching, hence 'empty' and not
// 'copilot'.
test.each([
  ['can you help me with this', 'capabilities'],
  ['how can you help me', 'capabilities'],
  ['need some help', 'copilot'],
  ['thanks for the help', 'copilot'],
  ["I can't help it", 'copilot'],
  ['help me report a hazard', 'open_hazard_capture'],
  ['report a speed trap', 'context'],
  ['take a picture of this pothole', 'open_hazard_capture'],
  ['take a picture', 'open_camera_capture'],
  ['accident ahead', 'open_hazard_capture'],
  ['could you report an accident?', 'open_hazard_capture'],
  ['is there an accident ahead', 'copilot'],
  ['Has anybody reported an accident', 'copilot'],
  ['can you tell me if there is construction ahead', 'copilot'],
  ['is the camera on', 'copilot'],
  ['make a post', 'prepare_ride_post'],
  ['post', 'copilot'],
  ['navigate to x', 'copilot'],
  ['keep this', 'memory_prepare'],
  ['  ', 'empty'],
])('"%s" is about %s', (said, intent) => expect(eyeClassifyIntent(said).intent).toBe(intent));

// The sentence is read before the text is lower-cased, and the name comes from that sentence.
test('the destination keeps its letters', () => {
  expect(eyeClassifyIntent("Let's go to Boston")).toMatchObject({ destination: 'Boston', sensitive: true, needsConfirm: true });
});
