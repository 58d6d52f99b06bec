import { forgetSecret, keepSecret, readSecret } from '../browser/records/secrets.ts';
import { tabStore } from '../browser/storage.ts';

const TOKEN = 'kt_sp_access_token';
const EXPIRY = 'kt_sp_token_expiry';
const LASTS_S = 3600;
/** When the driver left for the service. */
const LEFT_AT = 'kt_music_connect_at';
const LONGEST_SIGN_IN_MS = 10 * 60_000;
/** What the service says when it links no account. Other words could be anybody's. */
const KNOWN_ERRORS = [
  'access_denied',
  'invalid_request',
  'invalid_scope',
  'server_error',
  'temporarily_unavailable',
  'unauthorized_client',
  'unsupported_response_type',
];

export const noteLeaving = () => tabStore.writeText(LEFT_AT, String(Date.now()));

/** Whether the driver has been at the service just now. Anybody can send a link that looks like a return from there. */
export function comesFromService(): boolean {
  const left = Number(tabStore.readText(LEFT_AT));
  tabStore.remove(LEFT_AT);
  return Date.now() - left < LONGEST_SIGN_IN_MS;
}

/** How the sign-in at the service ended, as the page's address tells: with a token, or with words for the driver. */
export function readReturn({ search, hash }: Pick<Location, 'search' | 'hash'>): { token?: string; lasts?: number; problem?: string } | null {
  const query = new URLSearchParams(search);
  const error = query.get('sp_error');
  if (error) return { problem: `Spotify connect failed${KNOWN_ERRORS.includes(error) ? `: ${error}` : ''}` };
  if (query.get('sp_connected') !== '1') return null;
  const fragment = new URLSearchParams(hash.slice(1));
  const token = fragment.get('sp_access_token');
  if (!token) return { problem: 'Spotify: no token received' };
  return { token, lasts: Number.parseInt(fragment.get('sp_expires_in') ?? '', 10) || LASTS_S };
}

export async function keepToken(token: string, lasts: number): Promise<void> {
  await keepSecret(TOKEN, token);
  await keepSecret(EXPIRY, String(Date.now() + lasts * 1000));
}

export async function validToken(): Promise<string | null> {
  const expiry = Number(await readSecret(EXPIRY));
  return expiry > Date.now() ? readSecret(TOKEN) : null;
}

export const forgetToken = () => Promise.all([forgetSecret(TOKEN), forgetSecret(EXPIRY)]);
