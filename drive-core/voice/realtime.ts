/*
 * Holds a live spoken conversation with a model over WebRTC. `start` fetches a session secret,
 * opens the microphone, builds the peer connection and trades descriptions with the service. From
 * then on, events on the data channel move the eye, pass on transcripts and run tools, whose
 * results go back through `send`. The `voice` object owns the connection, channel and microphone,
 * and `stopRealtime` releases them from whatever stage was reached. `attempt` and `isStarting`
 * keep overlapping starts and stops apart.
 */
import { fetchInTime } from '../../browser/fetch-in-time.ts';
import { outside } from '../../browser/page/addresses.ts';
import { byId } from '../../browser/dom.ts';
import { askJson } from '../../browser/requests.ts';
import { prepareToHear } from '../../browser/voice/recognition.ts';
import { showToast } from '../../ui/toast.ts';
import { eyeState, pulse } from '../eye/eye-state.ts';
import { instructionAhead } from '../navigation/nav-tick.ts';
import { note } from '../state/diagnostics.ts';
import { drive } from '../state/drive.ts';
import { appState } from './copilot.ts';
import { runTool } from './tools.ts';
import { pilotName } from './wake-phrase.ts';

const USUAL_MODEL = 'gpt-realtime-mini';
const ANSWERED_MS = 15_000;
const PULSE_MS = 180;
const TOLD_MS = 4000;
const BUTTON = '🎙️';
const FAILED = 'Voice connection failed. I can still use basic voice if the browser supports it.';

/** Slow to take noise on the road for speech, and patient with who thinks while speaking. */
const SESSION = {
  turn_detection: { type: 'server_vad', threshold: 0.78, prefix_padding_ms: 300, silence_duration_ms: 950 },
  input_audio_transcription: { model: 'gpt-4o-mini-transcribe' },
};

const say = (message: string, data?: object) => note('VOICE', message, data);
const eye = () => byId('eyePresence');
const showOnButton = (text: string) => {
  const button = byId('voiceBtn');
  if (button) button.textContent = text;
};

interface SessionReply {
  ok?: boolean;
  error?: string;
  model?: string;
  session?: { client_secret?: { value?: string } };
}

async function openSession(): Promise<{ model: string; secret: string }> {
  const { route, gps } = drive;
  const body = {
    pilotName: pilotName(),
    appState: appState(),
    route: route ? { hasRoute: true, dest: route.dest, summary: route.summary, nextInstruction: instructionAhead() } : { hasRoute: false },
    gps,
  };
  // Kept beside the reply so that a refusal with a JSON body can still be thrown with the error
  // text it carries.
  let status = 0;
  const reply = await askJson<SessionReply>('/api/korvel-eye/realtime/session', {
    body,
    timeoutMs: ANSWERED_MS,
    onStatus: (told) => (status = told),
  });
  if (status >= 400 || reply.ok !== true) throw new Error(reply.error || 'realtime_session_failed');
  const secret = reply.session?.client_secret?.value;
  if (!secret) throw new Error('missing_realtime_client_secret');
  return { model: reply.model || USUAL_MODEL, secret };
}

function loudspeaker(): HTMLAudioElement {
  // One element serves all conversations, so starting again does not pile up players on the page.
  const known = byId<HTMLAudioElement>('ktRealtimeAudio');
  if (known) return known;
  const audio = Object.assign(document.createElement('audio'), { id: 'ktRealtimeAudio', autoplay: true });
  audio.setAttribute('playsinline', '');
  document.body.append(audio);
  return audio;
}

