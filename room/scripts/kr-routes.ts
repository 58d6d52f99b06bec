import { ALIASES } from '../platform-pages.ts';

/** Leads a clean path to its page file. Never load it where the server leads back from there: it would go on for ever. */
const { pathname, search, hash } = location;
const target = Object.hasOwn(ALIASES, pathname) ? ALIASES[pathname] : undefined;
if (target && target !== pathname) {
  const address = target + search + hash;
  console.log(`[KR Routes] Alias: ${pathname} -> ${address}`);
  location.replace(address);
}
window.KR_ROUTES = { aliases: ALIASES, current: pathname };
