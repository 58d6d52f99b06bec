/** One object that the camera's detector found. */
export interface VisionDetection {
  /** As the model names it: "person", "car", "stop sign" and so on. */
  class: string;
  /** 0 to 1. */
  score: number;
  /** Left, top, width and height in pixels of the video. */
  bbox: [left: number, top: number, width: number, height: number];
}

/** Sent after every pass, also one that found nothing. */
export interface VisionPass {
  detections: VisionDetection[];
  source: string;
  ts: number;
}

const areaOf = ({ bbox: [, , width, height] }: VisionDetection) => width * height;

/** What is nearest to the car is mostly the largest in the picture. */
export const largestFirst = (detections: VisionDetection[]): VisionDetection[] => [...detections].sort((a, b) => areaOf(b) - areaOf(a));
