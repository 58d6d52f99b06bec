import { expect, test, vi } from 'vitest';
import { onVoiceAsleep, sayLine } from './speech.ts';

test('no phone reads the lines by the rules of its own language', () => {
  const handed: Array<Partial<SpeechSynthesisUtterance>> = [];
  vi.stubGlobal('SpeechSynthesisUtterance', class extends EventTarget {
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
    if (!isTouched) return;
    line.dispatchEvent(new Event('start'));
    heard.push(line.text);
    line.dispatchEvent(new Event('end'));
  };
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
  expect(heard).toEqual(['', 'Turn left.']);
  expect(asleep).toHaveBeenCalledTimes(1);
});
