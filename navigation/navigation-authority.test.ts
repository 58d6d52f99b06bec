/*
 * Checks the state, banner text, arrow and spoken lines that NavigationAuthority derives from
 * guidance updates, and the wording of lanes and distances. Browser globals are replaced by small
 * stubs, and the speech stub collects its lines in an array that is emptied before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { madeUp } from '../test/kit/made-up-page.ts';
import { formatDistance, humanLaneText, NavigationAuthority } from './navigation-authority.ts';

const spoken: string[] = [];
beforeEach(() => {
  spoken.length = 0;
  // No element is ever found, so the results are read from the authority itself and not from a
  // page.
  vi.stubGlobal('document', { querySelector: () => null });
  vi.stubGlobal('window', { KT2: madeUp({ currentSpeedMph: 30 }), ktSpeakOnce: (line: string) => spoken.push(line), dispatchEvent: () => true });
});

const turn = { index: 3, name: 'Main St', instruction: 'Turn left onto Main St', modifier: 'left' };

test('a maneuver comes nearer: banner, state and one line for each phase', () => {
  // One instance takes all the updates, because what is spoken depends on what came before.
  const authority = new NavigationAuthority();
  const at = (distance: number, maneuver: object = turn) => {
    authority.updateFromGuidance({ ...maneuver, distance });
    const { title, primary, arrow } = authority.banner!;
    return [authority.state, title, primary, arrow];
  };
  expect(at(500)).toEqual(['NAV_ACTIVE', 'CONTINUE', 'Continue on Main St for 1640 ft', '↑']);
  expect(at(200)).toEqual(['MANEUVER_APPROACH', 'NEXT MANEUVER', 'In 656 ft, turn left onto main st', '↰']);
  // Still the same phase of the same maneuver: the state stays and no second line is spoken.
  expect(at(190)[0]).toBe('MANEUVER_APPROACH');
  expect(at(10)).toEqual(['MANEUVER_EXECUTE', 'TURN NOW', 'Turn left onto Main St', '↰']);
  at(900, { ...turn, index: 4, name: 'Elm St' });
  // Five updates give three lines: the one at 500 m and the repeat at 190 m add none, while the
  // new index does.
  expect(spoken).toEqual(['In 656 ft, turn left onto main st.', 'Turn left onto Main St now.', 'Continue on Elm St.']);
});

// At 5 m the text has no distance in front. A name already in the instruction isn't added twice,
// and only the first of several destinations is read.
test.each([
  [{ instruction: 'Turn left', modifier: 'left' }, 'Turn left'],
  [{ instruction: 'Turn left', modifier: 'left', name: 'Elm St' }, 'Turn left onto Elm St'],
  [{ instruction: 'Take the ramp', exits: '12', destinations: 'Boston, Logan' }, 'Take Exit 12 toward Boston'],
  [{ instruction: 'Continue on I-95 North', ref: 'I-95' }, 'Continue on I-95 North'],
  [{ instruction: 'Continue straight', ref: 'I-95', name: 'Turnpike' }, 'Continue on I-95 Turnpike'],
  [{ instruction: 'continue' }, 'Continue forward'],
])('%o reads "%s"', (maneuver, primary) => {
  const authority = new NavigationAuthority();
  authority.updateFromGuidance({ ...maneuver, distance: 5 });
  expect(authority.banner!.primary).toBe(primary);
});

test('the arrow goes by the turn, not by the name of the street', () => {
  const authority = new NavigationAuthority();
  // The street name holds the word left, which would mislead a search through the whole sentence.
  authority.updateFromGuidance({ instruction: 'Turn right onto Left Bank Road', distance: 5 });
  expect(authority.banner!.arrow).toBe('↱');
});

test('lanes and distances in words', () => {
  // Lanes count from 1 at the left: 3 of 3 is the right lane, 2 and 3 of 4 are the center. If all
  // are allowed, the driver stays put.
  const lanes = (allowedLanes: number[], totalLanes: number) => humanLaneText({ lane: { allowedLanes, totalLanes } });
  expect([lanes([3], 3), lanes([1, 2], 4), lanes([2, 3], 4), lanes([2], 4), lanes([1, 2, 3, 4], 4)]).toEqual(
    ['the right lane', 'the left two lanes', 'the center lanes', 'the center lane', 'your current lane'].map((words) => `Stay in ${words}`),
  );
  // The decimal is dropped between 16,092 and 16,093 m; a negative distance gives an empty text.
  expect([1200, 16_092, 16_093, -1].map(formatDistance)).toEqual(['0.7 mi', '10.0 mi', '10 mi', '']);
});
