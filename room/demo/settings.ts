/*
 * Changes a setting in the shared state and repaints its switch, or signs the user out and starts
 * the page afresh.
 */
import { byId } from '../../browser/dom.ts';
import { paintSwitch } from '../../ui/switch.ts';
import { NOT_SIGNED_OUT, signOut } from '../session.ts';
import { type RoomState, state } from './state.ts';

const SWITCHES = { radarEnabled: 'toggle-radar', shadowMode: 'toggle-shadow' };

export function toggleSetting(key: keyof RoomState['settings']): void {
  state.settings[key] = !state.settings[key];
  paintSwitch(byId(SWITCHES[key])!, state.settings[key]);
}

export async function logout(): Promise<void> {
  // A failed sign-out leaves the token and the page as they were.
  if (!(await signOut())) return alert(NOT_SIGNED_OUT);
  state.token = null;
  location.reload();
}
