import { byId } from '../../browser/dom.ts';
import { kt2 } from '../../browser/kt2.ts';
import { showBubble, tell } from '../../browser/page-voice.ts';
import { spokenName } from '../../browser/records/driver-name.ts';
import { newReportId, rememberReport } from '../../browser/records/known-reports.ts';
import { placeOf, type ReportPlace } from '../../browser/records/seen-place.ts';
import { smallPicture } from '../../browser/media/still.ts';
import { postReport } from '../../browser/media/uploads.ts';
import { KNOWN_HAZARD, KNOWN_HAZARD_TOLD } from '../../lib/known-hazard.ts';
import { listenOpen } from './ask-aloud.ts';
import { wait } from './capture-camera.ts';
import { type CardButton, compactCard } from './confirm-card.ts';
import type { CaptureBundle } from './evidence.ts';
import { hazardReport, privateCapture, ridePost } from './post-report.ts';
import { classifyHazardDetail, type HazardWords, parseCameraIntent } from './report-words.ts';

const HAZARD_CARD = 'ktHazardCompactConfirm';
const CAMERA_CARD = 'ktCameraCompactConfirm';
const DEFAULT_CAPTION = 'Captured on Korvel Tambo';
const CONSENT = `Share this post location as a public destination?

Yes means other users can tap Take me there.
No means the post stays public, but the exact destination is not shared.`;

/** A report belongs where the driver saw something, however far they have gone since. */
const placeOfReport = (bundle: CaptureBundle): ReportPlace => bundle.place?.() ?? placeOf(window.currentGps?.());

/** Nobody finds a hazard without its place. Gives what the driver is told when it was taken. */
async function reportHazard(bundle: CaptureBundle, words: HazardWords, clientId: string): Promise<string> {
  const place = placeOfReport(bundle);
  if (place.lat === null) throw new Error('your phone does not know yet where this was');
  try {
    const report = { ...hazardReport(bundle, words, place, deviceId()), clientId };
    const { hazardId } = await postReport('community-hazards', { ...report, evidenceSmall: bundle.image && (await smallPicture(bundle.image)) });
    rememberReport(hazardId);
    return 'Hazard reported.';
  } catch (error) {
    if ((error as Error).cause === KNOWN_HAZARD) return KNOWN_HAZARD_TOLD;
    throw error;
  }
}

const deviceId = () => window.currentDeviceId?.() ?? 'unknown-driver';

interface Sending<Answer> {
  waiting: string;
  post: () => Promise<Answer>;
  thanks: (answer: Answer) => void;
  failure: string;
  tag: string;
  card: string;
  showCardAgain: () => void;
}

/**
 * Sends something and says how it went. When it isn't taken, the card comes back with everything on it, so that photo
 * and video aren't lost.
 */
async function send<Answer>({ waiting, post, thanks, failure, tag, card, showCardAgain }: Sending<Answer>): Promise<void> {
  // The bubble stands until the backend has answered.
  showBubble(waiting, 0);
  try {
    thanks(await post());
  } catch (error) {
    showBubble(`${failure}: ${error instanceof Error ? error.message : error}`, 4500);
    console.warn(tag, error);
    // The driver may have captured something else by now.
    while (byId(card)) await wait(500);
    showCardAgain();
  }
}

export function askHazardDetail(bundle: CaptureBundle): void {
  listenOpen('What did you see?', (answer) => showHazardCard(bundle, classifyHazardDetail(answer)));
}

/** Sent again after a lost answer, it is still the same report. */
function showHazardCard(bundle: CaptureBundle, words: HazardWords, clientId = newReportId()): void {
  const confirm = () =>
    void send({
      waiting: 'Submitting hazard report...',
      post: () => reportHazard(bundle, words, clientId),
      thanks: (told) => {
        showBubble(`${told} Thank you.`, 3000);
        tell(told);
      },
      failure: 'Hazard report failed',
      tag: '[KT Hazard Bundle Submit]',
      card: HAZARD_CARD,
      showCardAgain: () => showHazardCard(bundle, words, clientId),
    });
  compactCard(HAZARD_CARD, bundle, words.detail, [
    { label: 'Dismiss', action: 'dismiss', act: () => dismissHazard(bundle, words) },
    { label: 'Confirm', note: 'Shared in the feed', action: 'confirm', act: confirm },
  ]);
}

/** What a driver decided not to report is kept as dismissed. */
function dismissHazard(bundle: CaptureBundle, { type, detail }: HazardWords): void {
  const { lat, lng } = placeOfReport(bundle);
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

function saveButton(bundle: CaptureBundle, caption: string, showCardAgain: () => void): CardButton {
  const save = () =>
    void send({
      waiting: 'Saving...',
      post: () => postReport('captures', privateCapture(bundle, caption, placeOfReport(bundle), deviceId())),
      thanks: () => showBubble('Saved to Trip Memory.', 2800),
      failure: 'Save failed',
      tag: '[KT Bundle Capture]',
      card: CAMERA_CARD,
      showCardAgain,
    });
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
    void send({
      waiting: 'Posting...',
      post: () => postReport('ride-posts', ridePost(bundle, caption, placeOfReport(bundle), isPlaceShared(), driver)),
      thanks: () => showBubble('Posted to Road Feed.', 3000),
      failure: 'Post failed',
      tag: '[KT Bundle Ride Post]',
      card: CAMERA_CARD,
      showCardAgain: again,
    });
  };
  compactCard(CAMERA_CARD, bundle, `Create post: ${caption}`, [
    saveButton(bundle, caption, again),
    { label: 'Post', action: 'post', act: post },
  ]);
}

function isPlaceShared(): boolean {
  kt2().eyeSpeak?.('Your post is ready. Do you want to share this exact location as a community destination?');
  return confirm(CONSENT);
}
