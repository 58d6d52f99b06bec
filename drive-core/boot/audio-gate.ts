import { byId } from '../../browser/dom.ts';
import { askAtTap } from '../../browser/compass.ts';
import { warmSpeech } from '../../browser/voice/speech.ts';
import { deviceStore } from '../../browser/storage.ts';
import { note } from '../state/diagnostics.ts';
import { own } from '../state/drive.ts';
import { playIntro, warmIntro } from './intro.ts';

const KEY = 'ktAudioEnabled';
const SOON_MS = 80;

const mine = own('audioEnabled');

/** Lets the driver in, with sound or without. Who has chosen sound once isn't asked again. `onEnter` runs at once, `open` after the intro. */
export function installAudioGate(onEnter: () => void, open: () => void): void {
  warmIntro();
  const enter = (withAudio: boolean) => {
    playIntro(withAudio, open);
    onEnter();
  };
  const buttons = [byId('enableAudio'), byId('skipAudio')];

  if (deviceStore.readText(KEY) === '1') {
    mine.audioEnabled = true;
    if (window._ktRequestCompass) askAtTap(window._ktRequestCompass);
    note('ENTRY', 'Audio persisted — skipping gate');
    setTimeout(enter, SOON_MS, true);
  } else if (!buttons.some(Boolean)) {
    mine.audioEnabled = false;
    note('ENTRY', 'Audio gate removed; continuing without audio gate');
    setTimeout(enter, SOON_MS, false);
  }
  for (const [i, button] of buttons.entries()) {
    const withAudio = i === 0;
    button?.addEventListener('click', () => {
      document.title = `TAPPED:${withAudio ? 'enable' : 'skip'}:${Date.now()}`;
      button.textContent = 'TAPPED ✓';
      if (withAudio) {
        // Phones speak only once a tap has woken their voice.
        warmSpeech();
        void window._ktRequestCompass?.();
        deviceStore.writeText(KEY, '1');
      }
      enter(withAudio);
    });
  }
  byId('ktAudioGate')?.focus();
  note('ENTRY', 'v10 ready');
}
