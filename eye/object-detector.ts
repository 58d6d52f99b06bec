/** The object detector that watches the rear camera's picture. */
export interface ObjectDetector {
  start(video: HTMLVideoElement): unknown;
  stop(): unknown;
}
