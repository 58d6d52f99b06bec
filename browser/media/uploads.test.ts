/*
 * Puts tryReport before one stubbed answer per row: a row with an object must resolve with at
 * least those fields, a row with null must reject, so that the report is tried again.
 */
import { expect, test, vi } from 'vitest';
import { tryReport } from './uploads.ts';

vi.stubGlobal('localStorage', { getItem: () => 'ktd-abcdefgh-12345678' });

/**
 * No JSON, so parsing fails: at 200 that leaves the outcome unclear, at 413 the code too_large
 * takes its place.
 */
const PAGE = '<!doctype html><title>Welcome to our network</title>';

test.each([
  ['taken', 200, '{"ok":true,"hazardId":"ice"}', { hazardId: 'ice' }],
  ['refused', 200, '{"ok":false,"error":"no_place","detail":"Where?"}', { reason: 'Where?' }],
  ['too large for a proxy', 413, PAGE, { error: 'too_large' }],
  ['too much for its room', 507, '{"ok":false,"error":"no_room"}', { reason: 'no_room' }],
  ['for later where the service is away', 503, PAGE, null],
  // It may have been taken, or have gone no further than somebody's Wi-Fi.
  ['for later where the answer broke off', 200, '{"ok":tr', null],
  ['for later where another page answers', 200, PAGE, null],
])('a report is %s', async (_what, status, body, told) => {
  vi.stubGlobal('fetch', async () => new Response(body, { status }));
  const answer = tryReport('community-hazards', {});
  if (told) expect(await answer).toMatchObject(told);
  else await expect(answer).rejects.toThrow();
});
