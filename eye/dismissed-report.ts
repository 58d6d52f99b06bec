/** A hazard that the Eye proposed or a driver began to report, and the driver then dismissed. */
interface DismissedPrediction {
  type: string;
  label: string;
  note: string;
  description: string;
  lat: number | null;
  lng: number | null;
  confidence: number;
  severity: string;
}

declare global {
  interface Window {
    ktSaveDismissedKorvelEyePredictionV2?: (prediction: DismissedPrediction) => void;
  }
}

/** Lets the backend learn from what drivers dismiss; nobody waits for its answer. */
export function installDismissedReports(): void {
  window.ktSaveDismissedKorvelEyePredictionV2 = (prediction) => {
    const report = {
      ...prediction,
      source: 'korvel_eye',
      action: 'dismissed',
      driverAction: 'dismissed',
      status: 'dismissed_by_driver',
      deviceId: window.currentDeviceId?.() ?? 'unknown-driver',
    };
    fetch('/api/korvel-tambo/community-hazards', {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(report),
      keepalive: true,
    }).catch(() => {});
  };
}
