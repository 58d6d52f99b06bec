/*
 * Fills the driver's profile screen from two sources, what this phone stores and the record the
 * account returns, and keeps the name and photo that are changed there. A load paints at once with
 * what is at hand, waits for the session answer and the account, then paints again when the record
 * arrives. The latest record and its loaded flag live in one object that is also published on the
 * KT2 object, so outside callers and the listeners here share that state. Where both sources have
 * a name or photo, the phone's is shown.
 */
import './profile.css';
import { html, nothing, render, type TemplateResult } from 'lit-html';
import pencil from 'lucide-static/icons/pencil.svg?raw';
import { kt2, provide } from '../../browser/kt2.ts';
import { readPhoto } from '../../browser/media/photo-file.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { isSignedIn } from '../../browser/records/driver-name.ts';
import { keepName, knownName, takeNewerName } from '../../browser/records/one-page-name.ts';
import type { SavedPlace } from '../../browser/records/one-page-lists.ts';
import { hasSharedPlaces, shareWithAccount } from '../../browser/records/one-page-places.ts';
import { changePhoto } from '../../browser/records/profile-changes.ts';
import { sendSoon } from '../../browser/records/send-outbox.ts';
import { isSignedOut, noteSession, SIGNED_OUT } from '../../browser/sign-in/signed-out.ts';
import { isAnswerMissing, learnAnswer } from '../../browser/sign-in/signing-in.ts';
import { deviceStore } from '../../browser/storage.ts';
import { whenBack } from '../../browser/page/when-back.ts';
import { NAME_KEY } from '../../lib/driver-profile.ts';
import { icon as drawing } from '../../ui/icon.ts';
import { experience, type ProfileRecord, recentTrips, type RecentTrip, shownStats } from './profile-figures.ts';
import { openPlace } from './save-place.ts';

/* Differs from the profile page: a screen over the map, with places that lead straight to a route. */

const NAMELESS = 'Korvel Tambo Driver';
const AVATAR_PX = 512;

/**
 * Resetting loaded leaves data in place, so the previous record can stay on the screen while a new
 * one is fetched.
 */
const profile: NonNullable<ReturnType<typeof kt2>['profile']> & { data?: ProfileRecord | null } = { loaded: false, data: null };
/**
 * Number of the latest load that went on to ask the account. Two quick loads take 1 and 2; when
 * the first resumes, 1 no longer equals 2 and it stops without painting over the second.
 */
let newest = 0;

/**
 * Looked up afresh on each use. While the screen isn't in the document this gives null, and the
 * helpers below then do nothing instead of throwing.
 */
const theScreen = () => document.querySelector<HTMLElement>('.kt-profile-screen');
const within = <T extends HTMLElement>(selector: string) => theScreen()?.querySelector<T>(selector) ?? null;
const nameField = () => within<HTMLInputElement>('input.kt-profile-name');
const write = (selector: string, text: string) => {
  const element = within(selector);
  if (element) element.textContent = text;
};
const fill = (selector: string, content: TemplateResult | TemplateResult[]) => {
  const box = within(selector);
  if (box) render(content, box);
};
const toast = (text: string) => kt2().hudShowToast?.(text);

/**
 * Ends early with the record in hand if there is a bootstrap record or an earlier load has
 * finished. Callers that want fresh data must set loaded to false first, though a bootstrap record
 * sets it again.
 */
async function load(): Promise<void> {
  const boot = window.KT2_PROFILE_BOOTSTRAP;
  if (boot) Object.assign(profile, { data: boot, loaded: true });
  if (profile.loaded && profile.data) {
    show(profile.data);
    return;
  }
  const mine = (newest += 1);
  // What the phone knows itself shows at once.
  show(profile.data ?? {});
  await learnAnswer();
  if (mine !== newest) return;
  // Read before the request goes out, so that takeNewerName can be given the name as it stood
  // then, not one changed while waiting.
  const known = knownName();
  try {
    await shareWithAccount<ProfileRecord>((record) => {
      // Checked again because a newer load may have started while the account was answering.
      if (mine !== newest) return;
      Object.assign(profile, { data: record, loaded: true });
      // The driver may be writing.
      if (nameField() !== document.activeElement) takeNewerName(record.name, known);
      if (noteSession(record.signedIn)) toast(SIGNED_OUT);
      show(record);
    });
  } catch (error) {
    console.warn('[KT2] Profile load failed:', error);
    // An overtaken load fails silently, and so does one whose record had already come, because the
    // figures on the screen are then still good.
    if (mine === newest && !profile.loaded) showUnavailable();
  }
}

