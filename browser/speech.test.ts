/*
 * Checks the speech module against made-up engines: one that only collects its lines, one that
 * swallows them until a tap, and one that reports nothing but the end. Fake timers stand in for
 * the waiting, so seconds of silence pass at once.
 */
import { expect, test, vi } from 'vitest';
import { onVoiceAsleep, sayLine } from './speech.ts';

test('no phone reads the lines by the rules of its own language', () => {
  const handed: Array<Partial<SpeechSynthesisUtterance>> = [];
  vi.stubGlobal('SpeechSynthesisUtterance', class extends EventTarget {
    /**
     * Empty at first, so an 'en-US' found later can only have been set by sayLine.
     */
    lang = '';
    constructor(public text: string) {
      super();
    }
  });
  vi.stubGlobal('window', { speechSynthesis: { speak: (line: SpeechSynthesisUtterance) => handed.push(line) } });
  expect(sayLine('In 1250 feet, turn left onto Canal Road.')).toBe(true);
  expect(handed).toMatchObject([{ text: 'In 1250 feet, turn left onto Canal Road.', lang: 'en-US' }]);
});

test('a phone whose voice sleeps until a tap keeps nobody waiting, and the driver is told', () => {
  vi.useFakeTimers();
  const heard: string[] = [];
  let isTouched = false;
  const speak = (line: SpeechSynthesisUtterance) => {
    // A swallowed line fires no event at all, so only the module's own timing can end it.
    if (!isTouched) return;
    line.dispatchEvent(new Event('start'));
    heard.push(line.text);
    line.dispatchEvent(new Event('end'));
  };
  // The window has to be an event target, since the tap arrives there as a click.
  vi.stubGlobal('window', Object.assign(new EventTarget(), { speechSynthesis: { speak, speaking: false, pending: false } }));
  const asleep = vi.fn();
  onVoiceAsleep(asleep);
  const onEnd = vi.fn();
  sayLine('Route started.', { onEnd });
  vi.advanceTimersByTime(5000);
  expect(onEnd).toHaveBeenCalledExactlyOnceWith(false);
  expect(asleep).toHaveBeenCalledExactlyOnceWith('Route started.');

  isTouched = true;
  window.dispatchEvent(new Event('click'));
  sayLine('Turn left.');
  vi.advanceTimersByTime(5000);
  // The empty line is the one that the tap itself sets off. 'Route started.' is lost and not said
  // again.
  expect(heard).toEqual(['', 'Turn left.']);
  expect(asleep).toHaveBeenCalledTimes(1);
});

test('a line is said to its end, and its driver told nothing, by an engine that tells neither its start nor that it speaks', async () => {
  vi.useFakeTimers();
  // A fresh copy of the module, so that neither the listener nor the state of the voice carries
  // over from the test before.
  vi.resetModules();
  const speech = await import('./speech.ts');
  // At 65 ms a letter the 77 letters of the line below take 5005 ms, and the module must not give
  // up before that.
  const speak = (line: SpeechSynthesisUtterance) => setTimeout(() => line.dispatchEvent(new Event('end')), 65 * line.text.length);
  vi.stubGlobal('window', Object.assign(new EventTarget(), { speechSynthesis: { speak } }));
  const asleep = vi.fn();
  speech.onVoiceAsleep(asleep);
  const line = 'Route started. Head straight on Willow Court, then turn left onto Canal Road.';
  const endedAt = new Promise((resolve) => speech.sayLine(line, { onEnd: () => resolve(Date.now()) }));
  const begun = Date.now();
  vi.advanceTimersByTime(20_000);
  expect(await endedAt).toBe(begun + 65 * line.length);
  expect(asleep).not.toHaveBeenCalled();
});
