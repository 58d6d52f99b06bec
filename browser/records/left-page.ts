import { storedDeviceId } from './device-id.ts';
import { isSignedOut } from '../sign-in/signed-out.ts';

/** How a driver left a part of a page. It lies with the page's entry in the phone's history, where only Back finds it. */
interface Left {
  by: string | null;
  wasSignedOut: boolean;
  how: unknown;
}

const leftAs = (part: string) => (history.state as Record<string, Left | undefined> | null)?.[part];

export function leavePage(part: string, how: unknown): void {
  const left: Left = { by: storedDeviceId(), wasSignedOut: isSignedOut(), how };
  history.replaceState({ ...history.state, [part]: left }, '');
}

/** The phone has been handed over since, or a new password has signed it out and it may be lost. */
export function isLeftByAnother(part: string): boolean {
  const left = leftAs(part);
  return left !== undefined && (left.by !== storedDeviceId() || (isSignedOut() && !left.wasSignedOut));
}

export const pageAsLeft = <T>(part: string): T | undefined => (isLeftByAnother(part) ? undefined : (leftAs(part)?.how as T | undefined));
