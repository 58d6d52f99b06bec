/*
 * Wraps the page's `fetch` so that requests for directions carry the driver's road preferences,
 * while others pass through unchanged.
 */
import { type NavigationPreferences, readNavigation } from './setting-records.ts';

const DIRECTIONS = '/directions/v5/mapbox/';
const EXCLUSIONS = [
  ['avoidTolls', 'toll'],
  ['avoidHighways', 'motorway'],
  ['avoidFerries', 'ferry'],
] as const;

/** A request for a vendor's route, with the roads that the driver doesn't want. */
export function withExclusions(address: string, preferences: NavigationPreferences, origin: string): string {
  const url = new URL(address, origin);
  // With tolls and ferries avoided this gives `toll` and `ferry`, sent as `exclude=toll,ferry`;
  // with neither, the parameter isn't set.
  const exclude = EXCLUSIONS.flatMap(([name, road]) => (preferences[name] ? [road] : []));
  if (exclude.length > 0) url.searchParams.set('exclude', exclude.join());
  if (preferences.routePreference === 'shortest') url.searchParams.set('overview', 'full');
  url.searchParams.set('alternatives', 'true');
  return url.toString();
}

export function installDirectionsExclusions(): void {
  // Taken before the replacement, or the wrapper would call itself, and bound because `fetch`
  // needs the window as its receiver.
  const ask = window.fetch.bind(window);
  window.fetch = (request, options) => {
    const address = request instanceof Request ? request.url : String(request);
    if (!address.includes(DIRECTIONS)) return ask(request, options);
    try {
      return ask(withExclusions(address, readNavigation(), location.origin), options);
    } catch {
      return ask(request, options);
    }
  };
}
