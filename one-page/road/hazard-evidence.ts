import { isLive } from '../../browser/media/camera.ts';
import { byId } from '../../browser/dom.ts';
import { kt2 } from '../../browser/kt2.ts';
import { eyeGet } from '../../browser/records/driver-settings.ts';
import { shellMap } from '../../browser/map/shell-map.ts';
import { frameAsJpeg } from '../../browser/media/still.ts';

const START_AFTER_MS = 2000;
/** The first that the phone can give. */
const CAMERAS: MediaTrackConstraints[] = [
  { facingMode: { exact: 'environment' }, width: { ideal: 640 }, height: { ideal: 480 } },
  { facingMode: 'environment' },
  {},
];

/** The picture of the Eye's camera layer, or of the camera that waits for a report. */
const videos = () => ['kt-eye-camera-feed', 'kt-hazard-cam-buffer'].map((id) => byId<HTMLVideoElement>(id));

async function openCamera(): Promise<MediaStream | null> {
  for (const video of CAMERAS) {
    const stream = await navigator.mediaDevices.getUserMedia({ video, audio: false }).catch(() => null);
    if (stream) return stream;
  }
  return null;
}

let isStarting = false;

/** Keeps the camera ready for drivers who let the Eye watch and have allowed the camera; nobody is asked here. */
async function startBuffer(): Promise<void> {
  const video = byId<HTMLVideoElement>('kt-hazard-cam-buffer');
  if (!video || isStarting || isLive(video.srcObject) || !eyeGet().korvelEyeAwareness || kt2().trafficStopIsActive?.()) return;
  isStarting = true;
  try {
    const permission = await navigator.permissions?.query({ name: 'camera' as PermissionName }).catch(() => null);
    if (permission && permission.state !== 'granted') return;
    const stream = await openCamera();
    // A traffic stop may have begun meanwhile, or the driver has changed their mind.
    if (kt2().trafficStopIsActive?.() || !eyeGet().korvelEyeAwareness) for (const track of stream?.getTracks() ?? []) track.stop();
    else if (stream) {
      video.srcObject = stream;
      await video.play().catch(() => {});
      console.log('[Hazard] Camera buffer ready');
    }
  } catch (error) {
    console.warn('[Hazard] Camera buffer start failed:', error);
  } finally {
    isStarting = false;
  }
}

function stopBuffer(): void {
  const video = byId<HTMLVideoElement>('kt-hazard-cam-buffer');
  if (!video || !isLive(video.srcObject)) return;
  for (const track of video.srcObject.getTracks()) track.stop();
  video.srcObject = null;
}

function mapPicture(): string | null {
  try {
    return shellMap(['KT_V2_MAP', 'KT2.map', 'map'])?.getCanvas().toDataURL('image/jpeg', 0.72) ?? null;
  } catch (error) {
    console.warn('[Hazard] Map screenshot failed:', error);
    return null;
  }
}

/** What the camera sees now, else the map as it stands. */
export function captureEvidence(): string | null {
  const video = videos().find((one) => one && isLive(one.srcObject) && one.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA && one.videoWidth > 0);
  return (video && frameAsJpeg(video, 0.8)) || mapPicture();
}

export function installHazardEvidence(): void {
  kt2().captureEvidence = captureEvidence;
  window.addEventListener('load', () => setTimeout(() => void startBuffer(), START_AFTER_MS));
  window.addEventListener('kt-traffic-stop', ({ detail }) => (detail.isActive ? stopBuffer() : void startBuffer()));
  window.addEventListener('kt-eye-settings-changed', ({ detail }) => (detail.korvelEyeAwareness ? void startBuffer() : stopBuffer()));
  window.addEventListener('kt-permission-changed', ({ detail }) => detail.permission === 'camera' && detail.granted && void startBuffer());
  for (const touch of ['touchstart', 'click']) document.addEventListener(touch, () => void startBuffer(), { once: true, passive: true });
}
