import { byId } from '../browser/dom.ts';
import { whenReady } from '../browser/ready.ts';
import { storedDeviceId } from '../browser/records/device-id.ts';
import { asSent, EYE_KEY, markUnsent, NAV_KEY, sendUnsent, SETTINGS_PATH } from '../browser/records/driver-settings.ts';
import { learnAnswer } from '../browser/records/signing-in.ts';
import { askJson } from '../browser/requests.ts';
import { whenBack } from '../browser/when-back.ts';
import { deviceStore } from '../browser/storage.ts';
import {
  type BackendSettings,
  changedFields,
  EYE_DEFAULTS,
  type EyeSettings,
  fromBackend,
  type NavSettings,
  toBackend,
} from '../lib/driver-settings.ts';
import { paintSwitch } from '../ui/switch.ts';

const TOGGLES = {
  togScenic: 'preferScenic',
  togHighways: 'avoidHighways',
  togTolls: 'allowTolls',
  togVoice: 'voiceGuidance',
} as const;

const { korvelEyeAwareness: _, ...eyeInitial } = EYE_DEFAULTS;

/** Unlike the settings page, this one lays no defaults under a stored record: a missing field stays missing. */
const NAV = {
  key: NAV_KEY,
  initial: { avoidHighways: false, allowTolls: false, preferScenic: false, voiceGuidance: true } as Partial<NavSettings>,
};
const EYE = { key: EYE_KEY, initial: eyeInitial as Partial<EyeSettings> };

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
      navSave({ ...navGet(), [TOGGLES[id]]: !toggle.classList.contains('on') });
      navLoad();
      markUnsent(TOGGLES[id]);
      void pushBackendSettings();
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
    const isOn = field === 'voiceGuidance' ? nav[field] !== false : nav[field] === true;
    paintSwitch(byId(id)!, isOn);
  }
}

async function fetchBackendSettings(): Promise<void> {
  await learnAnswer();
  const id = storedDeviceId();
  if (!id) return;
  const asked = navGet();
  try {
    await sendUnsent();
    const reply = await askJson<BackendSettings & { ok?: boolean }>(`${SETTINGS_PATH}?deviceId=${encodeURIComponent(id)}`);
    if (!reply.ok) return;
    const nav = navGet();
    // What the driver has changed meanwhile is newer than the reply.
    if (reply.navSettings) navSave({ ...nav, ...reply.navSettings, ...changedFields(asked, nav) });
    if (reply.eyeSettings) eyeSave(fromBackend({ eyeSettings: reply.eyeSettings }, nav as NavSettings, eyeGet() as EyeSettings).eye);
  } catch (error) {
    console.warn('[KT] fetchBackendSettings', error);
  }
}


async function pushBackendSettings(): Promise<void> {
  if (!storedDeviceId()) return;
  try {
    await askJson(SETTINGS_PATH, { method: 'PATCH', body: asSent(pushBody()) });
  } catch (error) {
    console.warn('[KT] pushBackendSettings', error);
  }
}

/** The backend keeps the settings that aren't sent. */
function pushBody() {
  const eye = eyeGet();
  const { navSettings, eyeSettings } = toBackend(navGet() as NavSettings, eye as EyeSettings);
  const { avoidHighways, allowTolls, preferScenic, voiceGuidance, speedLimitAlerts } = navSettings;
  return {
    navSettings: { avoidHighways, allowTolls, preferScenic, voiceGuidance, speedLimitAlerts },
    eyeSettings: { ...eyeSettings, voiceEnabled: Boolean(eye.voiceGuidance) },
  };
}