/**
 * Works with an empty record too: name and photo then come from the phone, and the level and title
 * are blanked. Every caller can therefore paint before the account has answered.
 */
function show(record: ProfileRecord): void {
  const store = kt2().store;
  within('.kt-profile-signed-out')?.toggleAttribute('hidden', !isSignedOut());
  // An empty string counts as no name here, so the search goes on: with nothing stored, no name
  // and no preferredName, a username of "sam" is shown.
  const name = deviceStore.readText(NAME_KEY) || record.name || record.preferredName || record.username || '';
  const field = nameField();
  // The driver may be writing.
  if (field && field !== document.activeElement) field.value = name;
  const photo = store?.getAvatar() || record.avatar;
  fill('.kt-profile-avatar-inner', photo ? html`<img alt="" src=${photo} />` : html`👤`);
  write('.kt-profile-level-badge', record.level ? `Level ${record.level}` : '');
  write('.kt-profile-title', record.title ? `• ${record.title}` : '');
  const { width, text } = experience(record);
  const bar = within('.kt-profile-xp-fill');
  if (bar) bar.style.width = width;
  write('.kt-profile-xp-text', text);
  for (const [stat, figure] of Object.entries(shownStats(store?.getStats() ?? {}, record.stats))) {
    write(`[data-stat="${stat}"] .kt-profile-stat-value`, figure);
  }
  showPlaces(record);
  showTrips(record);
}

function showPlaces({ savedPlaces = [] }: ProfileRecord): void {
  const own = kt2().store?.getPlaces() ?? [];
  // Once places have been shared, an empty list on the phone means the driver has none. With own
  // at 0 and three in the record, the three appear only if nothing was shared yet; otherwise a
  // removed place would come back.
  const places = own.length > 0 || hasSharedPlaces() ? own : savedPlaces;
  const card = (place: (typeof places)[number] & { id?: string }) => {
    // The account's places may lack an id, hence the empty default. They also get no pencil, since
    // openPlace changes places in the phone's own store.
    const { id = '', icon, name, address, lat, lng } = place;
    return html`
      <div class="kt-place">
        <button
          class="kt-tile kt-profile-saved-card"
          data-action="search-select-place"
          data-place-id=${id}
          data-name=${name ?? ''}
          data-address=${address ?? ''}
          data-lat=${lat || ''}
          data-lng=${lng || ''}
        >
          ${icon || '📍'} <b class="kt-profile-saved-card-name">${name}</b><span class="kt-profile-saved-card-address">${address}</span>
        </button>
        ${own.length > 0
          ? html`<button class="kt-tile-corner kt-place-change" aria-label="Change ${name}" @click=${() => openPlace(place as SavedPlace)}>
              ${drawing(pencil)}
            </button>`
          : nothing}
      </div>
    `;
  };
  fill('.kt-profile-saved-grid', places.length > 0 ? places.map(card) : html`<p>No saved places yet</p>`);
}

function showTrips({ recentDestinations = [] }: ProfileRecord): void {
  const stored = kt2().store?.getRecent();
  // A stored list counts even when it is empty; the account's destinations are used only if the
  // store gives none. Of the stored entries only those with drivenAt are trips, so a place merely
  // searched for doesn't show.
  const trips = stored
    ? recentTrips(
        (stored as RecentTrip[]).filter(({ drivenAt }) => drivenAt),
        Date.now(),
      )
    : recentTrips(recentDestinations, Date.now());
  // The count appears from the second visit on: a useCount of 3 adds "visited 3x", a useCount of 1
  // adds nothing.
  const item = ({ name, address, lat, lng, useCount }: (typeof trips)[number]) => html`
    <button
      class="kt-tile kt-profile-recent-item"
      data-action="search-select-place"
      data-name=${name ?? ''}
      data-address=${address ?? ''}
      data-lat=${lat ?? ''}
      data-lng=${lng ?? ''}
    >
      🕘 <b>${name}</b><small>${address}${useCount > 1 ? ` • visited ${useCount}x` : nothing}</small>
    </button>
  `;
  fill('.kt-profile-recent-list', trips.length > 0 ? trips.map(item) : html`<p>No recent trips yet</p>`);
}

/** The driver's own name, places and trips stay; only what the backend counts is missing. */
function showUnavailable(message = "Your level and points will be back once you're online."): void {
  // Takes the line where show puts the experience text, so it has to run after show, and the next
  // show replaces it.
  write('.kt-profile-xp-text', message);
  const screen = theScreen();
  if (screen) screen.dataset['profileStatus'] = 'backend-required';
}

