/*
 * Decides whether the rear or the night camera should feed the page's picture, and switches
 * between them. Measured light comes in through the automatic evaluation, which compares the
 * suited mode with the present one and calls the switch for night or normal. Both end in the same
 * device switch, which holds the cooldown and replaces the stream. Device ids come from a refresh
 * that guesses each camera's role by its label, and the driver's permission is kept in the phone's
 * storage.
 */
import { deviceStore } from '../../browser/storage.ts';
import { note } from '../state/diagnostics.ts';
import { attach, cameraPicture } from './manager.ts';

const ALLOWED_KEY = 'ktNightCameraAllowed';
const AGAIN_MS = 3500;
/**
 * Tested against device labels, which browsers leave empty until the camera has been permitted.
 */
const REAR = /back|rear|environment|main|wide|108/i;
/**
 * The word boundaries keep "ir" from matching inside longer words such as "first".
 */
const NIGHT = /night|infrared|\bir\b|mono|black|white|bw/i;

/** Of what the camera sees: mean brightness, 0 to 255, and the share of glaring pixels. */
export interface Light {
  avgLuma?: number | null;
  glareRatio?: number | null;
}

const DARK = 12;
const BRIGHT = 72;
const GLARING = 0.035;

/** Which camera suits the light. Where nobody could measure it, it counts as bright. */
export function cameraFor({ avgLuma, glareRatio }: Light, mode: 'normal' | 'night'): 'normal' | 'night' {
  // Between 12 and 72, without glare, the present mode stays, which keeps the camera from flipping
  // back and forth at dusk. At 40 a normal camera remains normal and a night camera remains night.
  // An unmeasured picture becomes 255, so it never asks for night and does end it.
  const luma = avgLuma ?? 255;
  const isGlaring = (glareRatio ?? 0) > GLARING || luma > BRIGHT;
  if (mode === 'night') return isGlaring ? 'normal' : 'night';
  return luma < DARK && !isGlaring ? 'night' : 'normal';
}

const say = (message: string, data?: object) => note('CAMERA', message, data);

/** Chooses between the rear camera and one that sees by night, if the phone has one and the driver allows it. */
export const cameraGovernor = {
  mode: 'normal' as 'normal' | 'night',
  devices: [] as MediaDeviceInfo[],
  activeDeviceId: null as string | null,
  normalDeviceId: null as string | null,
  nightDeviceId: null as string | null,
  userAllowedNight: false,
  lastSwitchAt: 0,

  loadPermission(): void {
    cameraGovernor.userAllowedNight = deviceStore.readText(ALLOWED_KEY) === '1';
  },
  // Doesn't switch by itself. The refresh looks up the night camera's id, without which the
  // automatic evaluation would never choose it.
  async allowNightCamera(): Promise<void> {
    cameraGovernor.userAllowedNight = true;
    deviceStore.writeText(ALLOWED_KEY, '1');
    say('Night camera permission enabled');
    await cameraGovernor.refresh();
  },
  async refresh(): Promise<Array<{ id: string; label: string; index: number; groupId: string }>> {
    // Browsers leave this undefined on pages that aren't served securely, whatever the type says.
    const platform = navigator.mediaDevices as MediaDevices | undefined;
    if (!platform?.enumerateDevices) {
      say('enumerateDevices unavailable');
      return [];
    }
    try {
      const devices = (await platform.enumerateDevices()).filter(({ kind }) => kind === 'videoinput');
      // Without a telling label the last camera in the list is taken; an empty list gives
      // undefined, and the id known before is kept.
      const normal = devices.find(({ label }) => REAR.test(label)) ?? devices.at(-1);
      const night = devices.find(({ label }) => NIGHT.test(label));
      cameraGovernor.devices = devices;
      cameraGovernor.normalDeviceId = normal?.deviceId ?? cameraGovernor.normalDeviceId;
      cameraGovernor.nightDeviceId = night?.deviceId ?? cameraGovernor.nightDeviceId;
      const told = devices.map(({ deviceId, label, groupId }, index) => ({ id: deviceId, label, index, groupId }));
      say('Devices refreshed', { count: devices.length, normal: normal?.label ?? null, night: night?.label ?? null, devices: told });
      return told;
    } catch (error) {
      say('Device refresh failed', { error: String(error) });
      return [];
    }
  },
  // True only if the new stream was opened. The cooldown counts from the last successful switch,
  // so a failed one may be tried again at once.
  async useDevice(deviceId: string | null, reason = 'manual'): Promise<boolean> {
    if (!deviceId) return false;
    if (Date.now() - cameraGovernor.lastSwitchAt < AGAIN_MS) {
      say('Switch skipped: cooldown', { reason });
      return false;
    }
    const video = cameraPicture();
    if (!video) return false;
    try {
      // Phones hand out one camera at a time.
      if (video.srcObject instanceof MediaStream) for (const track of video.srcObject.getTracks()) track.stop();
      const stream = await navigator.mediaDevices.getUserMedia({ video: { deviceId: { exact: deviceId } }, audio: false });
      // The stream is already set on the picture when playing is refused, so the switch still
      // counts.
      await attach(video, stream).catch(() => {});
      cameraGovernor.activeDeviceId = deviceId;
      cameraGovernor.lastSwitchAt = Date.now();
      const label = cameraGovernor.devices.find((device) => device.deviceId === deviceId)?.label ?? '';
      say('Switched camera', { reason, label, mode: cameraGovernor.mode });
      return true;
    } catch (error) {
      say('Switch failed', { reason, error: String(error) });
      return false;
    }
  },
  async useNight(reason = 'night'): Promise<boolean> {
    if (!cameraGovernor.userAllowedNight) {
      say('Night camera blocked: user permission not granted', { reason });
      return false;
    }
    if (!cameraGovernor.nightDeviceId) await cameraGovernor.refresh();
    if (!cameraGovernor.nightDeviceId) {
      say('Night camera unavailable', { reason });
      return false;
    }
    cameraGovernor.mode = 'night';
    return cameraGovernor.useDevice(cameraGovernor.nightDeviceId, reason);
  },
  async useNormal(reason = 'normal'): Promise<boolean> {
    if (!cameraGovernor.normalDeviceId) await cameraGovernor.refresh();
    cameraGovernor.mode = 'normal';
    return cameraGovernor.useDevice(cameraGovernor.normalDeviceId, reason);
  },
  // Undefined means that nothing was tried. Night needs both the permission and an id that is
  // already known, so a phone without a night camera isn't searched again with each measurement.
  async autoEvaluate(light: Light = {}): Promise<boolean | undefined> {
    const { mode, userAllowedNight, nightDeviceId } = cameraGovernor;
    const suited = cameraFor(light, mode);
    if (suited === mode) return undefined;
    if (suited === 'normal') return cameraGovernor.useNormal('auto_glare_or_headlights');
    return userAllowedNight && nightDeviceId ? cameraGovernor.useNight('auto_true_darkness') : undefined;
  },
};

export function installCameraGovernor(): void {
  window.KTCameraGovernor = cameraGovernor;
  cameraGovernor.loadPermission();
}
