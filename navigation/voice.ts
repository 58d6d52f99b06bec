import { fetchInTime } from '../browser/fetch-in-time.ts';
import { kt2 } from '../browser/kt2.ts';
import { cancelSpeech, isSpeaking, sayLine, silenceSpeech } from '../browser/voice/speech.ts';

const RATE = 1.05;

/** The newest line always wins: it cuts off whatever is being said, unless that is the same line. */
function speak(line?: string): void {
  const shared = kt2();
  if (!line || (isSpeaking() && line === shared._lastSpokenText)) return;
  cancelSpeech();
  shared._lastSpokenText = line;
  sayLine(line, {
    rate: RATE,
    onStart: () => kt2().eyeWaveform?.setStatus('speaking'),
    onEnd: () => kt2().eyeWaveform?.setStatus('listening'),
  });
}

/** Ends the route for whoever asks, and tells the backend. */
async function stopRoute(): Promise<void> {
  const shared = kt2();
  shared.routeStop?.();
  shared.mapClearRoute?.();
  shared.voiceStop?.();
  shared.navCam?.recenter?.();
  await fetchInTime('/api/korvel-tambo/route/stop', { method: 'POST' }).catch(() => {});
  console.log('[Nav] Route stopped — camera returned to awareness');
}

/** Takes `voiceSpeak` over from the speech queue, which keeps its other names. */
export function installVoice(): void {
  const shared = kt2();
  shared.voiceSpeak = speak;
  shared.voiceStop = silenceSpeech;
  shared.navStopRoute = stopRoute;
}
