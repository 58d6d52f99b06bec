import { outside } from '../../browser/page/addresses.ts';
import { byId } from '../../browser/dom.ts';
import { isLeftByAnother, leavePage, pageAsLeft } from '../../browser/records/left-page.ts';
import { whilePageLasts } from '../../browser/page/page-life.ts';
import { askAgainForPosition, readPosition } from '../../browser/position.ts';
import { askJson } from '../../browser/requests.ts';
import type { LatLng } from '../../lib/geo.ts';
import { locationLine } from '../feed/location-line.ts';
import { type FoundAddress, labelOf, NO_PLACE, readPlace } from './post-place.ts';
import type { PostLocation } from './ride-post.ts';

const LOCATE_MS = 6000;
const FIND_PLACE_MS = 10_000;

/** Where the driver writes: the phone looks once, and the driver may say it otherwise. Answers what is known so far. */
export function locationField(): () => PostLocation {
  const input = byId<HTMLInputElement>('cpLocInput')!;
  const label = byId('cpLocLabel')!;
  let at: LatLng | null = null;
  let place = NO_PLACE;
  let found = '';

  // Who wrote the place, or emptied it, and comes back from another page hasn't changed their mind.
  const kept = pageAsLeft<string>('place');
  if (kept || isLeftByAnother('place')) input.value = kept ?? '';
  const isOwnWord = () => kept !== undefined || input.value.trim() !== found;
  window.addEventListener('pagehide', () => leavePage('place', isOwnWord() ? input.value : undefined));

  async function detectLocation(): Promise<void> {
    at = await readPosition({ timeout: LOCATE_MS, enableHighAccuracy: false });
    if (!at) return void (label.textContent = 'Location unavailable');
    const { lat, lng } = at;
    const coordinates = `${lat.toFixed(4)}, ${lng.toFixed(4)}`;
    label.textContent = coordinates;
    const address = `${outside.geocoder}/reverse?format=jsonv2&lat=${lat}&lon=${lng}`;
    const reply = await askJson<FoundAddress>(address, { timeoutMs: FIND_PLACE_MS }).catch(() => null);
    if (!reply) return;
    place = readPlace(reply);
    label.textContent = labelOf(place) || coordinates;
    if (isOwnWord()) return;
    // As the feed will show it to everybody.
    const { state, city, streetName: road, placeName } = place;
    found = locationLine({ state, city, road, placeName }) || label.textContent;
    input.value = found;
  }
  void detectLocation();
  // Back from the phone's settings.
  const onLook = () => {
    if (document.hidden || at) return;
    askAgainForPosition();
    void detectLocation();
  };
  document.addEventListener('visibilitychange', onLook, { signal: whilePageLasts() });

  return () => ({ at, place, written: input.value.trim(), isOwnWord: isOwnWord() });
}
