/*
 * Plays engines that sleep, start late, never report or break off in the middle, and checks what
 * the speech module tells its callers and listeners about each. Every test gets a fresh module and
 * puts its engine into a stubbed window before it speaks; then it moves the fake clock and
 * compares. Clicks on that window stand for the driver's touch.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type * as Speech from './speech.ts';

type Engine = Partial<SpeechSynthesis>;
let speech: typeof Speech;

beforeEach(async () => {
  vi.useFakeTimers();
  // The module keeps its listeners and whether the voice is asleep, so each test needs a copy that
  // remembers nothing.
  vi.resetModules();
  speech = await import('./speech.ts');
});

vi.stubGlobal('SpeechSynthesisUtterance', class extends EventTarget {
  lang = '';
  constructor(public text: string) {
    super();
  }
});
/**
 * The methods are added to the engine object itself, not to a copy, so a test that changes
 * engine.speaking later changes what the module sees.
 */
const use = (engine: Engine) => vi.stubGlobal('window', Object.assign(new EventTarget(), { speechSynthesis: Object.assign(engine, { getVoices: () => [{}] }) }));

test('no phone reads the lines by the rules of its own language', () => {
  const handed: Array<Partial<SpeechSynthesisUtterance>> = [];
  use({ speak: (line) => handed.push(line) });
  expect(speech.sayLine('In 1250 feet, turn left onto Canal Road.')).toBe(true);
  // Only the last line handed over counts, whatever the engine was given before it.
  expect(handed.at(-1)).toMatchObject({ text: 'In 1250 feet, turn left onto Canal Road.', lang: 'en-US' });
});

test('a phone whose voice sleeps until a touch keeps nobody waiting, and the driver is told within two seconds', () => {
  const heard: string[] = [];
  let isAwake = false;
  const speak = (line: SpeechSynthesisUtterance) => {
    // No start, no end and no error: to the module a sleeping voice looks like plain silence.
    if (!isAwake) return;
    line.dispatchEvent(new Event('start'));
    heard.push(line.text);
    line.dispatchEvent(new Event('end'));
  };
  use({ speak, speaking: false, pending: false });
  speech.warmSpeech();
  const [asleep, woken, onEnd] = [vi.fn(), vi.fn(), vi.fn()];
  speech.onVoiceAsleep(asleep);
  speech.onVoiceWoken(woken);
  speech.sayLine('Route started.', { onEnd });
  vi.advanceTimersByTime(2000);
  expect(onEnd).toHaveBeenCalledExactlyOnceWith(false);
  expect(asleep).toHaveBeenCalledExactlyOnceWith('Route started.');
  expect([speech.isVoiceAsleep(), woken.mock.calls.length]).toEqual([true, 0]);

  isAwake = true;
  window.dispatchEvent(new Event('click'));
  // No time has to pass here. This engine fires start and end while it is being handed the line,
  // so the voice is awake before the click has been dispatched.
  expect([speech.isVoiceAsleep(), woken.mock.calls.length]).toEqual([false, 1]);
  speech.sayLine('Turn left.');
  vi.advanceTimersByTime(5000);
  // The wake-up line of warmSpeech isn't in here, since the engine was still asleep then. The
  // empty entry comes from the click.
  expect(heard).toEqual(['', 'Turn left.']);
  expect(asleep).toHaveBeenCalledTimes(1);

  // A phone call puts it to sleep again.
  isAwake = false;
  speech.sayLine('Turn right.');
  vi.advanceTimersByTime(5000);
  expect(asleep).toHaveBeenLastCalledWith('Turn right.');
  isAwake = true;
  window.dispatchEvent(new Event('click'));
  expect([speech.isVoiceAsleep(), woken.mock.calls.length]).toEqual([false, 2]);
});

test('a touch while a lost line still waits for its answer wakes the voice like one after the notice', () => {
  let isAwake = false;
  // Unlike the engine above, this one reports the end by a timer, so the click returns before the
  // wake-up line is over.
  use({ speak: (line) => isAwake && setTimeout(() => line.dispatchEvent(new Event('end'))), speaking: false, pending: false });
  speech.warmSpeech();
  const [asleep, woken, onEnd] = [vi.fn(), vi.fn(), vi.fn()];
  speech.onVoiceAsleep(asleep);
  speech.onVoiceWoken(woken);
  // Records whether the voice counts as asleep at the very moment the line is given up.
  speech.sayLine('Turn left.', { onEnd: () => onEnd(speech.isVoiceAsleep()) });
  // Soon enough that the notice of a sleeping voice hasn't gone out yet.
  vi.advanceTimersByTime(800);
  isAwake = true;
  window.dispatchEvent(new Event('click'));
  // Both happen within the click: the lost line ends while the voice still counts as asleep, and
  // the listener hears of the waking once.
  expect([onEnd.mock.calls, woken.mock.calls.length]).toEqual([[[true]], 1]);
  vi.advanceTimersByTime(20_000);
  // The touch has settled the matter, so the notice must not follow late.
  expect([asleep.mock.calls.length, speech.isVoiceAsleep()]).toEqual([0, false]);
});

