/*
 * Feeds service replies through the sign's two pure steps: `readReply` picks a limit and its
 * source, then `limitAfter` decides whether the number shown survives the next answer.
 */
import { expect, test } from 'vitest';
import { limitAfter, readReply } from './speed-limit-sign.ts';

// 120 is out of range, so the road's 45 steps in, still under the top-level source. In the third
// case the top-level `traffic_flow` hides the road's exact source, and the number is dropped.
test.each([
  ['a posted limit', { speed_limit: 35, source: 'OSM_MAXSPEED ' }, 35],
  ['a limit of the road with a top-level source', { speed_limit: 120, source: 'osm_maxspeed', road: { speedLimitMph: 45 } }, 45],
  ['a guess beats no exact road source', { speed_limit: 40, source: 'traffic_flow', road: { speedLimitMph: 40, speedLimitSource: 'osm_maxspeed' } }, null],
  ['no limit', { road: 'Elm Street' }, null],
])('the sign takes %s', (_, reply, expected) => {
  const road = readReply(reply, null);
  expect(road.speedLimitMph).toBe(expected);
  expect(road.exactSpeedAvailable).toBe(expected !== null);
});

test.each([
  ['goes on over odd answers', 90, [null, null, 40], [30, 30, 40]],
  ['goes when answers agree', 90, [null, null, null, null], [30, 30, 30, null]],
  ['goes at once after a turn', 180, [null], [null]],
])('the limit %s', (_, heading, answers, expected) => {
  const answer = (speed_limit: number | null) => readReply({ speed_limit, source: 'osm_maxspeed' }, null);
  let posted = limitAfter(null, answer(30), 90, 0);
  // Answers come a second apart. Doubt starts with the first null at 1000, so the number holds
  // until 3000 and goes at 4000, when the doubt is 3 seconds old. A turn of 90 degrees, over the
  // 45 allowed, skips that wait.
  const shown = answers.map((mph, i) => {
    posted = limitAfter(posted, answer(mph), heading, (i + 1) * 1000);
    return posted?.mph ?? null;
  });
  expect(shown).toEqual(expected);
});