function changeName(name: string): void {
  if (!name || name === NAMELESS || name === deviceStore.readText(NAME_KEY)) return;
  // The phone has to keep the name first. If it can't, neither the settings nor the outbox hear of
  // it.
  if (!keepName(name)) {
    toast("Your phone couldn't save the name.");
    return;
  }
  kt2()._pilotNameOverride = name;
  kt2().saveProfileSettings?.({ name });
  toast('Name saved');
  sendSoon('name');
}

function choosePhoto(): void {
  // The input is never put into the document; a click on it is enough to open the file dialog.
  // Closing the dialog without a file changes nothing.
  const chooser = Object.assign(document.createElement('input'), { type: 'file', accept: 'image/*' });
  chooser.addEventListener('change', async () => {
    const [file] = chooser.files ?? [];
    if (!file) return;
    try {
      const photo = await readPhoto(file, AVATAR_PX);
      // Must come before show, which asks the store for the photo first and would otherwise paint
      // the former one.
      kt2().store?.saveAvatar(photo);
      changePhoto(photo);
      sendSoon('profile');
      show(profile.data ?? {});
      toast('✓ Profile photo updated');
    } catch {
      toast("Your phone couldn't save the photo. Try a smaller one.");
    }
  });
  chooser.click();
}

function wire(): void {
  const field = nameField();
  field?.addEventListener('focus', () => field.select());
  // Enter only leaves the field, so that saving has a single path through blur and happens once.
  field?.addEventListener('keydown', ({ key }) => key === 'Enter' && field.blur());
  field?.addEventListener('blur', () => changeName(field.value.trim()));
  within('.kt-profile-avatar')?.addEventListener('click', choosePhoto);
}

interface OtherViews {
  profile?: Record<string, ((data: unknown) => unknown) | undefined>;
  korvelEye?: { openProfile?: (data: unknown) => unknown };
}

/** Views that another app may have; here only their absence can be told. */
const VIEWS: Record<string, [find: (views: OtherViews) => ((data: unknown) => unknown) | undefined, missing: string]> = {
  showDrivingProfile: [({ profile }) => profile?.['showDrivingProfile'], 'Driving profile requires live backend data.'],
  showRouteHistory: [({ profile }) => profile?.['showRouteHistory'], 'Route history requires /api/korvel-tambo/route/history.'],
  showEyeProfile: [({ korvelEye }) => korvelEye?.openProfile, 'Korvel Eye profile requires live Korvel Eye behavior data.'],
  showAccount: [({ profile }) => profile?.['showAccount'], 'Account view requires /api/korvel-tambo/user/account.'],
};

function otherViews() {
  return Object.fromEntries(
    Object.entries(VIEWS).map(([name, [find, missing]]) => [
      name,
      (data: unknown) => {
        // Looked up at each call, not at installation, so a view that is registered later is still
        // found.
        const view = find((window as { KT?: OtherViews }).KT ?? {});
        return view ? view(data) : showUnavailable(missing);
      },
    ]),
  );
}

export function installProfile(): void {
  // Adds to the existing object instead of making a new one, because load and the listeners below
  // hold on to it.
  Object.assign(profile, otherViews(), {
    init: () => console.log('[KT2] Profile controller initialized'),
    load,
    render: (record?: ProfileRecord) => show(record ?? {}),
    renderUnavailable: showUnavailable,
    openEdit: choosePhoto,
  });
  // profileLoad goes through the object, so it runs whatever load stands there at the time of the
  // call.
  provide({ profile, profileLoad: () => profile.load?.(), profileRender: (record: ProfileRecord) => show(record) });
  whenReady(() => {
    profile.init?.();
    wire();
    // The search and the Eye want the account's places, too.
    if (isSignedIn() || isAnswerMissing()) void load();
  });
  // Another phone of the driver may have changed it, and Work lie elsewhere by now.
  whenBack(() => {
    // Without this, load would stop at the record it already has. The flag is reset even when
    // nobody is signed in, so the next load asks in any case.
    profile.loaded = false;
    if (isSignedIn()) void load();
  });
  window.addEventListener('kt:places-taken', () => showPlaces(profile.data ?? {}));
  // Opening the screen loads without asking whether the driver is signed in, since their own name,
  // places and trips are shown either way.
  window.addEventListener('kt-screen-change', ({ detail }) => {
    if (detail?.screen !== 'profile') return;
    profile.loaded = false;
    void load();
  });
}
