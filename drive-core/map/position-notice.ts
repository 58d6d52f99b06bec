/*
 * Shows or hides the notice about a missing or weak position each time the GPS owner reports
 * something.
 */
import { byId } from '../../browser/dom.ts';
import { WEAK_GPS } from '../../lib/distance-text.ts';
import { drive } from '../state/drive.ts';

const TEXTS: Record<string, string | undefined> = {
  acquiring: '📍 Acquiring GPS…',
  lost: '📍 Acquiring GPS…',
  denied: "📍 Allow location for this page. Without it, Korvel can't guide you.",
};

const WEAK_M = 30;

/** Says what is missing while nobody knows where the driver is. */
export function installPositionNotice(): void {
  const owner = window.KTGPSManager;
  owner?.subscribe(() => {
    const notice = byId('ktAcquiring');
    if (!notice) return;
    const { status, accuracy } = owner.getState();
    const isReadAbove = drive.place?.weakSignal?.atLeastM != null;
    // A status with a text of its own goes first. The weak signal shows only above 30 m, and not
    // while `drive.place` already carries such a warning; an unknown accuracy counts as 0.
    const text = TEXTS[status] ?? ((accuracy ?? 0) > WEAK_M && !isReadAbove ? `📍 ${WEAK_GPS}` : undefined);
    notice.hidden = !text;
    if (text) notice.textContent = text;
  });
}
