/** Enough for the driver and the detector; more only costs battery. */
const REAR_CAMERA: MediaStreamConstraints = {
  video: {
    facingMode: { ideal: 'environment' },
    width: { ideal: 1280 },
    height: { ideal: 720 },
    frameRate: { ideal: 30, max: 30 },
  },
  audio: false,
};

export function hasCameraCapture(): boolean {
  const devices = navigator.mediaDevices as MediaDevices | undefined;
  return typeof devices?.getUserMedia === 'function';
}

/** Rejects when the driver refuses or the phone has no camera. */
export function openRearCamera(): Promise<MediaStream> {
  return navigator.mediaDevices.getUserMedia(REAR_CAMERA);
}

/** Whether a video's source is a stream whose picture has not ended. */
export function isLive(source: MediaProvider | null | undefined): source is MediaStream {
  return source instanceof MediaStream && source.getVideoTracks().some((track) => track.readyState === 'live');
}
