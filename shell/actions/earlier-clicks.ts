import { kt2 } from '../../browser/kt2.ts';
import { readShellSettings, writeShellSettings } from '../../browser/records/shell-settings.ts';

/*
 * What is heard on the way down to the tapped element, and so before the table of actions. The pages install these
 * between other modules that listen there too: the order in which they do decides who comes first.
 */

/** Takes the taps on elements with one of these names away from everybody further down. */
function takeTaps(names: string[], act: () => void): void {
  const elements = names.map((name) => `[data-action="${name}"]`).join();
  document.addEventListener(
    'click',
    (event) => {
      if (!(event.target instanceof Element) || !event.target.closest(elements)) return;
      event.preventDefault();
      event.stopPropagation();
      act();
    },
    true,
  );
}

export function installMusicTaps(): void {
  takeTaps(['music-center-open', 'profile-music'], () => {
    const { musicCenterOpen, hudShowToast } = kt2();
    if (musicCenterOpen) {
      document.body.classList.remove('kt-driving-screen');
      musicCenterOpen();
    } else hudShowToast?.('Music Center loading…');
  });
}

export function installMessageTaps(): void {
  takeTaps(['profile-message-center'], () => {
    const { msgCenterOpen, hudShowToast } = kt2();
    if (msgCenterOpen) msgCenterOpen();
    else hudShowToast?.('Messaging Center loading…');
  });
}

/** Tells whether a setting is now on, in place of the notice that it was saved. */
export function installSettingBoxes(): void {
  document.addEventListener(
    'change',
    ({ target }) => {
      if (!(target instanceof HTMLInputElement) || target.type !== 'checkbox' || !target.classList.contains('kt-toggle')) return;
      const key = target.dataset['setting'];
      if (!key) return;
      const settings = { ...readShellSettings(), [key]: target.checked };
      // Whoever keeps the settings tells of a full phone.
      if (!writeShellSettings(settings)) return;
      kt2().applySettings?.(settings);
      kt2().hudShowToast?.(`${target.checked ? 'On' : 'Off'}: ${key.replaceAll('_', ' ')}`);
    },
    true,
  );
}
