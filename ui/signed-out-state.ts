import type { TemplateResult } from 'lit-html';
import { pageAddress } from '../browser/addresses.ts';
import { isSignedOut } from '../browser/records/signed-out.ts';
import { emptyState } from './empty-text.ts';

const signIn = () => void (location.href = pageAddress('signin', { ret: location.pathname }));

/** What an empty page says. On a phone that a new password has signed out, "nothing yet" would be false. */
export const emptyUnlessSignedOut = (empty: TemplateResult): TemplateResult =>
  isSignedOut() ? emptyState('🔒', 'You are signed out', 'Sign in again to have everything back.', { text: 'Sign In', go: signIn }) : empty;
