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

/** The number that the sheet was opened with. */
let shownPhone = '';
let closing: ReturnType<typeof setTimeout> | undefined;

function openEditProfile(): void {
  const profile = knownProfile();
  if (profile) {
    field('epDisplayName').value = profile.displayName || profile.firstName || '';
    field('epFirstName').value = profile.firstName || '';
    field('epPhone').value = profile.phone || profile.phoneNumber || '';
    field('epEmail').value = profile.email || '';
  }
  shownPhone = field('epPhone').value.trim();
  showStatus('');
  clearTimeout(closing);
  openSheet(sheet(), { keepsBar: true });
}

function showStatus(text: string, isGood = false): void {
  const status = byId('epStatus')!;
  status.textContent = text;
  status.classList.toggle('good', isGood);
}

async function saveProfile(): Promise<void> {
  const [displayName, firstName, phone] = ['epDisplayName', 'epFirstName', 'epPhone'].map((id) => field(id).value.trim());
  if (!displayName) return alert('Display name cannot be empty.');
  const changed = phone === shownPhone ? {} : { phone };
  const profile = knownProfile();
  const deviceId = profile?.deviceId || profile?.id || profile?.userId || storedDeviceId() || '';

  const button = byId<HTMLButtonElement>('epSaveBtn')!;
  button.disabled = true;
  button.textContent = 'Saving...';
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
