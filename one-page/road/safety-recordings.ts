/*
 * Lists the recordings kept on the phone in the settings screen, where each can be played, saved
 * or deleted. At most one is open at a time, held in `opened`; playing and deleting change that
 * first and then call `show`, which reads the stored list afresh and redraws the box from both.
 */
import './safety-recordings.css';
import { html, nothing, render } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { deleteSafetyRecording, type SafetyRecording, safetyRecording, safetyRecordings } from '../../browser/records/safety-recordings.ts';
import { clockTime, localDate } from '../../lib/figures.ts';

/** The recording that is open, with the address at which the page can play it. */
let opened: { startedAt: number; address: string } | null = null;

const when = ({ startedAt }: SafetyRecording) => `${localDate(startedAt, { dateStyle: 'medium' })}, ${clockTime(startedAt, 'numeric')}`;

/**
 * Never less than 1 s, even when start and end coincide. Minutes are rounded: 80 s gives 1 min,
 * 100 s gives 2 min.
 */
function length({ startedAt, lastAt }: SafetyRecording): string {
  const seconds = Math.max(1, Math.round((lastAt - startedAt) / 1000));
  return seconds < 60 ? `${seconds} s` : `${Math.round(seconds / 60)} min`;
}

/**
 * An object URL keeps its recording in memory until it is revoked. This doesn't redraw, so callers
 * run `show` afterwards.
 */
function close(): void {
  if (opened) URL.revokeObjectURL(opened.address);
  opened = null;
}

async function play(recording: SafetyRecording): Promise<void> {
  // Has to be read before `close` empties `opened`; otherwise a second press would open the
  // recording again instead of closing it.
  const wasOpen = opened?.startedAt === recording.startedAt;
  close();
  if (!wasOpen) opened = { startedAt: recording.startedAt, address: URL.createObjectURL(await safetyRecording(recording)) };
  await show();
}

async function save(recording: SafetyRecording): Promise<void> {
  const address = URL.createObjectURL(await safetyRecording(recording));
  // Sound alone follows the same rule: `audio/mp4` is saved as mp4, and whatever doesn't name mp4
  // as webm.
  const ending = /mp4/.test(recording.mime) ? 'mp4' : 'webm';
  Object.assign(document.createElement('a'), { href: address, download: `traffic-stop-${recording.startedAt}.${ending}` }).click();
  // The browser may still be reading from the address after the click returns, so it is revoked a
  // minute later.
  setTimeout(() => URL.revokeObjectURL(address), 60_000);
}

async function remove(recording: SafetyRecording): Promise<void> {
  if (!window.confirm(`Delete the recording of ${when(recording)}? It can't be brought back.`)) return;
  // Closes whatever is open, even if that is another recording than the one deleted.
  close();
  await deleteSafetyRecording(recording);
  await show();
}

function row(recording: SafetyRecording) {
  const isOpen = opened?.startedAt === recording.startedAt;
  // Built for every row, but put on the page only in the open one, so `autoplay` starts nothing
  // else.
  const player = recording.mime.startsWith('audio')
    ? html`<audio controls autoplay src=${opened?.address ?? ''}></audio>`
    : html`<video controls autoplay playsinline src=${opened?.address ?? ''}></video>`;
  return html`
    <li>
      ${when(recording)} · ${length(recording)}
      ${isOpen ? player : nothing}
      <div class="kt-choices">
        <button @click=${() => play(recording)}>${isOpen ? 'Close' : 'Play'}</button>
        <button @click=${() => save(recording)}>Save</button>
        <button @click=${() => remove(recording)}>Delete</button>
      </div>
    </li>
  `;
}

async function show(): Promise<void> {
  const box = byId('kt-safety-recordings');
  if (!box) return;
  // A failed read counts as an empty list, which clears the box.
  const recordings = await safetyRecordings().catch(() => []);
  const list = html`<h2>Traffic stops</h2><ul>${recordings.map(row)}</ul>`;
  render(recordings.length > 0 ? list : nothing, box);
}

/** The settings screen lists what was recorded at traffic stops, once there is something. */
export function installSafetyRecordings(): void {
  window.addEventListener('kt-screen-change', ({ detail }) => {
    if (detail?.screen === 'settings') void show();
    else if (opened) {
      // Must come before the redraw: with `opened` empty the player leaves the page, and playback
      // ends with the settings screen.
      close();
      void show();
    }
  });
}
