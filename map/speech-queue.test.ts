import { expect, test } from 'vitest';
import { speechQueue } from './speech-queue.ts';

function engine(hasVoice = true) {
  const said: string[] = [];
  let end: (wasCut?: boolean) => void = () => {};
  const speak = speechQueue((line, onEnd) => {
    if (hasVoice) said.push(line);
    end = onEnd;
    return hasVoice;
  });
  return { said, speak, endLine: (wasCut?: boolean) => end(wasCut) };
}

test('a burst of lines leaves the oldest that waited and the newest', () => {
  const { said, speak, endLine } = engine();
  // A is said at once and B waits. D then takes the place of C, and the empty and undefined lines
  // add nothing.
  for (const line of ['A', '', 'B', 'C', undefined, 'D']) speak(line);
  expect(said).toEqual(['A']);
  endLine();
  endLine();
  endLine();
  expect(said).toEqual(['A', 'B', 'D']);
  speak('E');
  expect(said.at(-1)).toBe('E');
});

test('urgent lines go first, each of them, and are said again when cut off', () => {
  const { said, speak, endLine } = engine();
  for (const line of ['A', 'B', 'C']) speak(line);
  for (const line of ['Train', 'Turn']) speak(line, { isUrgent: true });
  speak('D');
  endLine();
  // The cut puts Train back at the head of the urgent lines, so it comes again before Turn.
  endLine(true);
  for (let i = 0; i < 5; i += 1) endLine();
  expect(said).toEqual(['A', 'Train', 'Train', 'Turn', 'B', 'D']);
});

test('a line that had to wait or was cut off is worded anew, or dropped once it is over', () => {
  const { said, speak, endLine } = engine();
  let metres = 300;
  const anew = () => (metres > 0 ? `Turn in ${metres}` : '');
  speak('Turn in 300', { anew });
  metres = 200;
  // A line said at once keeps its own words. Cut off, it is queued again and asks `anew`, which
  // now gives 200.
  endLine(true);
  speak('Next turn', { anew });
  metres = 100;
  endLine();
  metres = 0;
  endLine(true);
  expect(said).toEqual(['Turn in 300', 'Turn in 200', 'Turn in 100']);
});

test('without a speech engine lines are lost, and none stays behind to be said later', () => {
  const { said, speak, endLine } = engine(false);
  speak('A');
  speak('B');
  endLine();
  expect(said).toEqual([]);
});

test('after a silence only what can be worded anew is said', () => {
  const said: string[] = [];
  let isSilent = true;
  const speak = speechQueue((line) => said.push(line) > 0, { isSilenced: () => isSilent });
  // Without `anew` a line that comes up in a silence isn't even queued, urgent or not.
  speak('Pothole ahead', { isUrgent: true });
  speak('Turn in 300', { isUrgent: true, anew: () => 'Turn in 200' });
  expect(said).toEqual([]);
  isSilent = false;
  speak();
  expect(said).toEqual(['Turn in 200']);
});

test('what a sleeping voice has lost is said after the touch that wakes it, once and as far as it is still due', () => {
  const said: string[] = [];
  let isAsleep = true;
  let end: (wasCut?: boolean) => void = () => {};
  const say = (line: string, onEnd: () => void) => {
    said.push(line);
    end = onEnd;
    return true;
  };
  const speak = speechQueue(say, { isAsleep: () => isAsleep });
  let turn = 'Turn in 300';
  const anew = () => turn;
  for (const line of ['Limit 30', turn, 'Turn in 200']) {
    speak(line, line === 'Limit 30' ? { anew: () => '' } : { anew });
    // A line that ends while the voice sleeps counts as lost. On waking, both turn lines word
    // themselves as "Turn in 100" and merge into one, and the empty limit is dropped.
    end();
  }
  turn = 'Turn in 100';
  said.length = 0;
  isAsleep = false;
  speak();
  end();
  expect(said).toEqual(['Turn in 100']);
});
