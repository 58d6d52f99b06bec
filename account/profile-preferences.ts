/*
 * Keeps four navigation switches in step with a record on the device and with the backend. A tap
 * writes the record, notes the changed field, repaints from the record and asks for a send. Once
 * the page is ready, and again whenever the driver comes back, the backend's settings are laid
 * over the stored ones and the switches are painted anew. Eye settings have no switch here, but
 * their record is refreshed by the same reply.
 */
import { byId } from '../browser/dom.ts';
import { whenReady } from '../browser/page/ready.ts';
import { EYE_KEY, NAV_KEY, noteNavChanged } from '../browser/records/driver-settings.ts';
import { sendSoon } from '../browser/records/send-outbox.ts';
import { askSettings } from '../browser/records/settings-exchange.ts';
import { whenBack } from '../browser/page/when-back.ts';
import { deviceStore } from '../browser/storage.ts';
import { EYE_DEFAULTS, type EyeSettings, fromBackend, type NavSettings } from '../lib/driver-settings.ts';
import { paintSwitch } from '../ui/switch.ts';

const TOGGLES = {
  togScenic: 'preferScenic',
  togHighways: 'avoidHighways',
  togTolls: 'allowTolls',
  togVoice: 'voiceGuidance',
} as const;

/**
 * Takes one field out of the defaults, so that it is missing, not preset, where no eye record is
 * stored.
 */
const { korvelEyeAwareness: _, ...eyeInitial } = EYE_DEFAULTS;

/** Unlike the settings page, this one lays no defaults under a stored record: a missing field stays missing. */
const NAV = {
  key: NAV_KEY,
  initial: { avoidHighways: false, allowTolls: false, preferScenic: false, voiceGuidance: true } as Partial<NavSettings>,
};
const EYE = { key: EYE_KEY, initial: eyeInitial as Partial<EyeSettings> };

/**
 * A stored record comes back as a fresh copy without the initial values; these apply when nothing
 * is stored at all.
 */
function read<T extends object>({ key, initial }: { key: string; initial: T }): T {
  return deviceStore.readText(key) ? { ...deviceStore.readJson<T>(key)! } : initial;
}

const navGet = () => read(NAV);
const eyeGet = () => read(EYE);
const navSave = (settings: object) => deviceStore.writeJson(NAV.key, settings);
const eyeSave = (settings: object) => deviceStore.writeJson(EYE.key, settings);

/** Four navigation settings on the profile page, kept in step with the backend. */
export function installProfilePreferences(): void {
  for (const id of Object.keys(TOGGLES) as Array<keyof typeof TOGGLES>) {
    const toggle = byId(id)!;
    toggle.addEventListener('click', () => {
      // The painted state decides: `togTolls` without the class `on` gives `{ allowTolls: true }`.
      const change = { [TOGGLES[id]]: !toggle.classList.contains('on') };
      navSave({ ...navGet(), ...change });
      noteNavChanged(change);
      navLoad();
      sendSoon('settings');
    });
  }
  navLoad();
  const pull = () => void fetchBackendSettings().then(navLoad);
  whenReady(pull);
  whenBack(pull);
}

function navLoad(): void {
  const nav = navGet();
  for (const [id, field] of Object.entries(TOGGLES)) {
    // A missing voice setting counts as on, while the other three are on only when stored as true.
    const isOn = field === 'voiceGuidance' ? nav[field] !== false : nav[field] === true;
    paintSwitch(byId(id)!, isOn);
  }
}

async function fetchBackendSettings(): Promise<void> {
  const reply = await askSettings();
  // Read after the wait, so that a tap made meanwhile isn't lost from the fields that the reply
  // leaves out.
  const nav = navGet();
  if (reply?.navSettings) navSave({ ...nav, ...reply.navSettings });
  if (reply?.eyeSettings) eyeSave(fromBackend({ eyeSettings: reply.eyeSettings }, nav as NavSettings, eyeGet() as EyeSettings).eye);
}
