/*
 * Checks what `ridePostRequest` tells others of a place that the driver left as found, wrote over
 * or emptied.
 */
import { expect, test } from 'vitest';
import { ridePostRequest } from './ride-post.ts';

const place = { placeName: '', placeType: '', streetName: 'Main Street', city: 'Whiteridge', state: '' };
const draft = { caption: 'Fog', media: null, at: { lat: 42, lng: -71 }, place };
const author = { deviceId: 'ktd-ada', displayName: 'Ada', avatar: '' };

// The draft has a street and a position in each row. Own words drop the street but keep the
// position; an emptied field drops both.
test.each([
  ['Whiteridge · Main Street', false, { city: 'Whiteridge', streetName: 'Main Street', lat: 42 }],
  ['Whiteridge', true, { locationTitle: 'Whiteridge', placeName: 'Whiteridge', city: '', streetName: '', lat: 42 }],
  ['', true, { locationTitle: '', placeName: '', city: '', streetName: '', lat: null }],
])('of a place written as "%s" others read no more than that', (written, isOwnWord, sent) => {
  expect(ridePostRequest({ ...draft, written, isOwnWord }, 'one', author)).toMatchObject(sent);
});
