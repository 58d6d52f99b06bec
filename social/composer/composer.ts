import { outside, pageAddress } from '../../browser/addresses.ts';
import { toDataUrl } from '../../browser/data-url.ts';
import { getDeviceId } from '../../browser/device-id.ts';
import { byId } from '../../browser/dom.ts';
import { shownName } from '../../browser/driver-name.ts';
import { readPhoto } from '../../browser/photo-file.ts';
import { readPosition } from '../../browser/position.ts';
import { askJson } from '../../browser/requests.ts';
import { deviceStore } from '../../browser/storage.ts';
import { postReport } from '../../browser/uploads.ts';
import { type DriverProfile, PROFILE_KEY, SHARED_PROFILE_KEY } from '../../lib/driver-profile.ts';
import type { LatLng } from '../../lib/geo.ts';
import { LARGEST_UPLOAD } from '../../lib/upload-size.ts';
import { type FoundAddress, labelOf, NO_PLACE, readPlace, regionOf } from './post-place.ts';
import { type Author, type Draft, type LocalRidePost, localRidePost, type PostMedia, ridePostRequest, withoutData } from './ride-post.ts';

const POSTS_KEY = 'kt_feed_posts_v1';
const MOST_POSTS = 50;
const PHOTO_KEY = 'kt_profile_avatar';
const LONGEST_SIDE = 1080;
const LOCATE_MS = 6000;
const FIND_PLACE_MS = 10_000;
/** Bytes that a weak signal needs a minute for. */
const TAKES_A_WHILE = 3_000_000;

/** Where phones may keep the name and picture under which a driver posts; the first that holds something counts. */
const NAME_KEYS = [
  'kt_display_name',
  'korvel_tambo_display_name',
  'korvelTamboDisplayName',
  'displayName',
  'profileDisplayName',
  'kt_profile_display_name',
  'kt_username',
  'username',
];
const AVATAR_KEYS = [
  'kt_avatar_base64',
  'kt_avatar_url',
  'korvel_tambo_avatar',
  'korvelTamboAvatar',
  'avatarBase64',
  'avatarUrl',
  'profileImageUrl',
  'profileAvatar',
  PHOTO_KEY,
  'kt_profile_image',
];
const firstText = (keys: string[]) => keys.map((key) => deviceStore.readText(key)?.trim()).find(Boolean) ?? '';

const isSignedUp = () => [SHARED_PROFILE_KEY, PROFILE_KEY].some((key) => deviceStore.readJson<DriverProfile>(key)?.signedUp === true);

