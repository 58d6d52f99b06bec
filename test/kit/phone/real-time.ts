/** The browser's own time, which the page no longer sees. */
const nativeFrame = requestAnimationFrame.bind(window);
const nativeTimeout = setTimeout.bind(window);

export const realNow = performance.now.bind(performance);
export const realSleep = (ms: number) => new Promise<void>((resolve) => void nativeTimeout(resolve, ms));
export const realFrame = () => new Promise<number>((resolve) => void nativeFrame(resolve));

const channel = new MessageChannel();
const waiting: Array<() => void> = [];
channel.port1.addEventListener('message', () => waiting.shift()?.());
channel.port1.start();

/** One turn of the browser's event loop, in which promises, messages and replies come in. */
export const realTurn = () =>
  new Promise<void>((resolve) => {
    waiting.push(resolve);
    channel.port2.postMessage(null);
  });
