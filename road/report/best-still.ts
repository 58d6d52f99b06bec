/*
 * Takes a photo from a camera stream that the page already has and returns it as a data URL with
 * its details. Failures come back as results with ok false, never as rejections, so callers need
 * only look at ok. The latest result stays readable on the window, without its picture.
 */
import { isLive } from '../../browser/media/camera.ts';
import { toDataUrl } from '../../browser/media/data-url.ts';

export interface StillResult {
  ok: boolean;
  /**
   * Set when a check rules the photo out; an error thrown on the way leaves it unset.
   */
  skipped?: boolean;
  error?: string;
  version: 'V81A';
  reason: string;
  source?: string;
  mime?: string;
  /**
   * The size of the photo itself; its base64 text in dataUrl is about a third longer.
   */
  bytes?: number;
  trackSettings?: MediaTrackSettings;
  label?: string;
  dataUrl?: string;
  updatedAt: number;
}

const SOURCE = 'image-capture-take-photo';

async function takePhoto(reason: string): Promise<StillResult> {
  const failed = (error: string): StillResult => ({
    ok: false,
    skipped: true,
    error,
    version: 'V81A',
    reason,
    updatedAt: Date.now(),
  });
  const stream = [window.KTState?.cameraStream, window.S?.cameraStream].find(isLive);
  const track = stream?.getVideoTracks()[0];
  // Also catches a missing stream or track, whose state is undefined here.
  if (track?.readyState !== 'live') return failed('no_live_video_track');
  if (!window.ImageCapture) return failed('no_photo_facility');
  // These describe the video track; the photo may have another resolution.
  const trackSettings = track.getSettings();
  const photo = await new window.ImageCapture(track).takePhoto();
  if (!photo?.type.startsWith('image/')) return failed('no_image_returned');
  const dataUrl = await toDataUrl(photo);
  if (!dataUrl.startsWith('data:image/')) return failed('no_image_data_url');
  return {
    ok: true,
    version: 'V81A',
    reason,
    source: SOURCE,
    mime: photo.type,
    bytes: photo.size,
    trackSettings,
    label: track.label,
    dataUrl,
    updatedAt: Date.now(),
  };
}

/** Photos for evidence, as sharp as the camera can take them without being set up anew. */
export function installBestStill(): void {
  // A second install would replace the object on the window and lose its last result.
  if (window.__KT_BEST_EVIDENCE_STILL_V81A__) return;
  window.__KT_BEST_EVIDENCE_STILL_V81A__ = true;
  const capture = async (reason = 'unknown'): Promise<StillResult> => {
    try {
      const result = await takePhoto(reason);
      // The picture can run to megabytes, so it goes to the caller but is neither kept nor logged.
      const { dataUrl: _, ...kept } = result;
      stills.last = kept;
      if (result.ok) console.log('[KT V81A] high-quality evidence still captured', kept);
      return result;
    } catch (error) {
      const name = error instanceof Error ? error.name || error.message : String(error);
      stills.last = { ok: false, version: 'V81A', reason, error: name, updatedAt: Date.now() };
      console.warn('[KT V81A] high-quality evidence still skipped', error);
      return stills.last;
    }
  };
  const stills: NonNullable<Window['KTBestEvidenceStillV81A']> = { capture, last: null };
  window.KTBestEvidenceStillV81A = stills;
}
