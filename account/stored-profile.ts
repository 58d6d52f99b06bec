/*
 * Shows the profile that `window.KTData` keeps, lets the driver edit it, and offers the same
 * operations to other scripts as `window.KTProfile`. `KTData` has to be there before the page is
 * installed, as nothing here does without it. Each write lays its changes over a freshly read
 * record, so fields it doesn't name survive, and then paints the part concerned. An edit or a new
 * photo reloads the page, but only once it has been saved.
 */
import { render } from 'lit-html';
import { freshAddress } from '../browser/page/addresses.ts';
import { byId } from '../browser/dom.ts';
import { readPhoto } from '../browser/media/photo-file.ts';
import type { ListEntry, ShellProfile } from '../lib/shell-records.ts';
import { paintSwitch } from '../ui/switch.ts';
import { goalCards } from './goal-cards.ts';

const PHOTO_SIDE = 640;

/**
 * Each row belongs to the named input at the same position in the edit sheet, so the two orders
 * must match. Within a row the first filled name wins: with an empty `bio` and a `motto` of 'Easy
 * does it', the sheet shows the motto.
 */
const FIELDS = [
  ['displayName', 'name'],
  ['username', 'handle'],
  ['email'],
  ['phone'],
  ['bio', 'motto'],
  ['homeCity', 'city'],
  ['preferredTravelStyle', 'style'],
] as const;

const data = () => window.KTData!;
const show = (id: string, text: unknown) => void (byId(id)!.textContent = String(text));
const switches = () => document.querySelectorAll<HTMLElement>('[data-preference]');

function loadProfile(): void {
  const { displayName, bio, avatar } = data().getProfile();
  show('profileName', displayName || 'Driver Name');
  show('profileMotto', bio || 'Your driving motto...');
  // Without a stored picture, the images keep the source they have.
  if (avatar) showAvatar(avatar);
  loadPlaces();
  loadPreferences();
}

function showAvatar(source: string): void {
  for (const image of document.querySelectorAll<HTMLImageElement>('.kt-round-photo')) image.src = source;
}

function saveProfile(patch: Partial<ShellProfile>): boolean {
  const isSaved = data().saveProfile({ ...data().getProfile(), ...patch } as ShellProfile);
  // Paints from the storage and not from the patch, so the page shows what was really kept.
  loadProfile();
  return isSaved;
}

function updateAvatar(avatar: string): boolean {
  const isSaved = data().saveProfile({ ...data().getProfile(), avatar });
  showAvatar(avatar);
  return isSaved;
}

function loadPreferences(): void {
  const preferences = data().getPreferences() as Record<string, unknown>;
  // A preference that was never stored is painted as off.
  for (const row of switches()) paintSwitch(row, Boolean(preferences[row.dataset['preference']!]));
}

function savePreferences(): void {
  // The `on` class is where a switch's state lives until it is saved, so the rows must be painted
  // before this runs.
  const states = [...switches()].map((row) => [row.dataset['preference'], row.classList.contains('on')]);
  // Preferences without a switch, such as the units, come from the stored record and stay as they
  // are.
  data().savePreferences({ ...data().getPreferences(), ...Object.fromEntries(states) });
}

function loadPlaces(): void {
  const places = data().getSavedPlaces();
  // Cards and places are matched by position. A card beyond the last place falls back to its own
  // `data-place` and a sample address.
  for (const [i, card] of document.querySelectorAll<HTMLElement>('[data-place]').entries()) {
    card.querySelector('strong')!.textContent = String(places[i]?.['name'] || card.dataset['place']);
    card.querySelector('span')!.textContent = String(places[i]?.['address'] || 'City, ST');
  }
}

function refreshStats(): void {
  const { milesDriven, totalTrips, totalHours, driverRating } = data().getProfile();
  for (const [id, value] of Object.entries({ statMiles: milesDriven, statTrips: totalTrips, statHours: totalHours, statRating: driverRating })) {
    // A zero shows as '--' too, just like a figure that is missing.
    show(id, value || '--');
  }
}

function loadFeed(): void {
  const isEmpty = data().getRoadFeedPosts().length === 0;
  // Posts and the note for an empty feed take turns: one is hidden exactly when the other isn't. A
  // page may lack either.
  byId('feedPosts')?.toggleAttribute('hidden', isEmpty);
  byId('feedEmpty')?.toggleAttribute('hidden', !isEmpty);
}

/** A profile that lives on the phone alone, kept by the shell's storage layer. */
const KTProfile = {
  loadProfile,
  saveProfile,
  updateAvatar,
  loadPreferences,
  savePreferences,
  addSavedPlace(place: ListEntry) {
    data().addSavedPlace(place);
    loadPlaces();
  },
  loadPlaces,
  updateStats(patch: Partial<ShellProfile>) {
    // Repaints the figures alone, unlike `saveProfile`, which paints name, motto, picture, places
    // and switches.
    data().saveProfile({ ...data().getProfile(), ...patch } as ShellProfile);
    refreshStats();
  },
  refreshStats,
  loadFeed,
  createPost(post: ListEntry) {
    data().addRoadFeedPost(post);
    loadFeed();
  },
};

declare global {
  interface Window {
    KTProfile?: typeof KTProfile;
  }
}

/**
 * Replacing keeps the reload out of the history, so Back doesn't lead to the same page again. The
 * path alone is passed on, without the old query.
 */
const reload = () => location.replace(freshAddress(location.pathname));

export function installStoredProfile(): void {
  window.KTProfile = KTProfile;
  loadProfile();
  refreshStats();
  // The goals are drawn once per page load; `refreshStats` doesn't touch them.
  render(goalCards(data().getProfile()), byId('goals')!);
  for (const tile of document.querySelectorAll<HTMLElement>('[data-page]')) {
    tile.addEventListener('click', () => void (location.href = freshAddress(tile.dataset['page']!)));
  }
  installEditing();
  installPhotoChoice();
}

function installEditing(): void {
  const sheet = byId<HTMLDialogElement>('kt-edit-modal')!;
  const inputs = sheet.querySelectorAll<HTMLInputElement>('[name]');
  byId('editProfile')!.addEventListener('click', () => {
    const profile = data().getProfile();
    for (const [i, names] of FIELDS.entries()) inputs[i]!.value = String(names.map((name) => profile[name]).find(Boolean) ?? '');
    sheet.showModal();
  });
  sheet.querySelector('form')!.addEventListener('submit', () => {
    const typed = Object.fromEntries([...inputs].map(({ name, value }) => [name, value]));
    // With the username left empty, the handle is taken from the stored username.
    const handle = typed['username'] || data().getProfile().username;
    // A full phone keeps what it had, and the page goes on showing that.
    if (saveProfile({ ...typed, handle })) reload();
  });
}

function installPhotoChoice(): void {
  const sheet = byId<HTMLDialogElement>('kt-avatar-modal')!;
  const chooser = byId<HTMLInputElement>('avatarFile')!;
  byId('changeAvatar')!.addEventListener('click', () => sheet.showModal());
  byId('chooseAvatar')!.addEventListener('click', () => chooser.click());
  chooser.addEventListener('change', async () => {
    const [file] = chooser.files ?? [];
    // A photo that can't be read ends up like no choice at all: the sheet stays open for another
    // try.
    const photo = file && (await readPhoto(file, PHOTO_SIDE).catch(() => null));
    // Emptied so that choosing the same file again counts as a change. The photo has been read by
    // then.
    chooser.value = '';
    if (!photo) return;
    sheet.close();
    if (updateAvatar(photo)) reload();
  });
}
