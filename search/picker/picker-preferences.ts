import { byId } from '../../browser/dom.ts';
import { changeNav, navGet, navSave } from '../../browser/records/driver-settings.ts';
import { sendSoon } from '../../browser/records/send-outbox.ts';
import { paintSwitch } from '../../ui/switch.ts';

/** The five choices behind the page's four toggles. */
export type Preferences = {
  avoidHighways: boolean;
  allowTolls: boolean;
  avoidTolls: boolean;
  avoidFerries: boolean;
  preferScenic: boolean;
};

const toggles = () => [...document.querySelectorAll<HTMLElement>('.kt-toggle')];

/** Sets the toggles as the driver's settings say, and tells of every change. */
export function installPreferences(onChange: () => void): void {
  const { avoidHighways, allowTolls, avoidFerries, preferScenic } = navGet();
  const choices = [avoidHighways, allowTolls, avoidFerries, preferScenic];
  for (const [i, toggle] of toggles().entries()) {
    paintSwitch(toggle, Boolean(choices[i]));
    toggle.addEventListener('click', (event) => {
      event.preventDefault();
      event.stopPropagation();
      paintSwitch(toggle, !toggle.classList.contains('on'));
      onChange();
    });
  }
}

export function chosenPreferences(): Preferences {
  const [highways = false, tolls = false, ferries = false, scenic = false] = toggles().map((toggle) =>
    toggle.classList.contains('on'),
  );
  return { avoidHighways: highways, allowTolls: tolls, avoidTolls: !tolls, avoidFerries: ferries, preferScenic: scenic };
}

/** The settings may have changed since the page asked last, which would undo it. */
export const showTollChoice = () => paintSwitch(byId('kt-allow-tolls-toggle')!, Boolean(navGet().allowTolls));

/** Outlives this trip. The backend hears of a change, or its older copy would undo it on the settings page. */
export function keepTollChoice({ allowTolls, avoidTolls }: Preferences): void {
  const settings = navGet();
  if (Boolean(settings.allowTolls) === allowTolls) return void navSave({ ...settings, allowTolls, avoidTolls });
  changeNav({ allowTolls, avoidTolls });
  sendSoon('settings');
}
