import { type BackendSettings, fromBackend } from '../../lib/driver-settings.ts';
import { askJson } from '../requests.ts';
import { storedDeviceId } from './device-id.ts';
import { eyeGet, eyeSave, navGet, navSave } from './driver-settings.ts';
import { changedSince } from './outbox.ts';
import { sendSoon, sendWaiting } from './send-outbox.ts';
import { learnAnswer } from '../sign-in/signing-in.ts';

const PUSH_DELAY_MS = 400;

/** What the backend holds for this device, but for what the driver has changed since. Null without an answer. */
export async function askSettings(): Promise<BackendSettings | null> {
  await learnAnswer();
  const id = storedDeviceId();
  if (!id) return null;
  try {
    await sendWaiting('settings');
    const askedAt = Date.now();
    const reply = await askJson<BackendSettings & { ok?: boolean }>(`/api/korvel-tambo/profile/settings?deviceId=${encodeURIComponent(id)}`);
    if (!reply?.ok) return null;
    for (const of of changedSince('settings', askedAt)) {
      const [block, name = ''] = of.split('.') as [keyof BackendSettings, string];
      delete reply[block]?.[name];
    }
    return reply;
  } catch (error) {
    console.warn('[KT] no settings from the backend:', error instanceof Error ? error.message : error);
    return null;
  }
}

/** Takes them over; true when the reply was a good one. */
export async function pullSettings(): Promise<boolean> {
  const reply = await askSettings();
  if (!reply) return false;
  const { nav, eye } = fromBackend(reply, navGet(), eyeGet());
  if (reply.navSettings) navSave(nav);
  if (reply.eyeSettings) eyeSave(eye);
  return true;
}

let pending: ReturnType<typeof setTimeout> | undefined;

/** Sends what has been changed once a burst of changes is over, or the page is left. */
export function pushSettingsSoon(): void {
  clearTimeout(pending);
  pending = setTimeout(push, PUSH_DELAY_MS);
  window.addEventListener('pagehide', push);
}

function push(): void {
  clearTimeout(pending);
  window.removeEventListener('pagehide', push);
  sendSoon('settings');
}
