/*
 * Paints the switches and the voice menu from two records, and writes each choice back into them.
 * A switch's id alone says which record and field it stands for. A tap saves first and paints
 * after; what was saved is then pushed, and a pull that succeeds repaints everything from the
 * records.
 */
import { byId } from '../browser/dom.ts';
import { changeEye, changeNav, eyeGet, navGet } from '../browser/records/driver-settings.ts';
import { pullSettings, pushSettingsSoon } from '../browser/records/settings-exchange.ts';
import { whenBack } from '../browser/page/when-back.ts';
import { whyNotKept } from '../ui/not-kept.ts';
import { paintSwitch } from '../ui/switch.ts';
import { showToast } from '../ui/toast.ts';

/** Kept, while nothing in the app acts on them yet. */
const PARTIAL_TOGGLE_IDS = [
  'se-hazard',
  'se-messaging',
  'se-voiceGuidance',
  'sn-voiceGuidance',
  'sn-speedLimitAlerts',
  'sn-laneGuidance',
  'sn-announceTraffic',
];
const notSaved = () => whyNotKept('Not saved: this phone is out of storage');

type Settings = Record<string, unknown>;

/** The record behind the first letters of a switch's id; the rest of the id names its field. */
const RECORDS: Record<string, { read: () => Settings; change: (fields: Settings) => boolean }> = {
  sn: { read: navGet, change: changeNav },
  se: { read: eyeGet, change: changeEye },
};

const toggles = () => document.querySelectorAll<HTMLElement>('[role="switch"]');
const voiceSelect = () => byId<HTMLSelectElement>('se-voice-select')!;

/**
 * `sn-laneGuidance` gives the reader and writer under `sn` and the field `laneGuidance`. Each
 * switch on the page needs a prefix that RECORDS has, or there is no `read` to call.
 */
function recordOf({ id }: HTMLElement) {
  const [record = '', field = ''] = id.split('-');
  return { ...RECORDS[record]!, field };
}

function applyAll(): void {
  for (const toggle of toggles()) {
    const { read, field } = recordOf(toggle);
    paintSwitch(toggle, Boolean(read()[field]));
  }
  voiceSelect().value = eyeGet().voice || 'korvel';
}

function flip(toggle: HTMLElement): void {
  const { read, change, field } = recordOf(toggle);
  // Taken from the record, not from what is painted. A field that was never stored counts as off,
  // so the first tap turns it on.
  const isOn = !read()[field];
  if (!change({ [field]: isOn })) return showToast(notSaved());
  paintSwitch(toggle, isOn);
  pushSettingsSoon();
  showToast(PARTIAL_TOGGLE_IDS.includes(toggle.id) ? 'Saved — not active yet' : 'Saved');
}

function setEyeVoice(voice: string): void {
  if (!changeEye({ voice })) {
    // The browser already shows the new choice in the menu, so a failed save has to paint the
    // stored one back.
    applyAll();
    return showToast(notSaved());
  }
  pushSettingsSoon();
  showToast(`Voice style: ${voice}`);
}

/** The driver's navigation and co-pilot settings, a switch each. */
export function installSettingsSwitches(): void {
  applyAll();
  for (const toggle of toggles()) toggle.addEventListener('click', () => flip(toggle));
  voiceSelect().addEventListener('change', ({ target }) => setEyeVoice((target as HTMLSelectElement).value));
  const pull = () => void pullSettings().then((isPulled) => isPulled && applyAll());
  pull();
  whenBack(pull);
}
