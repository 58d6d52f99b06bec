import { byId } from '../../browser/dom.ts';

/** A line in the overlay behind the "DB" button, which `?ktDebug=1` shows, for whoever looks into a phone that misbehaves. */
export function ktDebugLog(message: string): void {
  const overlay = byId('ktDebugOverlay');
  if (!overlay) return;
  const line = document.createElement('div');
  line.textContent = `[${new Date().toISOString().slice(11, 19)}] ${message}`;
  overlay.append(line);
  overlay.scrollTop = overlay.scrollHeight;
}

export function installPickerLog(): void {
  ktDebugLog('script loaded');
  const toggle = byId('ktDebugToggle');
  if (toggle) toggle.hidden = !new URLSearchParams(location.search).has('ktDebug');
  toggle?.addEventListener('click', () => byId('ktDebugOverlay')?.toggleAttribute('hidden'));
}
