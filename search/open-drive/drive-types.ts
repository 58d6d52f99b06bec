/*
 * Offers the drive types as cards on pages that have a container for them, and starts a drive when
 * one is tapped. A start stores the type and label on the device, reports them to the backend and
 * moves on to the map address without waiting for the answer. Both functions are also put on
 * `window`, where scripts of the page can call them.
 */
import { html, render } from 'lit-html';
import { fetchInTime } from '../../browser/fetch-in-time.ts';
import { plainAddress } from '../../browser/page/addresses.ts';
import { byId } from '../../browser/dom.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { deviceStore } from '../../browser/storage.ts';

const ROUTE_TYPES = [
  { type: 'open', label: 'Open Drive', icon: '🛣', description: 'Just drive. No destination. Korvel Eye guides you.', color: '#b14cff' },
  { type: 'scenic', label: 'Scenic Route', icon: '🌄', description: 'Beautiful roads, overlooks, and points of interest.', color: '#22d3ee' },
  { type: 'calm', label: 'Calm Route', icon: '🌿', description: 'Quieter roads, less traffic, lower stress.', color: '#4ade80' },
  { type: 'mommy', label: 'Mommy Route', icon: '👶', description: 'School zones aware, smooth roads, safe intersections.', color: '#f59e0b' },
];

/** Starts a drive of a type and tells the backend, which may take its time. */
function ktStartDrive(type: string): void {
  // An unknown type takes the label of the first entry, while the type itself is stored and sent
  // as it came.
  const { label } = ROUTE_TYPES.find((one) => one.type === type) ?? ROUTE_TYPES[0]!;
  deviceStore.writeText('kt_active_drive_type', type);
  deviceStore.writeText('kt_active_drive_label', label);
  // `keepalive` lets the request outlive this page, which the next statement leaves. A failure is
  // swallowed because the drive doesn't depend on it.
  fetchInTime('/api/korvel-tambo/drives/start', {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ type, label }),
    keepalive: true,
  }).catch(() => {});
  location.href = plainAddress('/kt', { drive_type: type });
}

/** Fills a host page's container with one card per drive type; the Open Drive page itself has none. */
function renderRouteCards(): void {
  const container = byId('routeTypeCards') ?? document.querySelector<HTMLElement>('.route-types, .drive-options');
  // A container that has children is left alone, which makes repeated calls harmless and keeps
  // cards that the page brought itself.
  if (!container || container.children.length > 0) return;
  const cards = ROUTE_TYPES.map(
    ({ type, label, icon, description, color }) => html`<button class="kt-drive-type" @click=${() => ktStartDrive(type)}>
      <span>${icon}</span>
      <span><strong>${label}</strong><small>${description}</small></span>
      <span style="color: ${color}">›</span>
    </button>`,
  );
  render(cards, container);
}

declare global {
  interface Window {
    ktStartDrive?: typeof ktStartDrive;
    renderRouteCards?: typeof renderRouteCards;
  }
}

export function installDriveTypes(): void {
  Object.assign(window, { ktStartDrive, renderRouteCards });
  whenReady(renderRouteCards);
  // The second attempt catches a container that is added after the page is ready; if the cards are
  // there already, it does nothing.
  setTimeout(renderRouteCards, 500);
}
