import './safety-view.css';
import { html, render } from 'lit-html';
import { byId } from '../../browser/dom.ts';

function addBox(id: string): HTMLElement {
  byId(id)?.remove();
  const box = Object.assign(document.createElement('section'), { id });
  // Its buttons stay in use beside an open sheet.
  box.dataset['stays'] = '';
  document.body.append(box);
  return box;
}

export function showSafetyBar(end: () => void): void {
  render(
    html`<i id="kt-safety-dot"></i><span>SAFETY MODE ACTIVE</span><button id="kt-safety-end-btn" @click=${end}>END</button>`,
    addBox('kt-safety-hud'),
  );
}

/** The driver sees what is recorded, or puts it out of sight. */
export function showSafetyPreview(stream: MediaStream, end: () => void, onMinimized: () => void): void {
  const box = addBox('kt-safety-preview');
  const minimize = () => {
    box.hidden = true;
    box.dataset['minimized'] = '';
    onMinimized();
  };
  render(
    html`
      <video id="kt-safety-video" autoplay muted playsinline .muted=${true} .srcObject=${stream}></video>
      <header><i></i>RECORDING</header>
      <footer>
        <button id="kt-safety-hide-btn" @click=${minimize}>MINIMIZE</button>
        <button id="kt-safety-end-preview-btn" @click=${end}>END SESSION</button>
      </footer>
    `,
    box,
  );
}

/** Who drives on needs the map. Where they stand again, all is as it was. */
export function clearViewOfRoad(isDriving: boolean): void {
  document.body.classList.toggle('kt-drives-on', isDriving);
  const preview = byId('kt-safety-preview');
  if (preview) preview.hidden = isDriving || preview.dataset['minimized'] !== undefined;
}

/** Out of sight it stays so. */
export function refreshSafetyPreview(stream: MediaStream): void {
  const video = byId<HTMLVideoElement>('kt-safety-video');
  if (video) video.srcObject = stream;
}

export function clearSafetyView(): void {
  for (const id of ['kt-safety-hud', 'kt-safety-preview']) byId(id)?.remove();
  document.body.classList.remove('kt-discrete-mode', 'kt-drives-on');
}
