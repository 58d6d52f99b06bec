/*
 * Treats a click inside a matching host element as the choice of a route: its data attributes are
 * merged into the stored picker state, and the window then moves on. Host pages can call the same
 * function through window.KTRoutePicker.
 */
import { plainAddress } from '../../browser/page/addresses.ts';
import { whilePageLasts } from '../../browser/page/page-life.ts';
import { deviceStore } from '../../browser/storage.ts';
import { PICKER_KEY } from '../../lib/picker-state.ts';

const HOSTS = '.route-card, .route-item, [data-route]';

/** For host pages with route elements of their own: a tap chooses the route and goes on to Open Drive. */
function selectRoute(type = 'fastest', duration = '', distance = '', description = ''): void {
  const state = deviceStore.readJson<object>(PICKER_KEY) ?? { destination: null };
  const selectedRoute = { type, duration, distance, description };
  // The rest of the record, such as its destination, is kept; only the route and the time are
  // replaced.
  deviceStore.writeJson(PICKER_KEY, { ...state, selectedRoute, timestamp: Date.now() });
  console.log('[KTRoutePicker] Route saved:', selectedRoute);
  location.href = plainAddress('open-drive');
}

const KTRoutePicker = { selectRoute };

declare global {
  interface Window {
    KTRoutePicker?: typeof KTRoutePicker;
  }
}

export function installRouteCardComponent(): void {
  window.KTRoutePicker = KTRoutePicker;
  const onClick = ({ target }: Event) => {
    const host = target instanceof Element && target.closest<HTMLElement>(HOSTS);
    if (!host) return;
    const { route, type, duration, distance, description } = host.dataset;
    // An empty or missing data-route gives way to data-type; if that is missing too, "fastest"
    // applies.
    selectRoute(route || type, duration, distance, description);
  };
  document.addEventListener('click', onClick, { signal: whilePageLasts() });
}
