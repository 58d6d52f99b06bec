import { expect, test, vi } from 'vitest';
import { sayLine } from './speech.ts';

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