test('a line that a phone call has held up is cut as it begins, but an engine that always takes so long is heard', () => {
  const heard: string[] = [];
  // Lines with words begin only after 5000 ms, while empty ones end at once.
  const speak = (line: SpeechSynthesisUtterance) => setTimeout(() => line.dispatchEvent(new Event(line.text ? 'start' : 'end')), line.text ? 5000 : 0);
  use({ speak, speaking: true, pending: false, cancel: vi.fn() });
  const woken = vi.fn();
  speech.onVoiceWoken(woken);
  // A cut line is followed by a new one, which would be replaced in its turn if it were cut, too.
  // Were every late start cut, this engine would never be heard.
  const say = (line: string) => speech.sayLine(line, { isForNow: true, onStart: () => heard.push(line), onEnd: (wasCut) => wasCut && say('Now, turn left.') });
  say('In 300 feet, turn left onto Canal Road.');
  // The first line begins at 5000 ms and is cut. Its replacement needs another 5000 ms, so it
  // begins at about 10,000, just within this time.
  vi.advanceTimersByTime(10_500);
  expect([heard, woken.mock.calls.length]).toEqual([['Now, turn left.'], 1]);
});

test('a line is said to its end, and its driver told nothing, by an engine that tells neither its start nor that it speaks', async () => {
  use({ speak: (line) => setTimeout(() => line.dispatchEvent(new Event('end')), 65 * line.text.length) });
  const asleep = vi.fn();
  speech.onVoiceAsleep(asleep);
  const line = 'Route started. Head straight on Willow Court, then turn left onto Canal Road.';
  // The time is taken inside the callback, so awaiting the promise after the clock has moved on by
  // 20 seconds doesn't falsify it.
  const endedAt = new Promise((resolve) => speech.sayLine(line, { onEnd: () => resolve(Date.now()) }));
  const begun = Date.now();
  vi.advanceTimersByTime(20_000);
  expect(await endedAt).toBe(begun + 65 * line.length);
  expect(asleep).not.toHaveBeenCalled();
});

test('a line that a phone call has broken off is given up as cut, though the engine claims to speak for ever', () => {
  const engine = {
    speaking: false,
    pending: false,
    cancel: vi.fn(),
    speak(line: SpeechSynthesisUtterance) {
      // Stays true from here on, because the cancel above is a mock that changes nothing.
      if (line.text) engine.speaking = true;
      else setTimeout(() => line.dispatchEvent(new Event('end')));
    },
  };
  use(engine);
  const onEnd = vi.fn();
  speech.sayLine('In 500 feet, turn left.', { onEnd });
  vi.advanceTimersByTime(5000);
  // Five seconds without an event are not enough to give up while the engine says that it speaks.
  expect([onEnd.mock.calls.length, speech.isSpeaking()]).toEqual([0, true]);
  vi.advanceTimersByTime(5000);
  expect(onEnd).toHaveBeenCalledExactlyOnceWith(true);
  expect(engine.cancel).toHaveBeenCalled();
  // Once the line is given up, isSpeaking no longer follows the engine's own flag. Otherwise
  // whoever waits for silence would wait for ever.
  expect([engine.speaking, speech.isSpeaking()]).toEqual([true, false]);
});

test.each([['is said to its end', true], ['falls silent in the middle, as at a phone call,', false]])('a line that %s counts as heard: %s', (_, isEnded) => {
  const engine = { speaking: false, pending: false, cancel: vi.fn(), speak: (line: SpeechSynthesisUtterance) => {
    line.dispatchEvent(new Event('start'));
    // Empty lines end in both cases, so only the message itself can fall silent.
    if (isEnded || !line.text) setTimeout(() => line.dispatchEvent(new Event('end')), 1000);
  } };
  use(engine);
  const watcher = vi.fn();
  speech.onLineEnd(watcher);
  speech.sayLine('Message from Ben. See you at nine');
  vi.advanceTimersByTime(20_000);
  // The last argument alone tells the two cases apart: a line that began but never ended doesn't
  // count as heard.
  expect(watcher).toHaveBeenLastCalledWith('Message from Ben. See you at nine', false, isEnded);
});
