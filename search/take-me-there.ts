import { pageAddress } from '../browser/page/addresses.ts';
import { storePick } from '../browser/records/destination-pick.ts';
import { placePosition } from '../lib/places/place-position.ts';

/**
 * Runs from the map page's head. A map page that is opened with a destination gives way to the route picker before
 * anything of it loads, and leaves no entry behind that Back would lead to.
 */
const params = new URLSearchParams(location.search);
const at = placePosition({ lat: params.get('destLat'), lng: params.get('destLng') });
if (at) {
  const name = params.get('destName') || 'Destination';
  storePick({ name, address: '', ...at, lon: at.lng, type: 'place', distanceMiles: null, durationMinutes: null });
  window.stop();
  location.replace(pageAddress('route-picker'));
}
