/*
 * Pins down how feed records become an order, search hits, confidence rings, rewards, place lines
 * and card media. The tests hand small literal records straight to the functions and compare whole
 * results. Dates are counted back from one fixed moment, so no result depends on the day of the
 * run.
 */
import { expect, test } from 'vitest';
import { mediaAddress } from '../../lib/media/media-address.ts';
import { cardMedia } from './card-media.ts';
import { entriesOf, matching } from './feed-entries.ts';
import { hazardConfidence, hazardReward, hazardRingClass } from './hazard-confidence.ts';
import { locationLine, placeName } from './location-line.ts';

const now = Date.parse('2026-06-05T12:00:00Z');
const ago = (seconds: number) => new Date(now - seconds * 1000).toISOString();

test('the newest comes first, and what has no date text keeps its order at the end', () => {
  // The numeric createdAt is no date text and counts as time 0, just like 'undated'. The text
  // 'true' isn't the boolean true, so the last record stays a hazard and doesn't become a report.
  const lists = {
    posts: [{ postId: 'undated' }, { postId: 'old', createdAt: ago(90) }, { postId: 'number', createdAt: now }],
    hazards: [{ hazardId: 'eye', source: 'korvel_eye' }, { hazardId: 'new', reportedAt: ago(5) }, { id: 'text', createdByKorvelEye: 'true' }],
  };
  const ids = (tab: 'all' | 'posts' | 'hazards') => entriesOf(tab, lists).map(({ kind, id }) => `${kind} ${id}`);
  // Four entries share time 0; the sort is stable, so they stay as they were joined, posts before
  // hazards.
  expect(ids('all')).toEqual(['hazard new', 'post old', 'post undated', 'post number', 'report eye', 'hazard text']);
  expect(ids('posts')).toEqual(['post undated', 'post old', 'post number']);
  // This tab isn't sorted: it keeps the backend's order and drops the report.
  expect(ids('hazards')).toEqual(['hazard new', 'hazard text']);
});

test('a search reads what people wrote, not addresses', () => {
  // 'harbor' stands only in mediaUrl, which the search doesn't read.
  const fog = { caption: 'Fog on the bridge', displayName: 'Ada', mediaUrl: 'data:image/png;base64,harbor' };
  expect(matching('ADA  bridge', [fog])).toEqual([fog]);
  expect(matching('harbor', [fog])).toEqual([]);
});

// '78%' is no number, so the votes decide and no dismissal means 95. One confirmation outweighs
// two dismissals, but three dismissals kill the ring even beside a given 99.
test.each([
  [{ confidence: 0.9 }, 90, 'ring-green-95'],
  [{ confidence: 0.5 }, 50, 'ring-orange'],
  [{ confidence: 1 }, 100, 'ring-full-green'],
  [{ confidencePercent: 150 }, 100, 'ring-full-green'],
  [{ confidence: -5 }, 0, 'ring-dead'],
  [{ confidence: 0 }, 0, 'ring-dead'],
  [{ confidence: 97, confirmCount: 1 }, 97, 'ring-full-green'],
  [{ confidence: 99, dismissals: 3 }, 99, 'ring-dead'],
  [{ confidence: '78%' }, 95, 'ring-green-95'],
  [{ dismissals: 1 }, 63, 'ring-orange'],
  [{ dismissals: 2 }, 32, 'ring-yellow'],
  [{ dismissals: 3, confirmations: 1 }, 0, 'ring-dead'],
  [{ dismissals: 2, confirmations: 1 }, 100, 'ring-full-green'],
])('a hazard with %o is %i %% sure: %s', (hazard, percent, ring) => {
  expect([hazardConfidence(hazard), hazardRingClass(hazard)]).toEqual([percent, ring]);
});

test('a report earns what its record says, or the usual sum once it is confirmed', () => {
  // The reward doesn't read confirmedCount, though the confidence does. Helped users without a
  // confirmation give 0, which is not the null of a pending reward.
  const hazards = [{}, { confirmedCount: 2 }, { confirmations: 2 }, { confirmations: 1, tokensEarned: 40 }, { helpedUsers: 3 }];
  expect(hazards.map(hazardReward)).toEqual([null, null, 25, 40, 0]);
});

test('a place is said once, in words before numbers', () => {
  // City and road are both Salem and appear once; 89.6 rounds to 90.
  expect(locationLine({ state: 'MA', city: 'Salem', road: 'Salem', direction: 'North', headingDeg: 89.6 })).toBe('MA · Salem · North · Heading 90°');
  expect(locationLine({ lat: 42.36012, lng: -71.05888 })).toBe('42.3601, -71.0589');
  // An empty heading must not turn into 0°.
  expect(locationLine({ headingDeg: '', lat: 0, lng: 5 })).toBe('');
  expect(placeName({ city: 'Salem', road: 'Canal Road', direction: 'North', headingDeg: 184 })).toBe('Canal Road, Salem');
});

test('a card shows a still beside its video, or whichever there is', () => {
  const [image, video] = ['/media/1', '/media/2'];
  expect(cardMedia({ mediaImageUrl: image, mediaVideoUrl: video })).toEqual({ image, video, poster: image });
  expect(cardMedia({ mediaVideoUrl: video, mediaType: 'video' })).toEqual({ image: '', video, poster: '' });
  expect(cardMedia({ mediaImageUrl: image })).toEqual({ image, video: '', poster: '' });
  expect(cardMedia({ mediaUrl: '/a.MOV?x=1', mediaThumbnailUrl: image })).toEqual({ image: '', video: '/a.MOV?x=1', poster: '' });
  expect(cardMedia({ mediaImageUrl: 'javascript:alert(1)', media: [{}] })).toBeNull();
});

test('pages load media from safe addresses only', () => {
  const safe = ['/media/1', 'a.jpg', 'https://cdn.example/a.jpg', 'data:image/png;base64,AA'];
  const unsafe = ['javascript:alert(1)', ' JavaScript:alert(1)', 'data:text/html,<b>', 'http://10.0.0.1/reboot', 'http://[', '', null, {}];
  // Refused addresses have to come back falsy to be filtered out, and accepted ones unchanged to
  // equal the list.
  expect([...safe, ...unsafe].map(mediaAddress).filter(Boolean)).toEqual(safe);
});
