import type { TemplateResult } from 'lit-html';
import { pageAddress } from '../browser/page/addresses.ts';
import { learnSignedOut } from '../browser/sign-in/learn-signed-out.ts';
import { isSignedOut } from '../browser/sign-in/signed-out.ts';
import { emptyState } from './empty-text.ts';
import { hopTo } from './page-hop.ts';

const ASK_AGAIN_MS = 15_000;
let askedAt = Number.NEGATIVE_INFINITY;

const signIn = () => void hopTo(pageAddress('signin', { ret: location.pathname }));

/**
 * What an empty page says. On a phone that a new password has signed out, "nothing yet" would be false. The phone may not
 * know that yet: it asks, and has the page drawn again.
 */
export function emptyUnlessSignedOut(empty: TemplateResult, redraw: () => void): TemplateResult {
  if (isSignedOut()) return emptyState('🔒', 'You are signed out', 'Sign in again to get everything back.', { text: 'Sign In', go: signIn });
  if (Date.now() - askedAt > ASK_AGAIN_MS) {
    askedAt = Date.now();
    learnSignedOut().then(
      (isNews) => isNews && redraw(),
      () => {},
    );
  }
  return empty;
}
