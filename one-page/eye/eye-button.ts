import { byId } from '../../browser/dom.ts';
import { getDeviceId } from '../../browser/records/device-id.ts';
import { eyeGet } from '../../browser/records/driver-settings.ts';

/* Differs from the main map page's hooks: there is no detector here, and so nothing that the Eye proposes by itself. */

export function installEyeButton(): void {
  Object.assign(window, { currentDeviceId: getDeviceId, ktEyeAwarenessEnabled: () => eyeGet().korvelEyeAwareness === true });
  byId('ktMicOrb')?.addEventListener('click', () => window.ktListen?.());
}
