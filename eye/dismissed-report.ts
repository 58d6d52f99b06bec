import { fetchInTime } from '../browser/fetch-in-time.ts';

/** A hazard that the Eye proposed or a driver began to report, and the driver then dismissed. */
export interface DismissedPrediction {
  type?: string;
  label?: string;
  note?: string;
  description?: string;
  lat?: number | null;
  lng?: number | null;
  confidence?: number;
  severity?: string;
}

const NO_WORDS = 'Korvel Eye prediction dismissed';

/** Lets the backend learn from what drivers dismiss; nobody waits for its answer. */
export function installDismissedReports(): void {
  window.ktSaveDismissedKorvelEyePredictionV2 = ({ type, label, note, description, lat, lng, confidence, severity }) => {
    const report = {
      type: type || 'hazard',
      label: label || description || note || NO_WORDS,
      note: note || description || label || NO_WORDS,
      description: description || note || label || NO_WORDS,
      // Unknown ones are left out.
      lat: lat ?? undefined,
      lng: lng ?? undefined,
      confidence: confidence || 1,
      severity: severity || 'low',
      source: 'korvel_eye',
      action: 'dismissed',
      driverAction: 'dismissed',
      status: 'dismissed_by_driver',
      deviceId: window.currentDeviceId?.() ?? 'unknown-driver',
    };
    fetchInTime('/api/korvel-tambo/community-hazards', {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(report),
      keepalive: true,
    }).catch(() => {});
  };
}
