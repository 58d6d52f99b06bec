import { isFixed } from '../../lib/places/home-and-work.ts';
import { deviceStore } from '../storage.ts';
import { isSignedIn } from '../records/driver-name.ts';
import { forgetPictures } from '../records/kept-pictures.ts';
import { SONG_KEYS } from '../records/music-lists.ts';
import { unsentPlaces } from '../records/one-page-places.ts';
import { forgetChanges, isWaiting, waiting } from '../records/outbox.ts';
import { forgetSecrets } from '../records/secrets.ts';

/** Leaves the phone as a new one, without an identity. Only songs and recordings of traffic stops stay. */
export function clearPhone(): void {
  deviceStore.clearBut(SONG_KEYS);
  forgetChanges();
  forgetSecrets();
  forgetPictures();
}

/** What a driver has to know before that. All that a driver has hangs on the identity, unless it is in an account. */
export function whatClearingTakes(whose: string, unlessWho: string): string {
  const things = `${whose} places, vehicles, drives and profile back`;
  const unsent = unsentThings();
  const wayBack = isSignedIn()
    ? `Signing in again brings ${things}${unsent.length ? `, but not what hasn't been sent yet: ${unsent.join(', ')}` : ''}.`
    : `You can't get ${things} unless ${unlessWho} first.`;
  return `Only your songs and traffic stop recordings will stay on this phone. ${wayBack}`;
}

/** What the driver has changed on this phone and no other one can know of. */
function unsentThings(): string[] {
  const count = (number: number, thing: string) => number > 0 && `${number} ${thing}${number === 1 ? '' : 's'}`;
  return [
    (isWaiting('profile') || isWaiting('name')) && 'profile changes',
    count(unsentPlaces() + waiting('profile place').filter(({ of }) => !isFixed(of)).length, 'saved place'),
    (isWaiting('settings') || isWaiting('one-page settings')) && 'changed settings',
    count(waiting('vote').length, 'hazard vote'),
    count(waiting('report').length, 'report'),
  ].filter((thing): thing is string => Boolean(thing));
}
