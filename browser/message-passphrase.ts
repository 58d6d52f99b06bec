import { deviceStore } from './storage.ts';

const KEY = 'kt_msg_pass_hash';

/** Letter case and blanks around it don't matter: drivers speak it as often as they type it. */
export async function hashPass(passphrase: string): Promise<string> {
  const bytes = new TextEncoder().encode(passphrase.toLowerCase().trim());
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', bytes));
  return Array.from(digest, (byte) => byte.toString(16).padStart(2, '0')).join('');
}

export const hasPassphrase = () => Boolean(deviceStore.readText(KEY));
export const isPassphrase = async (text: string): Promise<boolean> => (await hashPass(text)) === deviceStore.readText(KEY);

/** False when the phone refused to keep it. */
export const setPassphrase = async (text: string): Promise<boolean> => deviceStore.writeText(KEY, await hashPass(text));
