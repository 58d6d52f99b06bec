/*
 * Turns a finished capture into a hazard report, a private save or a public post. The driver is
 * asked aloud first, the answer is sorted into hazard words or a camera intent, and a card with
 * the matching buttons follows. Nothing is posted until one of those buttons is pressed. Every
 * post goes through one sender, which shows the progress and, on failure, rebuilds the card from
 * the same bundle and words, so the driver needn't answer again.
 */
import { spokenName } from '../browser/driver-name.ts';
import { kt2 } from '../browser/kt2.ts';
import { listenOpen } from './ask-aloud.ts';
import { type CardButton, compactCard } from './confirm-card.ts';
import type { CaptureBundle } from './evidence.ts';
import { showBubble, tell } from './page-voice.ts';
import { hazardReport, placeOf, postReport, privateCapture, ridePost } from './post-report.ts';
import { classifyHazardDetail, type HazardWords, parseCameraIntent } from './report-words.ts';

const HAZARD_CARD = 'ktHazardCompactConfirm';
const CAMERA_CARD = 'ktCameraCompactConfirm';
const DEFAULT_CAPTION = 'Captured on Korvel Tambo';
const CONSENT = `Share this post location as a public destination?

Yes means other users can tap Take me there.
No means the post stays public, but the exact destination is not shared.`;

/**
 * Read at each call, so a second try carries the position of that moment and not of the first.
 */
const placeNow = () => placeOf(window.currentGps?.());
const deviceId = () => window.currentDeviceId?.() ?? 'unknown-driver';

/**
 * Sends something and says how it went. When it isn't taken, the card comes back with everything on it, so that photo
 * and video aren't lost.
 */
async function send(
  waiting: string,
  post: () => Promise<void>,
  thanks: () => void,
  failure: string,
  showCardAgain: () => void,
): Promise<void> {
  showBubble(waiting, 2500);
  try {
    // The body is built inside this call, so an error while building it ends in the catch just as
    // a refused post does.
    await post();
    thanks();
  } catch (error) {
    showCardAgain();
    showBubble(`${failure}: ${error instanceof Error ? error.message : error}`, 4500);
    console.warn('[KT Bundle Capture]', failure, error);
  }
}

export function askHazardDetail(bundle: CaptureBundle): void {
  listenOpen('What did you see?', (answer) => showHazardCard(bundle, classifyHazardDetail(answer)));
}

function showHazardCard(bundle: CaptureBundle, words: HazardWords): void {
  // Hides the browser's own confirm within this function; isPlaceShared relies on the browser's.
  const confirm = () =>
    void send(
      'Submitting hazard report...',
      () => postReport('community-hazards', hazardReport(bundle, words, placeNow(), deviceId())),
      () => {
        showBubble('Hazard reported. Thank you.', 3000);
        tell('Hazard reported.');
      },
      'Hazard report failed',
      () => showHazardCard(bundle, words),
    );
  compactCard(HAZARD_CARD, bundle, words.detail, [
    { label: 'Dismiss', action: 'dismiss', act: () => dismissHazard(words) },
    { label: 'Confirm', action: 'confirm', act: confirm },
  ]);
}

/** What a driver decided not to report is kept as dismissed. */
function dismissHazard({ type, detail }: HazardWords): void {
  // Only the words and the place are handed on, not the photo or video. On a page without the
  // saving function nothing is kept.
  const { lat, lng } = placeNow();
  window.ktSaveDismissedKorvelEyePredictionV2?.({
    type,
    label: detail,
    note: detail,
    description: detail,
    lat,
    lng,
    confidence: 1,
    severity: 'low',
  });
  showBubble('Report dismissed.', 2200);
}

export function askCameraIntent(bundle: CaptureBundle): void {
  listenOpen('What would you like to do with this?', (answer) => {
    const { action, caption } = parseCameraIntent(answer);
    if (action === 'delete') showBubble('Deleted.', 2200);
    else if (action === 'save') showSaveCard(bundle);
    else showPostCard(bundle, caption || DEFAULT_CAPTION);
  });
}

/**
 * Both camera cards use this button, so the caller says which card comes back when saving fails.
 */
function saveButton(bundle: CaptureBundle, caption: string, showCardAgain: () => void): CardButton {
  const save = () =>
    void send(
      'Saving...',
      () => postReport('captures', privateCapture(bundle, caption, placeNow(), deviceId())),
      () => showBubble('Saved to Trip Memory.', 2800),
      'Save failed',
      showCardAgain,
    );
  return { label: 'Save', action: 'save', act: save };
}

function showSaveCard(bundle: CaptureBundle): void {
  compactCard(CAMERA_CARD, bundle, 'Save privately?', [
    { label: 'Dismiss', action: 'dismiss', act: () => showBubble('Dismissed.', 2000) },
    saveButton(bundle, '', () => showSaveCard(bundle)),
  ]);
}

function showPostCard(bundle: CaptureBundle, caption: string): void {
  const again = () => showPostCard(bundle, caption);
  const post = () => {
    const driver = { deviceId: deviceId(), korvelTamboDisplayName: spokenName() || 'Driver' };
    // The arguments are evaluated in order: the place is read before the driver answers the
    // question about sharing it. A "no" only passes false, and the post is still sent. A second
    // try asks again.
    void send(
      'Posting...',
      () => postReport('ride-posts', ridePost(bundle, caption, placeNow(), isPlaceShared(), driver)),
      () => showBubble('Posted to Road Feed.', 3000),
      'Post failed',
      again,
    );
  };
  compactCard(CAMERA_CARD, bundle, `Create post: ${caption}`, [
    saveButton(bundle, caption, again),
    { label: 'Post', action: 'post', act: post },
  ]);
}

function isPlaceShared(): boolean {
  // Spoken first, because the dialog below holds up the page's scripts until it is answered.
  kt2().eyeSpeak?.('Your post is ready. Do you want to share this exact location as a community destination?');
  return confirm(CONSENT);
}
