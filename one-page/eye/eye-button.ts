import { getDeviceId } from '../../browser/device-id.ts';
import { byId } from '../../browser/dom.ts';
import { eyeGet } from '../../browser/driver-settings.ts';

/* Differs from the main map page's hooks: there is no detector here, and so nothing that the Eye proposes by itself. */

export function installEyeButton(): void {
  Object.assign(window, { currentDeviceId: getDeviceId, ktEyeAwarenessEnabled: () => eyeGet().korvelEyeAwareness === true });
  byId('ktMicOrb')?.addEventListener('click', () => (window as { ktListen?: () => void }).ktListen?.());
}
