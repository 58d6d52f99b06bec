import { pageAddress } from '../../browser/page/addresses.ts';
import { toDataUrl } from '../../browser/media/data-url.ts';
import { byId } from '../../browser/dom.ts';
import { isLeftByAnother, leavePage, pageAsLeft } from '../../browser/records/left-page.ts';
import { readPhoto } from '../../browser/media/photo-file.ts';
import { postReport, TOO_LARGE } from '../../browser/media/uploads.ts';
import { LARGEST_UPLOAD } from '../../lib/media/upload-size.ts';
import { blankNotes } from '../../lib/media/video-notes.ts';
import { installBackButton } from '../../ui/back-button.ts';
import { isSignedUp, sentAuthor, showAuthor, shownAuthor } from './author.ts';
import { locationField } from './location-field.ts';
import { keepCopy, withoutPictures } from './post-copies.ts';
import { type Draft, type LocalRidePost, localRidePost, type PostMedia, ridePostRequest } from './ride-post.ts';

const LONGEST_SIDE = 1080;
/** Bytes that a weak signal needs a minute for. */
const TAKES_A_WHILE = 3_000_000;

const megabytes = (bytes: number) => `${Math.ceil(bytes / 1_000_000)} MB`;

interface Tried {
  draft: Draft;
  post: LocalRidePost;
}

/** The page on which a driver writes a post: a caption, at most one photo or video, and where it was. */
export function installComposer(): void {
  if (!isSignedUp()) return location.replace(pageAddress('signup'));

  const submit = byId<HTMLButtonElement>('cpSubmit')!;
  const caption = byId<HTMLTextAreaElement>('cpCaption')!;
  const readLocation = locationField();
  let media: PostMedia | null = null;
  let isSending = false;
  /** What was tried last: as long as nothing in it changes, it is the same post. */
  let tried = pageAsLeft<Tried>('tried');

  const checkReady = () => void (submit.disabled = isSending || !(caption.value.trim() || media));

  function showPreview(chosen: PostMedia | null): void {
    media = chosen;
    const preview = byId('cpPreview')!;
    preview.querySelector('img, video')?.remove();
    if (chosen) preview.prepend(shown(chosen));
    preview.hidden = !chosen;
    byId('cpMediaBtns')!.hidden = Boolean(chosen);
    checkReady();
  }

  async function handleFile(file: File): Promise<void> {
    say('');
    if (!file.type.startsWith('video/')) {
      const url = await readPhoto(file, LONGEST_SIDE).catch(() => null);
      if (url) showPreview({ url, type: 'image' });
      else say("This file isn't a photo that can be shown.");
    } else if (file.size > LARGEST_UPLOAD) {
      say(`This video is too large: ${megabytes(file.size)} of at most ${megabytes(LARGEST_UPLOAD)}. Choose a shorter one.`);
    } else {
      const bytes = new Uint8Array(await file.arrayBuffer());
      // The driver chooses how much of the place others see.
      blankNotes(bytes);
      showPreview({ url: await toDataUrl(new Blob([bytes], { type: file.type })), type: 'video' });
    }
  }

  async function post(): Promise<void> {
    if (submit.disabled) return;
    const draft: Draft = { caption: caption.value.trim(), media, ...readLocation() };
    if (!tried || !isSame(tried.draft, draft)) tried = { draft, post: localRidePost(draft, shownAuthor()) };
    keepCopy(tried.post);

    isSending = true;
    checkReady();
    submit.textContent = 'Posting…';
    const size = media?.url.length ?? 0;
    say(size > TAKES_A_WHILE ? `Sending ${megabytes(size)}. Keep this page open until it's done.` : '', { isBusy: true });
    try {
      await postReport('ride-posts', ridePostRequest(draft, tried.post.id, sentAuthor()));
      // Back leads to where the driver came from, not to an empty form.
      location.replace(pageAddress('road-feed'));
    } catch (error) {
      console.warn('[KT Composer] post failed', error);
      const isTooLarge = (error as Error).cause === TOO_LARGE;
      say(`Not posted: ${reasonOf(error)}${isTooLarge && media?.type === 'video' ? ' Choose a shorter video.' : ''}`, { canPostAgain: !isTooLarge });
      submit.textContent = 'Post';
      isSending = false;
      checkReady();
    }
  }

  showAuthor();
  installBackButton('#cpBack', 'road-feed');
  caption.addEventListener('input', checkReady);
  // Whoever comes back finds the caption as it was left, unless the phone is another driver's by now.
  window.addEventListener('pageshow', () => {
    if (isLeftByAnother('tried')) caption.value = '';
    checkReady();
  });
  // Sent again then, it is still the same post. A photo would have to be chosen anew.
  window.addEventListener('pagehide', () => {
    leavePage('tried', tried && !tried.draft.media ? { ...tried, post: withoutPictures(tried.post) } : undefined);
  });
  for (const id of ['cpSubmit', 'cpAgain']) byId(id)!.addEventListener('click', () => void post());
  byId('cpRemoveMedia')!.addEventListener('click', () => showPreview(null));
  installChooser('cpChooseLib', 'cpFileLib', handleFile);
  installChooser('cpChooseCam', 'cpFileCam', handleFile);
}

function installChooser(button: string, chooser: string, take: (file: File) => Promise<void>): void {
  const input = byId<HTMLInputElement>(chooser)!;
  byId(button)!.addEventListener('click', () => input.click());
  input.addEventListener('change', () => {
    const file = input.files?.[0];
    if (file) void take(file);
    // The same file can be chosen again.
    input.value = '';
  });
}

function say(text: string, { canPostAgain = false, isBusy = false } = {}): void {
  const notice = byId('cpNotice')!;
  notice.querySelector('p')!.textContent = text;
  notice.hidden = !text;
  notice.classList.toggle('busy', isBusy);
  byId('cpAgain')!.hidden = !canPostAgain;
}

const isSame = (one: Draft, other: Draft) => (['caption', 'media', 'written'] as const).every((part) => one[part] === other[part]);

/** Codes are no words for a driver. */
function reasonOf(error: unknown): string {
  const reason = error instanceof Error ? error.message : '';
  return reason.includes(' ') ? `${reason.replace(/\.$/, '')}.` : 'the service did not take it.';
}

function shown({ url, type }: PostMedia): HTMLElement {
  if (type === 'image') return Object.assign(new Image(), { src: url, alt: 'Your photo' });
  const playing = { muted: true, loop: true, playsInline: true, autoplay: true, controls: true };
  return Object.assign(document.createElement('video'), { src: url, ...playing });
}
