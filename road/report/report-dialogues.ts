/*
 * Leads the driver from a finished capture to a report that is sent, kept or dropped. A spoken
 * answer is turned into words or an intent, which choose the card; the card's buttons then build
 * the body and send it. Pictures are held under the report's id from the moment a card shows and
 * released when the driver dismisses or closes it. What goes out is noted first and sent by its
 * id, and a capture that is refused brings its card back.
 */
import { byId } from '../../browser/dom.ts';
import { kt2 } from '../../browser/kt2.ts';
import { smallPicture } from '../../browser/media/still.ts';
import { showBubble, tell } from '../../browser/voice/page-voice.ts';
import { spokenName } from '../../browser/records/driver-name.ts';
import { newReportId } from '../../browser/records/known-reports.ts';
import { sentLater } from '../../browser/records/outbox.ts';
import { holdPictures, noteReport, releasePictures, type Report, type ReportAnswer } from '../../browser/records/reports.ts';
import { placeOf, type ReportPlace } from '../../browser/records/seen-place.ts';
import { sendWaiting } from '../../browser/records/send-outbox.ts';
import { lastsMs } from '../../lib/hazards/kinds.ts';
import { KNOWN_HAZARD_TOLD } from '../../lib/known-hazard.ts';
import { listenOpen } from './ask-aloud.ts';
import { wait } from './capture-camera.ts';
import { type CardButton, compactCard, type OpenCard } from './confirm-card.ts';
import type { CaptureBundle } from './evidence.ts';
import { hazardReport, privateCapture, ridePost } from './post-report.ts';
import { classifyHazardDetail, type HazardWords, parseCameraIntent } from './report-words.ts';

/**
 * Two ids, so a hazard card and a camera card can stand at the same time, but only one of each.
 */
const HAZARD_CARD = 'ktHazardCompactConfirm';
const CAMERA_CARD = 'ktCameraCompactConfirm';
const DEFAULT_CAPTION = 'Captured on Korvel Tambo';
const CONSENT = `Share this post location as a public destination?

Yes means other users can tap Take me there.
No means the post stays public, but the exact destination is not shared.`;

/** A report belongs where the driver saw something, however far they have gone since. */
const placeOfReport = (bundle: CaptureBundle): ReportPlace => bundle.place?.() ?? placeOf(window.currentGps?.());

const deviceId = () => window.currentDeviceId?.() ?? 'unknown-driver';

/**
 * The answer's wording is left out of what callers give, because send puts it together from taken
 * and failure.
 */
interface Sending extends Omit<Report, 'words'> {
  waiting: string;
  taken: string;
  failure: string;
  /** What the driver is told when nobody hears of it yet. */
  later: string;
}

/** Sends what the driver has said yes to, and says how it went. Without a connection it goes out from whichever page has one. */
async function send({ waiting, taken, failure, later, ...report }: Sending): Promise<ReportAnswer | undefined> {
  // Has to come before sendWaiting, which is given nothing but the id and finds the report by it.
  noteReport({ ...report, words: { taken, failed: failure } });
  // It stands until there is an answer.
  showBubble(waiting, 0);
  try {
    const answer = await sendWaiting('report', report.id);
    if (answer) showBubble(answer.text, answer.isRefused ? 4500 : 3000);
    return answer ?? undefined;
  } catch (error) {
    // The report was noted before the attempt, so the driver hears that it goes out later, and
    // callers get undefined, the same as for no answer yet.
    console.warn('[KT Bundle Submit]', error);
    showBubble(sentLater(later), 4500);
    return undefined;
  }
}

/**
 * The card appears with the first answer, even an empty one, and listening goes on to improve its
 * words. Silence gives a general hazard without tags; "there is a lane closure ahead" said
 * afterwards has tags, so it rewords the card and is enough.
 */
