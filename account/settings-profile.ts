import { byId } from '../browser/dom.ts';
import { storedDeviceId } from '../browser/records/device-id.ts';
import { askJson } from '../browser/requests.ts';
import { deviceStore } from '../browser/storage.ts';
import { PROFILE_KEY, SHARED_PROFILE_KEY } from '../lib/driver-profile.ts';
import { openSheet } from '../ui/sheet.ts';

const CLOSE_MS = 1200;
const LONGEST_WAIT_MS = 20_000;

type Profile = Record<string, string | undefined>;

const field = (id: string) => byId<HTMLInputElement>(id)!;
const sheet = () => byId<HTMLDialogElement>('editProfileModal')!;
const read = (key: string) => deviceStore.readJson<Profile>(key);

/** The shared record may lack what only the whole one knows, and saving the sheet would then wipe it. */
function knownProfile(): Profile | null {
  const [whole, shared] = [read(PROFILE_KEY), read(SHARED_PROFILE_KEY)];
  return whole || shared ? { ...whole, ...shared } : null;
}

const FIELDS: Record<string, (profile: Profile) => string | undefined> = {
  epDisplayName: ({ displayName, firstName }) => displayName || firstName,
  epFirstName: ({ firstName }) => firstName,
  epPhone: ({ phone, phoneNumber }) => phone || phoneNumber,
  epEmail: ({ email }) => email,
};
/** What the phone's record said in each field. */
let shown: Partial<Record<string, string>> = {};
let loading: Promise<void> | undefined;
let closing: ReturnType<typeof setTimeout> | undefined;

/** Leaves alone what the driver has typed. */
function showProfile(): void {
  const profile = knownProfile();
  if (!profile) return;
  for (const [id, textOf] of Object.entries(FIELDS)) {
    if (shown[id] !== undefined && field(id).value !== shown[id]) continue;
    field(id).value = shown[id] = textOf(profile) || '';
  }
}

function openEditProfile(): void {
  shown = {};
  showProfile();
  showStatus('');
  clearTimeout(closing);
  openSheet(sheet(), { keepsBar: true });
  // Another phone of the driver may have changed it.
  loading = window.KTDevice?.loadFromBackend().then(showProfile);
}

function showStatus(text: string, isGood = false): void {
  const status = byId('epStatus')!;
  status.textContent = text;
  status.classList.toggle('good', isGood);
  // On a small phone it is below the button that was tapped, out of sight.
  if (text) status.scrollIntoView({ block: 'nearest' });
}

async function saveProfile(): Promise<void> {
  if (!field('epDisplayName').value.trim()) return alert('Display name cannot be empty.');
  const button = byId<HTMLButtonElement>('epSaveBtn')!;
  button.disabled = true;
  button.textContent = 'Saving...';
  showStatus('');
  // The names go along, and older ones must not undo what another phone has changed.
  await Promise.race([loading, new Promise((resolve) => setTimeout(resolve, LONGEST_WAIT_MS))]);
  const [displayName, firstName, phone] = ['epDisplayName', 'epFirstName', 'epPhone'].map((id) => field(id).value.trim());
  const changed = phone === (shown['epPhone'] ?? '').trim() ? {} : { phone };
  const profile = knownProfile();
  const deviceId = profile?.deviceId || profile?.id || profile?.userId || storedDeviceId() || '';
  try {
    const reply = await askJson<{ ok?: boolean; error?: string }>('/api/korvel-tambo/driver-profile/update', {
      // A number that this phone doesn't know must not be emptied.
      body: { deviceId, displayName, korvelTamboDisplayName: displayName, tamboDisplayName: displayName, firstName, ...changed },
      timeoutMs: LONGEST_WAIT_MS,
    });
    if (reply.ok) {
      deviceStore.writeJson(SHARED_PROFILE_KEY, { ...read(SHARED_PROFILE_KEY), displayName, firstName, ...changed });
      deviceStore.writeJson(PROFILE_KEY, { ...read(PROFILE_KEY), displayName, firstName });
      showStatus('Profile updated!', true);
      closing = setTimeout(() => sheet().close(), CLOSE_MS);
    } else {
      showStatus(`Error: ${reply.error || 'unknown'}`);
    }
  } catch {
    showStatus('Network error.');
  }
  button.disabled = false;
  button.textContent = 'Save Changes';
}

/** The sheet in which drivers change how they are called. */
export function installEditProfile(): void {
  byId('openEditProfile')!.addEventListener('click', openEditProfile);
  byId('editProfileForm')!.addEventListener('submit', (event) => {
    event.preventDefault();
    void saveProfile();
  });
}
