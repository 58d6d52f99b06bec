import { expect, test } from 'vitest';
import { readReply } from './speed-limit-sign.ts';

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