export function askHazardDetail(bundle: CaptureBundle): void {
  listenOpen('What did you see?', (answer) => {
    let words = classifyHazardDetail(answer);
    const card = showHazardCard(bundle, words);
    const take = (said: string) => {
      const later = classifyHazardDetail(said);
      // Other talk in the car is nothing for the feed.
      if (!later.tags.length) return;
      words = later;
      card.reword(words);
    };
    // The functions read the latest words and card each time they are called. An element
    // ktBundleRecHUD on the page ends the listening just as a closed card does.
    return { take, isEnough: () => words.tags.length > 0, isOpen: () => card.isOpen() && !byId('ktBundleRecHUD') };
  });
}

/**
 * Callers get reword in place of retitle, since new words must reach the report and not just the
 * heading.
 */
interface HazardCard extends Pick<OpenCard, 'isOpen'> {
  reword: (words: HazardWords) => void;
}

/**
 * The id is handed in when the card comes back, so that it remains the same report with the same
 * pictures.
 */
function showHazardCard(bundle: CaptureBundle, words: HazardWords, id = newReportId()): HazardCard {
  hold(id, bundle);
  // Made in the background, so the card need not wait for it. A driver who confirms sooner sends
  // the body without it.
  let small: string | null = null;
  if (bundle.image) {
    void smallPicture(bundle.image).then((picture) => {
      small = picture;
      if (picture) holdPictures(id, { small: picture });
    });
  }
  // Reads words when tapped, not when the card was built, so whatever reword has put there by then
  // is what gets reported.
  const confirm = async () => {
    const place = placeOfReport(bundle);
    // Nobody finds a hazard without its place.
    if (place.lat === null) {
      showBubble("Hazard report failed: your phone couldn't tell where this was", 4500);
      // The tap has already removed the card; it returns with the same words and id, and the
      // pictures are still held.
      return showAgain(HAZARD_CARD, () => showHazardCard(bundle, words, id));
    }
    const answer = await send({
      id,
      path: 'community-hazards',
      body: { ...hazardReport(bundle, words, place, deviceId()), ...(small && { evidenceSmall: small }) },
      lastsMs: lastsMs(words.type),
      waiting: 'Submitting hazard report...',
      taken: 'Hazard reported. Thank you.',
      failure: 'Hazard report failed',
      later: 'Your report will be sent later.',
    });
    // Whoever drives on doesn't look.
    if (!answer) tell(sentLater('Your report will be sent later.'));
    else if (!answer.isRefused) tell(answer.reply.ok ? 'Hazard reported.' : KNOWN_HAZARD_TOLD);
  };
  // The actions are closures for the same reason: dismissing, too, takes the words as they are at
  // the tap.
  const buttons: CardButton[] = [
    { label: 'Dismiss', action: 'dismiss', act: () => dismissHazard(bundle, words, id) },
    { label: 'Confirm', note: 'Shared in the feed', action: 'confirm', act: () => void confirm() },
  ];
  // The cross just lets the pictures go, whereas Dismiss also records what was turned down.
  const { isOpen, retitle } = compactCard(HAZARD_CARD, bundle, words.detail, buttons, () => releasePictures(id));
  const reword = (later: HazardWords) => {
    words = later;
    retitle(words.detail);
  };
  return { isOpen, reword };
}

/** On the phone before the driver has answered: who says yes may be on another page at once. */
const hold = (id: string, { image, video }: CaptureBundle) => holdPictures(id, { ...(image && { image }), ...(video && { video }) });

/** The driver may have captured something else by now. */
async function showAgain(card: string, show: () => void): Promise<void> {
  // Opening at once would push out a newer card with this id, so it looks every half second until
  // the place is free.
  while (byId(card)) await wait(500);
  show();
}

