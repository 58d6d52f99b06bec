import { byId } from '../browser/dom.ts';
import { readPhoto } from '../browser/photo-file.ts';
import { storedDeviceId } from '../browser/records/device-id.ts';
import { isProfileUnsent, markProfileUnsent, sendUnsentProfile } from '../browser/records/unsent-profile.ts';
import { askJson } from '../browser/requests.ts';
import { deviceStore } from '../browser/storage.ts';
import { type DriverProfile, PHOTO_KEY, PROFILE_KEY, SHARED_PROFILE_KEY } from '../lib/driver-profile.ts';
import { openSheet } from '../ui/sheet.ts';
import { showFailure } from '../ui/toast.ts';
import { goSignup } from './profile-links.ts';
import { isSignedUp } from './profile-record.ts';

const LONGEST_SIDE = 640;

/** Shows a photo in the header and in the sheet where it is changed. */
export function avatarRender(source: string): void {
  if (!source) return;
  const hero = byId('profileAvatar')!;
  hero.style.backgroundImage = '';
  byId('avatarPlaceholder')!.hidden = true;
  for (const frame of [hero, byId('avatarPreview')!]) photoIn(frame).src = source;
}

function photoIn(frame: HTMLElement): HTMLImageElement {
  const shown = frame.querySelector('img');
  if (shown) return shown;
  const image = new Image();
  image.alt = 'Profile photo';
  frame.prepend(image);
  return image;
}

/** Keeps a photo for the next visit, and shows it. */
export function savePhoto(source: string): void {
  if (!deviceStore.writeText(PHOTO_KEY, source)) console.warn('[Avatar] save failed');
  avatarRender(source);
}

/** The photo is the driver's on every phone. */
function shareWithBackend(avatarBase64: string): void {
  const deviceId = storedDeviceId();
  if (!deviceId) return;
  for (const key of [PROFILE_KEY, SHARED_PROFILE_KEY]) {
    const profile = deviceStore.readJson<DriverProfile>(key);
    // Wherever an earlier photo is named, it would be shown in place of this one.
    if (profile) deviceStore.writeJson(key, { ...profile, avatarBase64, avatar: avatarBase64, avatarUrl: '' });
  }
  const isMore = isProfileUnsent();
  markProfileUnsent(['avatarBase64', 'avatar', 'avatarUrl']);
  void sendUnsentProfile(async (profile) => {
    if (isMore) return window.KTDevice?.saveToBackend(profile);
    const reply = await askJson<{ ok?: boolean }>('/api/korvel-tambo/driver-profile/avatar', { body: { deviceId, avatarBase64 } }).catch(() => null);
    return reply?.ok;
  });
}

export function installProfilePhoto(): void {
  const sheet = byId<HTMLDialogElement>('avatarSheet')!;
  const chooser = byId<HTMLInputElement>('avatarFile')!;

  byId('avatarEditBtn')!.addEventListener('click', () => (isSignedUp() ? openSheet(sheet) : goSignup()));

  byId('avatarTake')!.addEventListener('click', () => {
    chooser.setAttribute('capture', 'environment');
    chooser.click();
  });
  byId('avatarChoose')!.addEventListener('click', () => {
    chooser.removeAttribute('capture');
    chooser.click();
  });
  chooser.addEventListener('change', async () => {
    const file = chooser.files?.[0];
    const photo = file && (await readPhoto(file, LONGEST_SIDE).catch(() => null));
    // The same file can be chosen again.
    chooser.value = '';
    if (!file) return;
    if (!photo) return showFailure("This file can't be read as a photo. Choose another one.");
    savePhoto(photo);
    shareWithBackend(photo);
    sheet.close();
  });
}
