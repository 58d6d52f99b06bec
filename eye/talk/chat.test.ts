/*
 * Checks that the request to the chat service names the side of a ramp, and that the service's
 * answer reaches the driver.
 */
import { expect, test, vi } from 'vitest';
import { madeUp } from '../../test/kit/made-up-page.ts';
import { askChat } from './chat.ts';

test('who asks which ramp to take hears of its side, which the route service leaves out', async () => {
  const asked: Array<{ appState: { nextManeuver: string } }> = [];
  vi.stubGlobal('window', globalThis);
  vi.stubGlobal('document', { querySelector: () => null });
  vi.stubGlobal('localStorage', { getItem: () => null });
  vi.stubGlobal('fetch', async (_: string, { body }: { body: string }) => {
    asked.push(JSON.parse(body));
    return Response.json({ ok: true, answer: 'Left.' });
  });
  // The instruction doesn't say "left"; only the modifier does, and the expected text has to
  // combine the two.
  const maneuver = { type: 'on ramp', modifier: 'left', instruction: 'Take the ramp toward US-8 East' };
  vi.stubGlobal('KT2', madeUp({ routeGetCurrentStep: () => ({ maneuver, destinations: 'US-8 East, Fairbrook' }) }));
  const answer = vi.fn();
  // Only the members of a Share that a chat may call are made here, so the cast is needed for the
  // types.
  await askChat('Which ramp do I take?', { think: vi.fn(), answer, fail: vi.fn(), decline: vi.fn(), askToWait: vi.fn() } as never);
  expect(answer).toHaveBeenCalledWith('Left.');
  expect(asked[0]!.appState.nextManeuver).toBe('Take the ramp on the left toward US-8 East');
});
