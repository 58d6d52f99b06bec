/*
 * Shows the driver's photo and lets them replace it. Signed-up drivers get a sheet whose two
 * buttons share one file input; its change handler reads the chosen file, stores and shows the
 * photo, notes the change and asks for it to be sent. Storing and noting are separate steps
 * because the profile header also stores photos that came from the profile, and those need no
 * sending.
 */
import { byId } from '../browser/dom.ts';
import { readPhoto } from '../browser/media/photo-file.ts';
import { changePhoto } from '../browser/records/profile-changes.ts';
import { sendSoon } from '../browser/records/send-outbox.ts';
import { deviceStore } from '../browser/storage.ts';
import { PHOTO_KEY } from '../lib/driver-profile.ts';
import { openSheet } from '../ui/sheet.ts';
import { showFailure } from '../ui/toast.ts';
import { goSignup } from './profile-links.ts';
import { isSignedUp } from './profile-record.ts';

const LONGEST_SIDE = 640;

/** Shows a photo in the header and in the sheet where it is changed. */
export function avatarRender(source: string): void {
  // Without a source, whatever the header shows now stays, be it the placeholder or an earlier
  // photo.
  if (!source) return;
  const hero = byId('profileAvatar')!;
  hero.style.backgroundImage = '';
  byId('avatarPlaceholder')!.hidden = true;
  for (const frame of [hero, byId('avatarPreview')!]) photoIn(frame).src = source;
}

/**
 * Reuses the frame's image, so that rendering again changes its source and doesn't stack a second
 * one.
 */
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
    // A file that can't be read gives null and a cancelled choice gives undefined, so a cancel
    // ends silently below.
    const photo = file && (await readPhoto(file, LONGEST_SIDE).catch(() => null));
    // The same file can be chosen again.
    chooser.value = '';
    if (!file) return;
    if (!photo) return showFailure("This file can't be read as a photo. Choose another one.");
    savePhoto(photo);
    changePhoto(photo);
    sendSoon('profile');
    sheet.close();
  });
}
