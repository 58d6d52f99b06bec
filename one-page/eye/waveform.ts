/*
 * Paints the Eye's state on its tile as a word, a dot, a glow and a row of bars. A mode name is
 * checked against the table, and the two modes of rest are replaced by what the microphone is
 * really doing. The tile and its parts are looked up anew at each call, so a tile that the page
 * has redrawn is painted like the first.
 */
import './waveform.css';
import { byId } from '../../browser/dom.ts';
import { kt2 } from '../../browser/kt2.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { isListening } from '../../browser/voice/recognition.ts';

/**
 * The words also serve to find the status element: a tile whose text matches none of them keeps
 * its text. The moves flag sets the wave going.
 */
const MODES = {
  idle: { word: 'Active', dot: '#00ff88', wave: '#00f5ff', moves: false, glow: 'rgba(124,58,237,0.35)' },
  listening: { word: 'Listening', dot: '#00ff88', wave: '#00f5ff', moves: false, glow: 'rgba(124,58,237,0.35)' },
  processing: { word: 'Processing', dot: '#a855f7', wave: '#a855f7', moves: false, glow: 'rgba(124,58,237,0.35)' },
  speaking: { word: 'Speaking', dot: '#38bdf8', wave: '#38bdf8', moves: true, glow: 'rgba(124,58,237,0.35)' },
  hazard: { word: 'Hazard', dot: '#fbbf24', wave: '#fbbf24', moves: true, glow: 'rgba(251,191,36,0.55)' },
  warning: { word: 'Warning', dot: '#f97316', wave: '#f97316', moves: false, glow: 'rgba(251,191,36,0.55)' },
  emergency: { word: 'Emergency', dot: '#ef4444', wave: '#ef4444', moves: true, glow: 'rgba(239,68,68,0.7)' },
};
type Mode = keyof typeof MODES;

/** Seconds by which each bar begins late. */
const STAGGER = [0, 0.07, 0.14, 0.21, 0.28, 0.14, 0, 0.21, 0.14, 0.28, 0, 0.21];
const SHOW_AFTER_MS = 800;

/**
 * Unknown names fall back to idle. Only the table's own keys count, so an inherited name such as
 * "toString" is unknown too.
 */
const modeOf = (name: string): Mode => (Object.hasOwn(MODES, name) ? (name as Mode) : 'idle');
/** Whoever ends a line or a warning says "listening" or "idle" without knowing which of them is true. */
const atRest = (): Mode => (kt2().eyeListeningStatus?.().enabled || isListening() ? 'listening' : 'idle');
/**
 * With the microphone on, "idle" becomes listening, and with it off "listening" becomes idle;
 * "hazard" and the others pass unchanged.
 */
const truly = (mode: Mode): Mode => (mode === 'listening' || mode === 'idle' ? atRest() : mode);
const theTile = () => document.querySelector<HTMLElement>('.kt-korvel-eye-widget, .kt-eye-card, [data-action="eye-expand"]');

/** The element that holds nothing but the status word. */
const statusWord = (tile: HTMLElement) =>
  [...tile.querySelectorAll('*')].find(({ firstChild }) =>
    Object.values(MODES).some(
      ({ word }) => firstChild?.nodeType === Node.TEXT_NODE && firstChild.textContent?.trim().toLowerCase() === word.toLowerCase(),
    ),
  );

function install(): void {
  const tile = theTile();
  // Makes repeated calls harmless: a tile that has its bars doesn't get a second row.
  if (!tile || tile.querySelector('#kt-eye-waveform')) return;
  const wave = Object.assign(document.createElement('span'), { id: 'kt-eye-waveform', ariaHidden: 'true' });
  for (const late of STAGGER) {
    const bar = document.createElement('span');
    bar.style.animationDelay = `${late}s`;
    wave.append(bar);
  }
  tile.append(wave);
}

function setStatus(name: string): void {
  // Repeated at every status, so that a tile drawn since the last one gets its bars before they
  // are coloured.
  install();
  const tile = theTile();
  if (!tile) return;
  const mode = MODES[truly(modeOf(name))];
  // The text node is changed rather than the element, which leaves other children beside the word
  // in place.
  const word = statusWord(tile)?.firstChild;
  if (word) word.textContent = mode.word;
  const dot = tile.querySelector<HTMLElement>('.kt-eye-status-dot, .kt-korvel-eye-status-dot, .kt-profile-eye-status-dot');
  if (dot) Object.assign(dot.style, { background: mode.dot, boxShadow: `0 0 10px ${mode.dot}` });
  tile.style.boxShadow = `0 0 22px ${mode.glow}`;
  const wave = byId('kt-eye-waveform');
  wave?.classList.toggle('speaking', mode.moves);
  for (const bar of wave?.children ?? []) (bar as HTMLElement).style.background = mode.wave;
}

function setEyeGlowState(name: string): void {
  const mode = modeOf(name);
  setStatus(mode);
  // Clears the class of every mode first, so that the body never carries two of them.
  document.body.classList.remove(...Object.keys(MODES).map((other) => `kt-eye-${other}`));
  document.body.classList.add(`kt-eye-${mode}`);
  theTile()?.setAttribute('data-eye-state', mode);
}

/** The Eye's tile: what it does, in a word, a colour and a wave. */
export function installWaveform(): void {
  kt2().eyeWaveform = { install, setStatus, setEyeGlowState };
  // "Listening" is no claim here: setStatus turns it into idle when nothing listens. The delay
  // gives the page time to draw the tile.
  whenReady(() => setTimeout(() => setStatus('listening'), SHOW_AFTER_MS));
}
