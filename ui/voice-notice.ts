import { onVoiceAsleep } from '../browser/voice/speech.ts';
import { showToast } from './toast.ts';

/** Long enough for a glance; the speed limit lies below it. */
const NOTICE_MS = 4000;

export const installVoiceNotice = () => onVoiceAsleep(() => showToast('Tap the screen to hear directions.', { ms: NOTICE_MS, takesTouch: true }));