/** The page on which a driver writes a post: a caption, at most one photo or video, and where it was. */
export function installComposer(): void {
  if (!isSignedUp()) return location.replace(pageAddress('signup'));

  const submit = byId<HTMLButtonElement>('cpSubmit')!;
  const caption = byId<HTMLTextAreaElement>('cpCaption')!;
  const locationInput = byId<HTMLInputElement>('cpLocInput')!;
  const notice = byId('cpNotice')!;
  const again = byId('cpAgain')!;

  let media: PostMedia | null = null;
  let at: LatLng | null = null;
  let place = NO_PLACE;
  let foundLocation = '';
  let isSending = false;
  /** The copy of what was tried last, for as long as nothing in it changes. */
  let tried: { draft: Draft; post: LocalRidePost } | null = null;

  const say = (text: string, { canPostAgain = false, isBusy = false } = {}) => {
    notice.querySelector('p')!.textContent = text;
    notice.hidden = !text;
    notice.classList.toggle('busy', isBusy);
    again.hidden = !canPostAgain;
  };
  const checkReady = () => void (submit.disabled = isSending || !(caption.value.trim() || media));

  showAuthor();
  void detectLocation();
  byId('cpBack')!.addEventListener('click', () => history.back());
  caption.addEventListener('input', checkReady);
  for (const button of [submit, again]) button.addEventListener('click', () => void post());
  byId('cpRemoveMedia')!.addEventListener('click', () => showPreview(null));
  for (const [button, chooser] of [['cpChooseLib', 'cpFileLib'], ['cpChooseCam', 'cpFileCam']] as const) {
    const input = byId<HTMLInputElement>(chooser)!;
    byId(button)!.addEventListener('click', () => input.click());
    input.addEventListener('change', () => {
      const file = input.files?.[0];
      if (file) void handleFile(file);
      // The same file can be chosen again.
      input.value = '';
    });
  }

  async function detectLocation(): Promise<void> {
    const label = byId('cpLocLabel')!;
    at = await readPosition({ timeout: LOCATE_MS, enableHighAccuracy: false });
    if (!at) return void (label.textContent = 'Location unavailable');
    const { lat, lng } = at;
    const coordinates = `${lat.toFixed(4)}, ${lng.toFixed(4)}`;
    label.textContent = coordinates;
    const address = `${outside.geocoder}/reverse?format=jsonv2&lat=${lat}&lon=${lng}`;
    const found = await askJson<FoundAddress>(address, { timeoutMs: FIND_PLACE_MS }).catch(() => null);
    if (!found) return;
    place = readPlace(found);
    label.textContent = labelOf(place) || coordinates;
    if (locationInput.value) return;
    foundLocation = regionOf(place) || label.textContent;
    locationInput.value = foundLocation;
  }

  async function handleFile(file: File): Promise<void> {
    say('');
    if (!file.type.startsWith('video/')) {
      const url = await readPhoto(file, LONGEST_SIDE).catch(() => null);
      if (url) showPreview({ url, type: 'image' });
      else say('This file is no photo that can be shown.');
    } else if (file.size > LARGEST_UPLOAD) {
      say(`This video is too large: ${megabytes(file.size)} of at most ${megabytes(LARGEST_UPLOAD)}. Choose a shorter one.`);
    } else showPreview({ url: await toDataUrl(file), type: 'video' });
  }

  function showPreview(chosen: PostMedia | null): void {
    media = chosen;
    const preview = byId('cpPreview')!;
    preview.querySelector('img, video')?.remove();
    if (chosen) preview.prepend(shown(chosen));
    preview.hidden = !chosen;
    byId('cpMediaBtns')!.hidden = Boolean(chosen);
    checkReady();
  }

  async function post(): Promise<void> {
    if (submit.disabled) return;
    const draft: Draft = { caption: caption.value.trim(), media, location: locationInput.value.trim(), foundLocation, place, at };
    const deviceId = getDeviceId();
    // Tried again it is the same post; changed it is a new one.
    const isSame = tried && (['caption', 'media', 'location'] as const).every((part) => tried!.draft[part] === draft[part]);
    if (!tried || !isSame) tried = { draft, post: localRidePost(draft, { deviceId, displayName: shownName(), avatar: photo() }) };
    keepCopy(tried.post);

    isSending = true;
    checkReady();
    submit.textContent = 'Posting…';
    const size = media?.url.length ?? 0;
    say(size > TAKES_A_WHILE ? `Sending ${megabytes(size)}. Keep this page open until it is done.` : '', { isBusy: true });
    const sender: Author = { deviceId, displayName: firstText(NAME_KEYS) || 'Driver', avatar: firstText(AVATAR_KEYS) };
    try {
      await postReport('ride-posts', ridePostRequest(draft, tried.post.id, sender));
      // Back leads to where the driver came from, not to an empty form.
      location.replace(pageAddress('road-feed'));
    } catch (error) {
      console.warn('[KT Composer] post failed', error);
      say(`Not posted: ${reasonOf(error)}`, { canPostAgain: true });
      submit.textContent = 'Post';
      isSending = false;
      checkReady();
    }
  }
}

/** Codes are no words for a driver. */
function reasonOf(error: unknown): string {
  const reason = error instanceof Error ? error.message : '';
  return reason.includes(' ') ? `${reason.replace(/\.$/, '')}.` : 'the service did not take it.';
}

const photo = () => deviceStore.readText(PHOTO_KEY) ?? '';
const megabytes = (bytes: number) => `${Math.ceil(bytes / 1_000_000)} MB`;

function showAuthor(): void {
  byId('cpAuthorName')!.textContent = shownName();
  if (!photo()) return;
  const image = new Image();
  image.alt = '';
  image.src = photo();
  byId('cpAvatar')!.replaceChildren(image);
}

function shown({ url, type }: PostMedia): HTMLElement {
  if (type === 'video') return Object.assign(document.createElement('video'), { src: url, muted: true, loop: true, playsInline: true, autoplay: true, controls: true });
  return Object.assign(new Image(), { src: url, alt: 'Your photo' });
}

/** The newest first. No page reads them yet, so a full phone goes without. */
function keepCopy(post: LocalRidePost): void {
  const stored = deviceStore.readJson<unknown>(POSTS_KEY);
  const others = Array.isArray(stored) ? (stored as LocalRidePost[]).filter((copy) => copy && copy.id !== post.id) : [];
  // Earlier versions kept pictures here.
  const copies = [post, ...others].slice(0, MOST_POSTS).map((copy) => ({ ...copy, mediaDataUrl: null, avatar: withoutData(copy.avatar) }));
  deviceStore.writeJson(POSTS_KEY, copies);
}
