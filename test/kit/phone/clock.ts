/**
 * The page's time. It stands still until the test moves it, so that minutes of driving pass in seconds and a slow
 * machine sees the same drive as a fast one.
 */
import { outsideWorkDone } from './outside-work.ts';
import { realFrame, realNow, realSleep } from './real-time.ts';

interface Timer {
  at: number;
  run: () => void;
  every?: number;
  isFrame?: boolean;
}

/** Moving a map sixty times a second would take longer than driving the way. */
const FRAME_MS = 250;
/** Left alone for so long, in real time, the clock runs by itself, so that plain waits for the page work too. */
const LEFT_ALONE_MS = 400;
const LEFT_ALONE_STEP_MS = 50;

let began = 0;
let elapsed = 0;
/** Frames come with the browser's own, for somebody who watches. */
let isWatched = false;

const timers = new Map<number, Timer>();
let lastId = 0;

export const now = () => began + elapsed;

function add(timer: Timer): number {
  timers.set(++lastId, timer);
  return lastId;
}

export const after = (ms: number, run: () => void) => add({ at: elapsed + Math.max(1, Number(ms) || 0), run });
export const sleep = (ms: number) => new Promise<void>((resolve) => void after(ms, resolve));
export const forget = (id: unknown) => void timers.delete(Number(id));

/** Puts the page's own doors to time on this clock. */
export function installClock(time: number): void {
  began = time;

  type Callback = (...values: unknown[]) => void;
  const SimulatedDate = new Proxy(Date, {
    apply: () => new SimulatedDate().toString(),
    construct: (target, values, wanted) => Reflect.construct(target, values.length > 0 ? values : [now()], wanted),
  });
  Date.now = () => Math.floor(now());
  performance.now = () => elapsed;
  // A test's taps follow each other faster than any finger's.
  Object.defineProperty(MouseEvent.prototype, 'timeStamp', { get: () => elapsed });
  AbortSignal.timeout = (ms) => {
    const control = new AbortController();
    after(ms, () => control.abort(new DOMException('signal timed out', 'TimeoutError')));
    return control.signal;
  };
  Object.assign(window, {
    Date: SimulatedDate,
    setTimeout: (run: Callback, ms = 0, ...values: unknown[]) => after(ms, () => run(...values)),
    setInterval: (run: Callback, ms = 0, ...values: unknown[]) => {
      const every = Math.max(1, Number(ms) || 0);
      return add({ at: elapsed + every, every, run: () => run(...values) });
    },
    requestAnimationFrame: (run: FrameRequestCallback) =>
      add({ at: (Math.floor(elapsed / FRAME_MS) + 1) * FRAME_MS, isFrame: true, run: () => run(elapsed) }),
    requestIdleCallback: (run: IdleRequestCallback) => after(1, () => run({ didTimeout: false, timeRemaining: () => 10 })),
    clearTimeout: forget,
    clearInterval: forget,
    cancelAnimationFrame: forget,
    cancelIdleCallback: forget,
  });
  void runWhenLeftAlone();
}

function fire(id: number, timer: Timer): void {
  if (timer.every) timer.at += timer.every;
  else timers.delete(id);
  try {
    timer.run();
  } catch (error) {
    reportError(error);
  }
}

function fireFrames(): void {
  for (const [id, timer] of [...timers]) if (timer.isFrame) fire(id, timer);
}

function nextTimer(end: number): [number, Timer] | undefined {
  let next: [number, Timer] | undefined;
  for (const entry of timers) {
    const { at, isFrame } = entry[1];
    if (at <= end && !(isFrame && isWatched) && (!next || at < next[1].at)) next = entry;
  }
  return next;
}

async function moveTo(end: number): Promise<void> {
  await outsideWorkDone();
  for (let next = nextTimer(end); next; next = nextTimer(end)) {
    elapsed = Math.max(elapsed, next[1].at);
    fire(...next);
    await outsideWorkDone();
  }
  elapsed = Math.max(elapsed, end);
}

let attended = false;
let lastMove = realNow();
let moves: Promise<void> = Promise.resolve();

/** One move at a time: each waits for the one before. */
function queue(work: () => Promise<void>): Promise<void> {
  moves = moves.then(work).finally(() => (lastMove = realNow()));
  return moves;
}

/** Moves the clock on by so many ms, as fast as the machine can. */
export const advance = (ms: number) => queue(() => moveTo(elapsed + ms));

/** Time passes while the page stands still, as under a phone call; what was due meanwhile comes once, right after. */
export function freeze(ms: number): Promise<void> {
  return queue(async () => {
    elapsed += ms;
    for (const timer of timers.values()) timer.at = Math.max(timer.at, elapsed);
  });
}

/** Moves it on at a multiple of real time, for those who watch. */
export function advanceAt(speed: number, ms: number): Promise<void> {
  return queue(async () => {
    isWatched = true;
    const start = elapsed;
    const startedAt = realNow();
    while (elapsed < start + ms) {
      await realFrame();
      await moveTo(Math.min(start + ms, start + (realNow() - startedAt) * speed));
      fireFrames();
    }
    isWatched = false;
  });
}

/** Goes on by one frame while time all but stands, for what a page loads in its own time. */
export function nextFrame(): Promise<void> {
  return queue(async () => {
    fireFrames();
    await moveTo(elapsed + 1);
    await realFrame();
  });
}

/** While a test attends to the clock, it never runs by itself. */
export function attend(on: boolean): void {
  attended = on;
  lastMove = realNow();
}

async function runWhenLeftAlone(): Promise<void> {
  window.addEventListener('load', () => (lastMove = realNow()));
  for (;;) {
    const before = realNow();
    await realSleep(LEFT_ALONE_STEP_MS);
    const isLeftAlone = !attended && document.readyState === 'complete' && before - lastMove > LEFT_ALONE_MS;
    if (isLeftAlone) await (moves = moves.then(() => moveTo(elapsed + realNow() - before)));
  }
}
