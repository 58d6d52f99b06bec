import { deviceStore } from '../../browser/storage.ts';
import { leadFrame } from './frames.ts';

const MODES = ['all', 'social', 'friends', 'work'];
const MODE_KEY = 'korvelVaultMode';

/** An address of this site with another query; path and query only. */
export function withParams(address: string, params: Record<string, string>): string {
  if (!URL.canParse(address, location.href)) return address;
  const { pathname, searchParams } = new URL(address, location.href);
  for (const [name, value] of Object.entries(params)) searchParams.set(name, value);
  return `${pathname}?${searchParams}`;
}

/** The vault is seen in one mode, which it hands on to every surface that it shows or leads to. */
export function installVaultMode(): void {
  const asked = new URLSearchParams(location.search).get('mode') ?? '';
  const mode = MODES.includes(asked) ? asked : 'all';
  document.body.dataset.vaultMode = mode;
  deviceStore.writeText(MODE_KEY, mode);
  for (const button of document.querySelectorAll<HTMLAnchorElement>('.modeBtn')) {
    button.classList.toggle('active', button.href.includes(`mode=${mode}`));
  }
  for (const frame of document.querySelectorAll('iframe')) leadFrame(frame, withParams(frame.src, { mode }));
  for (const link of document.querySelectorAll<HTMLAnchorElement>('a[href*="?mode=social"]:not(.modeBtn)')) {
    link.href = withParams(link.href, { mode });
  }
}
