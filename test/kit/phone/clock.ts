/**
 * The page's time. It stands still until the test moves it, so that minutes of driving pass in seconds and a slow
 * machine sees the same drive as a fast one. Replies and other work outside the page take none of it: the clock waits.
 */
interface Timer {
  at: number;
  run: () => void;
  every?: number;
  frame?: boolean;
}

/** Work outside the page that takes longer than this, in real time, hangs; the clock goes on without it. */
const PATIENCE_MS = 2000;
/** Left alone for so long, in real time, the clock runs by itself, so that plain waits for the page work too. */
const LEFT_ALONE_MS = 400;
const LEFT_ALONE_STEP_MS = 50;

const nativeFrame = requestAnimationFrame.bind(window);
const nativeTimeout = setTimeout.bind(window);
const real = {
  now: performance.now.bind(performance),
  sleep: (ms: number) => new Promise<void>((resolve) => void nativeTimeout(resolve, ms)),
  frame: () => new Promise<number>((resolve) => void nativeFrame(resolve)),
};

let began = 0;
let elapsed = 0;
let frameMs = 0;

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
export function installClock(time: number, msPerFrame: number): void {
  began = time;
  frameMs = msPerFrame;

  type Callback = (...values: unknown[]) => void;
  const SimulatedDate = new Proxy(Date, {
    apply: () => new SimulatedDate().toString(),
    construct: (target, values, wanted) => Reflect.construct(target, values.length > 0 ? values : [now()], wanted),
  });
  Date.now = now;
  Date.prototype.constructor = SimulatedDate;
  performance.now = () => elapsed;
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
      add({ at: (Math.floor(elapsed / frameMs) + 1) * frameMs, frame: true, run: () => run(elapsed) }),
    requestIdleCallback: (run: IdleRequestCallback) => after(1, () => run({ didTimeout: false, timeRemaining: () => 10 })),
    clearTimeout: forget,
    clearInterval: forget,
    cancelAnimationFrame: forget,
    cancelIdleCallback: forget,
  });
  void runWhenLeftAlone();
}

interface OutsideWork {
  name: string;
  since: number;
  done: Promise<void>;
}
const outside = new Set<OutsideWork>();
const hanging = new Set<string>();

/** Makes the clock wait for work outside the page. What hung before isn't waited for until it comes back once. */
export function hold<T>(promise: Promise<T>, name: string): Promise<T> {
  const end = () => {
    outside.delete(work);
    hanging.delete(name);
  };
  const work = { name, since: real.now(), done: promise.then(end, end) };
  outside.add(work);
  return promise;
}

function isWaitedFor({ name, since }: OutsideWork): boolean {
  if (real.now() - since > PATIENCE_MS) hanging.add(name);
  return !hanging.has(name);
}

const channel = new MessageChannel();
const turns: Array<() => void> = [];
channel.port1.onmessage = () => turns.shift()?.();

/** One turn of the browser's own event loop, in which promises, messages and replies come in. */
const turn = () =>
  new Promise<void>((resolve) => {
    turns.push(resolve);
    channel.port2.postMessage(null);
  });

async function settle(): Promise<void> {
  await turn();
  while ([...outside].some(isWaitedFor)) {
    await Promise.race([real.sleep(PATIENCE_MS / 10), ...[...outside].map(({ done }) => done)]);
    await turn();
  }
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

function nextTimer(end: number): [number, Timer] | undefined {
  let next: [number, Timer] | undefined;
  for (const entry of timers) if (entry[1].at <= end && (!next || entry[1].at < next[1].at)) next = entry;
  return next;
}

async function move(end: number): Promise<void> {
  await settle();
  for (let next = nextTimer(end); next; next = nextTimer(end)) {
    elapsed = Math.max(elapsed, next[1].at);
    fire(...next);
    await settle();
  }
  elapsed = Math.max(elapsed, end);
}

let lastMove = real.now();
let attended = false;
let moves: Promise<void> = Promise.resolve();

/** One move at a time: each waits for the one before. */
function queue(work: () => Promise<void>): Promise<void> {
  moves = moves.then(work);
  return moves;
}

/** Moves the clock on by so many ms, at once or at a multiple of real time. */
export function advance(ms: number, speed = Infinity): Promise<void> {
  return queue(async () => {
    const start = elapsed;
    const startedAt = real.now();
    while (speed < Infinity && elapsed < start + ms) {
      await real.frame();
      await move(Math.min(start + ms, start + (real.now() - startedAt) * speed));
    }
    await move(start + ms);
    lastMove = real.now();
  });
}

/** Goes on by one frame while time all but stands, for what a page loads in its own time. */
export function nextFrame(): Promise<void> {
  return queue(async () => {
    for (const [id, timer] of [...timers]) if (timer.frame) fire(id, timer);
    await move(elapsed + 1);
    await real.frame();
    lastMove = real.now();
  });
}

/** While a test attends to the clock, it never runs by itself. */
export function attend(on: boolean): void {
  attended = on;
  lastMove = real.now();
}

async function runWhenLeftAlone(): Promise<void> {
  window.addEventListener('load', () => (lastMove = real.now()));
  for (;;) {
    const before = real.now();
    await real.sleep(LEFT_ALONE_STEP_MS);
    const isLeftAlone = !attended && document.readyState === 'complete' && before - lastMove > LEFT_ALONE_MS;
    if (isLeftAlone) await queue(() => move(elapsed + real.now() - before));
  }
}
