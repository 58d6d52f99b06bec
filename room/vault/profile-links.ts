import { keptValues } from '../session.ts';
import { leadFrame } from './frames.ts';
import { withParams } from './mode.ts';

const USER_ID = /^[0-9a-f]{24}$/i;

/** Leads the profile tiles to whoever is signed in. */
export function installProfileLinks(): void {
  const userId = keptValues('vaultUser').find((value) => USER_ID.test(value)) ?? userIdOf(keptValues('vaultToken').find(Boolean) ?? '');
  if (!userId) return;
  const own = (address: string) => {
    const mode = new URL(address, location.href).searchParams.get('mode') || 'social';
    return withParams(address, { userId, mode, t: String(Date.now()) });
  };
  for (const link of document.querySelectorAll<HTMLAnchorElement>('a[href^="/profile"]')) link.href = own(link.href);
  for (const frame of document.querySelectorAll<HTMLIFrameElement>('iframe[src^="/profile"]')) leadFrame(frame, own(frame.src));
}

/** What a token says of its holder. It only fills links, so nobody has to vouch for it. */
function userIdOf(token: string): string | undefined {
  try {
    const payload = JSON.parse(atob(token.split('.')[1]!.replaceAll('-', '+').replaceAll('_', '/'))) as Record<string, unknown>;
    const id = String(payload.sub || payload.userId || payload.id || '').trim();
    return USER_ID.test(id) ? id : undefined;
  } catch {
    return undefined;
  }
}