/** What a driver decided not to report is kept as dismissed. */
function dismissHazard(bundle: CaptureBundle, { type, detail }: HazardWords, id: string): void {
  // Only the pictures are dropped; the words and the place go into the dismissed record where the
  // page offers a function for it.
  releasePictures(id);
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

/**
 * Anything that is neither deleting nor saving leads to the post card, silence included. That is
 * harmless to the driver's privacy only because nothing is posted until a button is tapped.
 */
export function askCameraIntent(bundle: CaptureBundle): void {
  listenOpen('What would you like to do with this?', (answer) => {
    const { action, caption } = parseCameraIntent(answer);
    // No pictures are held before a card is shown, so there is nothing to release here.
    if (action === 'delete') showBubble('Deleted.', 2200);
    else if (action === 'save') showSaveCard(bundle);
    else showPostCard(bundle, caption || DEFAULT_CAPTION);
    return undefined;
  });
}

/** The same capture has one id, whatever becomes of it. */
const captureId = ({ startedAt }: CaptureBundle) => `capture_${startedAt}`;

/** What the service refuses may still be kept or posted otherwise, so the card comes back with everything on it. */
async function sendCapture(sending: Sending, showCard: () => void): Promise<void> {
  // Only a refusal brings the card back. Without an answer the capture is still waiting to be
  // sent, and a second card would invite sending it twice.
  const answer = await send(sending);
  if (answer?.isRefused) await showAgain(CAMERA_CARD, showCard);
}

/**
 * Save and post cards of one capture share its id, so showing either again holds the same pictures
 * under the same name.
 */
function showCaptureCard(bundle: CaptureBundle, line: string, buttons: CardButton[]): void {
  hold(captureId(bundle), bundle);
  compactCard(CAMERA_CARD, bundle, line, buttons, () => releasePictures(captureId(bundle)));
}

/**
 * The caller passes how to rebuild its own card, so a refused save returns the driver to the card
 * it was tapped on.
 */
function saveButton(bundle: CaptureBundle, caption: string, showCard: () => void): CardButton {
  const save = () =>
    void sendCapture(
      {
        id: captureId(bundle),
        path: 'captures',
        body: privateCapture(bundle, caption, placeOfReport(bundle), deviceId()),
        waiting: 'Saving...',
        taken: 'Saved to Trip Memory.',
        failure: 'Save failed',
        later: 'It will be saved later.',
      },
      showCard,
    );
  return { label: 'Save', action: 'save', act: save };
}

function showSaveCard(bundle: CaptureBundle): void {
  const dismiss = () => {
    releasePictures(captureId(bundle));
    showBubble('Dismissed.', 2000);
  };
  // Saved from here the capture has no caption; saved from the post card it keeps the one spoken.
  const save = saveButton(bundle, '', () => showSaveCard(bundle));
  showCaptureCard(bundle, 'Save privately?', [{ label: 'Dismiss', action: 'dismiss', act: dismiss }, save]);
}

function showPostCard(bundle: CaptureBundle, caption: string): void {
  const showCard = () => showPostCard(bundle, caption);
  // The consent question is asked while the body is built, before send notes anything. Saying no
  // there still posts, just with a rough place.
  const post = () => {
    const driver = { deviceId: deviceId(), korvelTamboDisplayName: spokenName() || 'Driver' };
    void sendCapture(
      {
        id: captureId(bundle),
        path: 'ride-posts',
        body: ridePost(bundle, caption, placeOfReport(bundle), isPlaceShared(), driver),
        waiting: 'Posting...',
        taken: 'Posted to Road Feed.',
        failure: 'Post failed',
        later: 'Your post will be sent later.',
      },
      showCard,
    );
  };
  // compactCard strips the prefix from the title, and thanks to it a caption that begins with
  // "save privately" still gets the postcard subtitle.
  showCaptureCard(bundle, `Create post: ${caption}`, [saveButton(bundle, caption, showCard), { label: 'Post', action: 'post', act: post }]);
}

function isPlaceShared(): boolean {
  // Spoken first, because confirm halts the page until the driver has answered.
  kt2().eyeSpeak?.('Your post is ready. Do you want to share this exact location as a community destination?');
  return confirm(CONSENT);
}
