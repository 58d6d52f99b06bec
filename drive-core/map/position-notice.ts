import { byId } from '../../browser/dom.ts';

const TEXTS: Record<string, string | undefined> = {
  acquiring: '📍 Acquiring GPS…',
  lost: '📍 Acquiring GPS…',
  denied: '📍 Allow location for this page. Without it nobody can guide you.',
};

/** Says what is missing while nobody knows where the driver is. */
export function installPositionNotice(): void {
  const owner = window.KTGPSManager;
  owner?.subscribe(() => {
    const notice = byId('ktAcquiring');
    if (!notice) return;
    const text = TEXTS[owner.getState().status];
    notice.hidden = !text;
    if (text) notice.textContent = text;
  });
}
