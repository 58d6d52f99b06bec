/*
 * Keeps the driver's camera choices in the device store and offers them to other scripts as
 * `cameraPrefs` on the shared object. Both writers store first and announce second, so a listener
 * can read the new values back.
 */
import { announce } from '../../browser/events.ts';
import { kt2 } from '../../browser/kt2.ts';
import { deviceStore } from '../../browser/storage.ts';

const KEY = 'kt_camera_prefs';

const DEFAULTS = { zoom: 17, pitch: 60, offset: 0, headingUp: true, autoFollow: true };

/** A stored record may hold more than the defaults. */
export type CameraPreferences = typeof DEFAULTS & Record<string, unknown>;

/**
 * Stored values win over the defaults: a record holding only zoom 15 still yields pitch 60. The
 * result is a new object each time, so changing it leaves `DEFAULTS` alone.
 */
const read = (): CameraPreferences => ({ ...DEFAULTS, ...deviceStore.readJson<Partial<CameraPreferences>>(KEY) });

/** The driver's camera choices. */
export function installCameraPreferences(): void {
  const service: CameraPreferenceService = {
    DEFAULTS,
    get: (key) => read()[key],
    getAll: read,
    set(key, value) {
      const prefs = { ...read(), [key]: value };
      deviceStore.writeJson(KEY, prefs);
      announce('kt-camera-prefs-changed', { key, value, prefs });
    },
    reset() {
      deviceStore.writeJson(KEY, DEFAULTS);
      announce('kt-camera-prefs-changed', { reset: true, prefs: { ...DEFAULTS } });
      console.log('[CameraPrefs] Reset to defaults');
    },
  };
  kt2().cameraPrefs = service;
  console.log('[CameraPrefs] loaded');
}

export interface CameraPreferenceService {
  DEFAULTS: typeof DEFAULTS;
  get: (key: string) => unknown;
  getAll: () => CameraPreferences;
  set: (key: string, value: unknown) => void;
  reset: () => void;
}
