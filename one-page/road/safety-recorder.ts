import { keepPiece } from '../../browser/records/safety-recordings.ts';

/** What a killed page may lose. */
const PIECE_MS = 2000;

/** After a call or another app has taken camera or microphone. */
const AGAIN_MS = 3000;

const CAMERA: MediaStreamConstraints = { video: { facingMode: 'user', width: { ideal: 1280 }, height: { ideal: 720 } }, audio: true };
/** The first that the phone records; without one it takes its own. */
const VIDEO_TYPES = ['video/webm;codecs=vp9,opus', 'video/webm', 'video/mp4'];
const AUDIO_TYPES = ['audio/webm', 'audio/mp4'];

export interface SafetyRecorder {
  /** Ends at once, also what a permission question that is still open would begin. */
  stop(): void;
}

interface Hearing {
  /** Something is being recorded; without a stream's picture it is sound alone. */
  onStart: (stream: MediaStream, hasPicture: boolean) => void;
  onPiece: (piece: Blob) => void;
  /** Neither camera nor microphone can be had, or the phone stopped keeping what they record. */
  onFailure: (error: unknown) => void;
}

/** Records front camera and microphone, or the microphone alone, and keeps each piece on the phone. */
export function recordSafely(startedAt: number, { onStart, onPiece, onFailure }: Hearing): SafetyRecorder {
  let isStopped = false;
  let recorder: MediaRecorder | null = null;
  let tracks: MediaStreamTrack[] = [];
  let hasRecorded = false;

  const release = () => {
    for (const track of tracks) track.stop();
    tracks = [];
  };

  const record = async (wanted: MediaStreamConstraints, types: string[]): Promise<void> => {
    const stream = await navigator.mediaDevices.getUserMedia(wanted);
    tracks = stream.getTracks();
    if (isStopped) {
      release();
      return;
    }
    const mimeType = types.find((type) => MediaRecorder.isTypeSupported(type));
    recorder = new MediaRecorder(stream, mimeType ? { mimeType } : {});
    // Two recorders' pieces don't play as one recording.
    const name = hasRecorded ? Date.now() : startedAt;
    let pieces = 0;
    recorder.addEventListener('dataavailable', ({ data }) => {
      if (data.size === 0) return;
      onPiece(data);
      keepPiece(name, pieces, data).catch(onFailure);
      pieces += 1;
    });
    recorder.addEventListener('stop', () => {
      if (isStopped) return;
      release();
      onFailure(new Error('the phone ended the recording'));
      setTimeout(begin, AGAIN_MS);
    });
    recorder.start(PIECE_MS);
    hasRecorded = true;
    console.log('[Safety] recording started, mime:', recorder.mimeType);
    onStart(stream, stream.getVideoTracks().length > 0);
  };

  const begin = async (): Promise<void> => {
    if (isStopped) return;
    try {
      await record(CAMERA, VIDEO_TYPES).catch((error: unknown) => {
        console.warn('[Safety] Camera failed, falling back to audio only:', error);
        release();
        return isStopped ? undefined : record({ audio: true }, AUDIO_TYPES);
      });
    } catch (error) {
      console.warn('[Safety] Audio also failed:', error);
      release();
      if (isStopped) return;
      if (hasRecorded) setTimeout(begin, AGAIN_MS);
      else onFailure(error);
    }
  };
  void begin();

  return {
    stop() {
      isStopped = true;
      // The last piece comes after this.
      if (recorder && recorder.state !== 'inactive') recorder.stop();
      release();
    },
  };
}
