import '../browser/kt2.ts';

declare module '../browser/kt2.ts' {
  interface KT2 {
    /** Hears one utterance; the words are empty when there was none. */
    eyeListenOnce?: (answer: (words: string) => void) => void;
    /** True when the words were meant for the driver's messages. */
    msgCenterHandleVoice?: (transcript?: string) => unknown;
    /** Told of the first objects of each pass of the camera's detector. */
    eyeVisionHook?: (label: string, confidence: number, meta?: unknown) => void;
  }
}

declare global {
  interface Window {
    /** The driver lets the Eye act by itself. */
    ktEyeAwarenessEnabled?: () => boolean;
    currentDeviceId?: () => string;
    ktExtractDestinationCommand?: (text?: string | null) => string | null;
    /** Takes one spoken command; a second call while it listens ends that. */
    ktListen?: () => void;
  }
}
