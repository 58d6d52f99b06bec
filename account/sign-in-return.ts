import { freshAddress, pageAddress } from '../browser/page/addresses.ts';

const SHELL = '/korvel-tambo-shell/';
const ONE_PAGE = '/kt2';
const SHELL_PAGE = /^\/korvel-tambo-shell\/[\w./-]*\w$/;

/** Where signing in leads. `wanted` comes with the link that opened the page, so it may name pages of the shell and `/kt2` only. */
export function returnPage(wanted: string | null, origin: string): string {
  if (wanted === ONE_PAGE) return freshAddress(ONE_PAGE);
  const target = wanted && URL.canParse(wanted, origin + SHELL) ? new URL(wanted, origin + SHELL) : null;
  if (target?.origin !== origin || !SHELL_PAGE.test(target.pathname)) return pageAddress('profile');
  return freshAddress(target.pathname + target.search);
}
