/*
 * Plays spoken lines on the simulated clock, one at a time and in the order they were queued.
 * `speak` adds a line, `next` takes the first one if nothing plays or is paused, and its timer
 * leads to `end`, which calls `next` again. The test is told of an audible line when its turn
 * comes, and again if it is cancelled.
 */
import { after, forget, now } from './clock.ts';
import { Source } from './events.ts';
import type { PhoneState, Tell } from './state.ts';

const VOICES = [
  { name: 'English (United States)', lang: 'en-US', default: true, localService: true, voiceURI: 'en-US' },
  { name: 'English (United Kingdom)', lang: 'en-GB', default: false, localService: true, voiceURI: 'en-GB' },
];
const VOICES_COME_MS = 150;
const STARTS_MS = 60;
/** About 170 words a minute. */
const CHARACTER_MS = 62;

class Line extends Source {
  lang = '';
  voice = null;
  volume = 1;
  rate = 1;
  pitch = 1;
  constructor(public text = '') {
    super();
  }
}

/** Pages warm the engine up with a line that nobody hears. */
const isAudible = ({ text, volume }: Line) => text.trim() !== '' && volume > 0;

interface Playing {
  line: Line;
  /** Time it still takes, ms, counted from `since`. */
  left: number;
  since: number;
  timer: number;
}

/** A speech engine that takes its time over each line, and tells the test what the driver hears. */
class Engine extends Source {
  paused = false;
  private readonly waiting: Line[] = [];
  private playing: Playing | null = null;
  private voices: typeof VOICES = [];

  constructor(
    private readonly state: PhoneState,
    private readonly report: Tell,
  ) {
    super();
    // Until then `getVoices` returns an empty list, so a page has to wait for 'voiceschanged'.
    after(VOICES_COME_MS, () => {
      this.voices = VOICES;
      this.tell('voiceschanged');
    });
  }

  get speaking(): boolean {
    return this.playing !== null;
  }

  get pending(): boolean {
    return this.waiting.length > 0;
  }

  getVoices() {
    return [...this.voices];
  }

  speak(line: Line): void {
    this.waiting.push(line);
    this.next();
  }

  cancel(): void {
    this.waiting.length = 0;
    if (this.playing) this.end('error', { error: 'interrupted' });
  }

  pause(): void {
    this.paused = true;
    if (!this.playing) return;
    forget(this.playing.timer);
    // What was already played comes off: a line of 6260 ms, paused after 2000, has 4260 left,
    // which `goOn` uses on resuming.
    this.playing.left -= now() - this.playing.since;
    this.playing.line.tell('pause');
  }

  resume(): void {
    if (!this.paused) return;
    this.paused = false;
    this.playing?.line.tell('resume');
    if (this.playing) this.goOn(this.playing);
    else this.next();
  }

  private next(): void {
    const line = this.playing || this.paused ? undefined : this.waiting.shift();
    if (!line) return;
    // At rate 1, 100 characters take 60 + 6200 = 6260 ms, at rate 2 only 3160. A rate of 0 counts
    // as 1, which avoids dividing by zero.
    const left = STARTS_MS + (line.text.length * CHARACTER_MS) / (line.rate || 1);
    const playing = { line, left, since: now(), timer: 0 };
    this.playing = playing;
    // Compared by identity, so a line cancelled within these 60 ms reports no start, even when
    // another one plays by then.
    after(STARTS_MS, () => this.playing === playing && line.tell('start'));
    this.goOn(playing);
    if (isAudible(line)) this.report({ kind: 'said', text: line.text, time: now(), position: this.state.position });
  }

  private goOn(playing: Playing): void {
    playing.since = now();
    playing.timer = after(playing.left, () => this.end('end'));
  }

  /** As in a real engine, the page learns of the end a moment later. */
  private end(how: 'end' | 'error', detail = {}): void {
    const { line, timer } = this.playing!;
    forget(timer);
    // Cleared at once, so a line spoken before the page hears of the end can begin immediately.
    this.playing = null;
    if (how === 'error' && isAudible(line)) this.report({ kind: 'cut off' });
    after(1, () => {
      line.tell(how, detail);
      this.next();
    });
  }
}

export function installSpeech(state: PhoneState, report: Tell): void {
  // The browser's own property has only a getter, so a plain assignment wouldn't replace it.
  Object.defineProperty(window, 'speechSynthesis', { configurable: true, value: new Engine(state, report) });
  Object.assign(window, { SpeechSynthesisUtterance: Line });
}
