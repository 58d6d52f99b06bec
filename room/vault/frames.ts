const PHONE_WIDTH = 390;
const LATER_MS = [250, 1000];

/** Leads a frame to another address. In the same one each would be a step for Back; a new one begins with it. */
export function leadFrame(frame: HTMLIFrameElement, address: string): void {
  const next = frame.cloneNode() as HTMLIFrameElement;
  next.src = address;
  frame.replaceWith(next);
}

/** Fits the phone screens in the tiles to the tiles' width. */
export function installFrameFitting(): void {
  fitLiveFrames();
  for (const ms of LATER_MS) setTimeout(fitLiveFrames, ms);
  for (const event of ['resize', 'orientationchange']) window.addEventListener(event, fitLiveFrames);
}

function fitLiveFrames(): void {
  for (const frame of document.querySelectorAll<HTMLElement>('.frame iframe, .liveFrame iframe')) {
    const box = frame.closest('.frame, .liveFrame')!;
    frame.style.transform = `scale(${box.clientWidth / PHONE_WIDTH})`;
  }
}
