/*
 * Pins down how spoken sentences are read, as a hazard's type and tags or as an intent with a
 * caption, with the cases where several words compete.
 */
import { expect, test } from 'vitest';
import { classifyHazardDetail, parseCameraIntent } from './report-words.ts';

// "fire truck" fits two kinds: the first gives the type, both become tags.
test.each([
  ['', 'general_hazard', [], 'Hazard report'],
  [' a fire truck is blocking the lane ', 'fire_smoke', ['fire_smoke', 'emergency_vehicle'], 'a fire truck is blocking the lane'],
  ['there is a lane closure ahead', 'lane_closed', ['lane_closed', 'road_closed'], 'there is a lane closure ahead'],
  ['It is FOGGY', 'low_visibility', ['low_visibility'], 'It is FOGGY'],
])('"%s" reports %s', (words, type, tags, detail) => {
  expect(classifyHazardDetail(words)).toMatchObject({ type, tags, detail });
});

// A posting word outweighs "trash" and "save". It is cut from the caption, unless nothing would
// remain, as with a lone "Post".
test.each([
  ['', 'post', ''],
  ['throw it away please', 'delete', ''],
  ['trash on the road, post it', 'post', 'trash on the road, it'],
  ['Save it', 'save', ''],
  ['save it and post it', 'post', 'save it and it'],
  ['post this video to the feed', 'post', 'to the feed'],
  ['Post', 'post', 'Post'],
])('"%s" means to %s', (words, action, caption) => {
  expect(parseCameraIntent(words)).toEqual({ action, caption });
});
