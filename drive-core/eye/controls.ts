/*
 * Connects the drive page's buttons, its search field and the Eye to the work behind them. Most
 * handlers hand over to objects on `window` that are looked up at the moment of the tap, so a tap
 * before such an object exists does nothing. The flags for muting and for the two views are kept
 * in `mine`, obtained from the shared drive state.
 */
import { byId } from '../../browser/dom.ts';
import { note } from '../state/diagnostics.ts';
import { drive, own } from '../state/drive.ts';
import { fallSilent } from '../voice/safety.ts';

const mine = own('eyeMuted', 'mapActive', 'arActive');
const tell = (text: string) => window.KorvelEye?.bubble(text);
/**
 * A missing element throws here, while the page is being wired, and whatever would have been wired
 * after it gets no handler.
 */
const onTap = (id: string, work: () => void) => byId(id)!.addEventListener('click', work);
const copy = (text: string) => void navigator.clipboard?.writeText(text).catch(() => {});

const NOTHING_FOUND = 'KORVEL EYE APP DOCTOR\nDoctor ran, but no diagnostic summary was produced.';

/** The doctor's panel and its buttons, where a page has them. */
function wireDoctor(): void {
  const report = byId<HTMLTextAreaElement>('doctorText');
  const panel = byId('doctorPanel');
  byId('doctorBtn')?.addEventListener('click', () => {
    // `||` also replaces an empty summary, so neither the panel nor the clipboard ends up blank.
    const text = window.KTAppDoctor?.diagnose('doctor button')?.summary || NOTHING_FOUND;
    if (report) report.value = text;
    if (panel) panel.style.display = 'block';
    copy(text);
  });
  byId('doctorCopyBtn')?.addEventListener('click', () => copy(report?.value ?? ''));
  byId('doctorCloseBtn')?.addEventListener('click', () => void (panel && (panel.style.display = 'none')));
}

function switchView(): void {
  const root = document.documentElement.classList;
  // Both classes and both flags follow from this one value, so one view is on and the other off
  // after each call. With neither class set yet, the first tap leads to the map.
  const toMap = !root.contains('kt-map-mode');
  root.toggle('kt-map-mode', toMap);
  root.toggle('kt-ar-mode', !toMap);
  mine.mapActive = toMap;
  mine.arActive = !toMap;
  tell(toMap ? 'Map view active' : 'AR view active');
  note('MODE', 'Toggle', { map: mine.mapActive, ar: mine.arActive });
}

/** Gives the core's own controls something to do. A page without one of them is broken, and says so. */
export function wireControls(): void {
  onTap('voiceBtn', () => void window.KTVoice?.toggle());
  const eye = byId('eyePresence');
  if (eye) {
    eye.style.pointerEvents = 'auto';
    eye.addEventListener('click', () => {
      note('EYE', 'Eye tapped for voice fallback');
      void window.KTVoice?.toggle();
    });
  }
  wireDoctor();
  onTap('muteBtn', () => {
    mine.eyeMuted = !mine.eyeMuted;
    byId('muteBtn')!.textContent = mine.eyeMuted ? '🔇' : '🔊';
    note('HUD', 'Mute toggled', { eyeMuted: mine.eyeMuted });
  });
  onTap('safetyBtn', () => {
    fallSilent();
    note('SAFETY', 'Manual enable');
  });
  onTap('reportBtn', () => tell('Report tools are staged for Phase 2.'));
  onTap('mapBtn', switchView);
  const search = byId<HTMLInputElement>('search')!;
  search.addEventListener('keydown', ({ key }) => {
    if (key === 'Enter' && !drive.navigating) void window.KTRoute?.search(search.value);
  });
}