/** Tells the service how this phone can be reached, and takes the answer. */
async function connect(peer: RTCPeerConnection, { model, secret }: { model: string; secret: string }): Promise<void> {
  const offer = await peer.createOffer();
  // The offer has to be set here before an answer can be: a connection with no offer pending
  // rejects the answer.
  await peer.setLocalDescription(offer);
  const response = await fetchInTime(`${outside.openAiApi}/v1/realtime?model=${encodeURIComponent(model)}`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${secret}`, 'Content-Type': 'application/sdp' },
    body: offer.sdp,
    timeoutMs: ANSWERED_MS,
  });
  // Read before the status is checked, because a refusal explains itself in the body; the first
  // 180 characters go into the error.
  const sdp = await response.text();
  if (!response.ok) throw new Error(`openai_webrtc_sdp_failed: ${sdp.slice(0, 180)}`);
  await peer.setRemoteDescription({ type: 'answer', sdp });
}

interface RealtimeEvent {
  type: string;
  transcript?: string;
  call_id?: string;
  name?: string;
  arguments?: string;
}

const REACTIONS: Record<string, (event: RealtimeEvent) => void> = {
  'input_audio_buffer.speech_started': () => eyeState.listen(),
  'response.created': () => eyeState.speak(),
  'response.audio.delta'() {
    // Sound arrives in many small pieces; only the first one needs to switch the eye over.
    if (eyeState.mode !== 'speaking') eyeState.speak();
    pulse(PULSE_MS);
  },
  'response.done'() {
    eyeState.listen();
    eye()?.classList.remove('eye-word-pulse', 'speaking');
  },
  'conversation.item.input_audio_transcription.completed'({ transcript = '' }) {
    const text = transcript.trim();
    say('Realtime transcript', { text });
    // Hands-free gets the words first, and the co-pilot only what it did not take. If hands-free
    // is not installed, everything longer than one character goes to the co-pilot.
    if (text.length > 1 && !window.KTHandsFree?.handle(text)) void window.KTCopilot?.handleSpeech(text);
  },
  'response.function_call_arguments.done'({ call_id = '', name = '', arguments: args = '' }) {
    window.__KT_LAST_TOOL__ = { name, args, at: Date.now() };
    say('Tool call', { name, args });
    void voice._executeTool(call_id, name, args);
  },
  error: (event) => say('Realtime error', event),
};

function onMessage({ data }: MessageEvent<string>): void {
  try {
    const event = JSON.parse(data) as RealtimeEvent;
    say('Realtime event', { type: event.type });
    // Event types without a reaction are just noted. The own-property test keeps a type such as
    // "toString" from reaching a method inherited by the table.
    if (Object.hasOwn(REACTIONS, event.type)) REACTIONS[event.type]!(event);
  } catch {
    // Reached by text that is not JSON, and also by a reaction that throws while it runs.
    say('Realtime raw event', { data: String(data).slice(0, 180) });
  }
}

/** Each start and stop; whoever was started before the latest has nothing more to do. */
let attempt = 0;
let isStarting = false;

async function start(): Promise<boolean> {
  if (voice.active) return true;
  // An impatient second tap must not open a second microphone.
  if (isStarting) return false;
  isStarting = true;
  attempt += 1;
  // Remembers which attempt this is. If this start is number 1 and a stop comes while it waits,
  // `attempt` becomes 2 and the next `checkWanted` throws.
  const number = attempt;
  const checkWanted = () => {
    if (number !== attempt) throw new Error('stopped');
  };
  try {
    // Browsers leave `mediaDevices` out on pages without a secure context, though its type says it
    // is there; hence the cast.
    if (!(navigator.mediaDevices as MediaDevices | undefined)?.getUserMedia) throw new Error('microphone_api_unavailable');
    eyeState.listen();
    eye()?.classList.add('listening');
    showOnButton('●');
    // Comes before the microphone, so a refused session never asks the driver for permission.
    const session = await openSession();
    const microphone = await navigator.mediaDevices.getUserMedia({ audio: true });
    prepareToHear();
    // Stored before the check: if a stop came during the permission prompt, the `stopRealtime` in
    // the catch finds the stream here and turns the microphone off.
    voice.micStream = microphone;
    checkWanted();
    const peer = new RTCPeerConnection();
    voice.pc = peer;
    const audio = (voice.remoteAudio = loudspeaker());
    // A conversation begun in safety mode stays mute; one already running is muted through
    // `voice.remoteAudio`.
    audio.muted = drive.safetyMode;
    peer.addEventListener('track', ({ streams }) => {
      audio.srcObject = streams[0] ?? null;
      audio.play().catch(() => {});
    });
    // Tracks and data channel have to exist before `connect` creates the offer, since the offer
    // describes what the connection carries.
    for (const track of microphone.getTracks()) peer.addTrack(track, microphone);
    const channel = (voice.dc = peer.createDataChannel('oai-events'));
    channel.addEventListener('open', () => {
      say('Realtime data channel open');
      // The channel may open before or after `connect` returns, so both places mark the
      // conversation as active.
      Object.assign(voice, { mode: 'realtime', active: true });
      eyeState.listen();
      send({ type: 'session.update', session: SESSION });
      say('Realtime VAD confirmed');
    });
    channel.addEventListener('message', onMessage);
    peer.addEventListener('connectionstatechange', () => {
      const state = peer.connectionState;
      say('Realtime connection state', { state });
      // The comparison keeps a late event of an old connection from ending the conversation that
      // replaced it.
      if (voice.pc === peer && ['failed', 'disconnected', 'closed'].includes(state)) voice.stopRealtime();
    });
    await connect(peer, session);
    // A stop during the exchange has already emptied `voice`; without this check it would be
    // marked active again.
    checkWanted();
    Object.assign(voice, { mode: 'realtime', active: true });
    say('Realtime voice started');
    return true;
  } catch (error) {
    say('Realtime voice failed', { error: error instanceof Error ? error.message : String(error) });
    voice.stopRealtime();
    window.KorvelEye?.bubble(FAILED);
    return false;
  } finally {
    isStarting = false;
  }
}

/** False when nobody is there to hear it. */
function send(message: object): boolean {
  if (voice.dc?.readyState !== 'open') return false;
  try {
    voice.dc.send(JSON.stringify(message));
    return true;
  } catch (error) {
    say('Tool send failed', { err: String(error) });
    return false;
  }
}

/** A live talk with the co-pilot. It begins and ends with a tap, never by itself. */
export const voice = {
  active: false,
  mode: 'idle' as 'idle' | 'realtime',
  pc: null as RTCPeerConnection | null,
  dc: null as RTCDataChannel | null,
  remoteAudio: null as HTMLAudioElement | null,
  micStream: null as MediaStream | null,

  init: (): void => say('Realtime voice controller ready'),
  async toggle(): Promise<void> {
    if (voice.active) {
      voice.stopRealtime();
      return;
    }
    // A tap during a start that is still under way is ignored and shows no warning.
    if (isStarting || (await start())) return;
    say('Realtime start failed; legacy SpeechRecognition fallback not active');
    showToast("Live voice isn't available right now.", { ms: TOLD_MS, isWarning: true });
  },
  startRealtime: start,
  async _executeTool(callId: string, name: string, given: string): Promise<void> {
    const result = await runTool(name, given);
    // `runTool` turns failures into results, so the model gets an output for those as well. With
    // the channel closed nothing more happens, and the last tool result stays as it was.
    if (!send({ type: 'conversation.item.create', item: { type: 'function_call_output', call_id: callId, output: JSON.stringify(result) } })) return;
    // The route itself is told by the page, which knows where the driver is.
    if (name === 'start_navigation' && result['ok']) {
      // Without `response.create` the model is not asked to speak about the result. A start that
      // did not succeed still asks for a response, so that its question can reach the driver.
      say('Realtime response suppressed after start_navigation; local GPS owns route speech', { result });
    } else send({ type: 'response.create' });
    window.__KT_LAST_TOOL_RESULT__ = { name, result, at: Date.now() };
    say('Tool result sent', { name, result });
  },
  stopRealtime(): void {
    // Makes a start that is still waiting give up at its next check.
    attempt += 1;
    const { dc, pc, micStream } = voice;
    // Emptied before closing, so that a state change of the old connection no longer matches
    // `voice.pc` and cannot stop things a second time.
    Object.assign(voice, { dc: null, pc: null, micStream: null, active: false, mode: 'idle' });
    dc?.close();
    pc?.close();
    for (const track of micStream?.getTracks() ?? []) track.stop();
    showOnButton(BUTTON);
    eye()?.classList.remove('listening', 'speaking');
    eyeState.idle();
    say('Realtime voice stopped');
  },
};

export function installVoice(): void {
  window.KTVoice = voice;
}
