import { byId } from '../../browser/dom.ts';
import { own } from '../state/drive.ts';
import type { HudRows } from './hud-rows.ts';

function write(id: string, text: string, isShown = text !== ''): void {
  const element = byId(id);
  if (!element) return;
  // An unchanged text is left alone: screen readers would say it again.
  if (element.textContent !== text) element.textContent = text;
  element.style.display = isShown ? 'block' : 'none';
}

/** Shows what to do, and what comes after it, in two rows. */
export function showManeuver({ icon, away, first, second, next, street, distanceText, etaText }: HudRows): void {
  document.body.classList.add('navigating');
  Object.assign(byId('topManeuverHud')?.style ?? {}, { display: 'flex', opacity: '1' });
  const sign = byId('topManeuverIcon');
  if (sign) sign.textContent = icon;
  write('topManeuverAway', away);
  write('topManeuverDistance', first);
  write('topManeuverText', second);
  for (const id of ['topManeuverLabel', 'topManeuverNext', 'topManeuverStreet']) write(id, '');
  write('ktEtaChip', etaText, false);
  write('ktManeuverBar', [distanceText ? `${first} in ${distanceText}` : first, next].filter(Boolean).join(' · '));

  const told = { currentInstruction: first, nextInstruction: next, distanceText, currentStreet: street, etaText, maneuverLabel: first };
  Object.assign(own('guidance').guidance, told);
}

/** Leaves nothing of a drive on the screen. */
export function clearManeuver(): void {
  for (const id of ['topManeuverAway', 'topManeuverDistance', 'topManeuverText', 'topManeuverLabel', 'topManeuverNext', 'ktManeuverBar'])
    write(id, '');
  byId('topManeuverHud')?.removeAttribute('style');
  byId('topManeuverHud')?.removeAttribute('data-phase');
  byId('hud')?.removeAttribute('style');
  document.body.classList.remove('navigating', 'nav-active');
}

/** Tells the page's style where the next turn ends: whatever opens on the way begins below it. */
export function installManeuverHud(): void {
  const panel = byId('topManeuverHud')!;
  const measure = () => document.body.style.setProperty('--turn-foot', `${Math.ceil(panel.getBoundingClientRect().bottom)}px`);
  new ResizeObserver(measure).observe(panel);
}
