/*
 * Checks the bodies that captures are turned into: which medium becomes the evidence, whether the
 * longest allowed recording still fits, and how exact a place goes out. The media are made-up data
 * URLs that first pass through the real validators, so a changed minimum length would show here as
 * empty evidence.
 */
import { expect, test } from 'vitest';
import { placeOf } from '../../browser/records/seen-place.ts';
import { LARGEST_REPORT_BODY } from '../../lib/media/upload-size.ts';
import { type CaptureBundle, isUsable, mostVideoBytes, validImage, validVideo } from './evidence.ts';
import { hazardReport, privateCapture, ridePost } from './post-report.ts';
import { classifyHazardDetail } from './report-words.ts';

const image = validImage(`data:image/jpeg;base64,${'a'.repeat(5000)}`);
const video = validVideo(`data:video/mp4;base64,${'a'.repeat(20_000)}`);
const bundle = (media: Partial<CaptureBundle>): CaptureBundle => ({ image: '', video: '', kind: 'hazard', startedAt: 0, stoppedAt: 1, ...media });
const fix = { lat: 42.123456, lng: -71.98765, heading: 90, speed: 31 };
const driver = { deviceId: 'ktd-1', korvelTamboDisplayName: 'Sam' };

test('evidence that is too short is none', () => {
  // Three ways to be refused: too short, a container other than webm or mp4 despite 30,000
  // letters, and no data at all.
  expect([validImage('data:image/png;x'), validVideo(`data:video/x-matroska;${'a'.repeat(30_000)}`), validImage(null)]).toEqual(['', '', '']);
  expect(isUsable(bundle({}))).toBe(false);
});

test('a hazard report carries its place, its words and each medium once', () => {
  // With both media there, the photo is the evidence and the video stays in its own field.
  const report = hazardReport(bundle({ image, video }), classifyHazardDetail('a ladder'), placeOf(fix), 'ktd-1');
  expect(report).toMatchObject({ type: 'object_in_road', note: 'a ladder', lat: 42.123456, speedMph: 31, evidenceType: 'image' });
  expect(report.evidence).toBe(image);
  expect(report.evidenceVideo).toBe(video);
  // Without a photo the video moves up to be the evidence, and an unknown place gives nulls rather
  // than zeros.
  expect(hazardReport(bundle({ video }), classifyHazardDetail(''), placeOf(null), 'x')).toMatchObject({
    evidenceType: 'video',
    evidence: video,
    lat: null,
    heading: null,
    speedMph: null,
  });
});

// Zero letters stands for a capture without a photo, where the body holds the video twice.
test.each([0, 400_000, 9_000_000])('the longest recording fits into a report, with a photo of %d letters', (letters) => {
  const still = letters && `data:image/jpeg;base64,${'a'.repeat(letters)}`;
  // The limit is in bytes, and 3 bytes take 4 letters of base64, hence the 4/3.
  const longest = { image: still || '', video: `data:video/webm;base64,${'a'.repeat((mostVideoBytes(still || '') * 4) / 3)}` };
  for (const body of [
    hazardReport(bundle(longest), classifyHazardDetail('a ladder'), placeOf(fix), 'ktd-1'),
    ridePost(bundle(longest), 'Sunset', placeOf(fix), true, driver),
  ]) {
    expect(JSON.stringify(body).length).toBeLessThan(LARGEST_REPORT_BODY);
  }
});

test('without consent the exact place never leaves the phone', () => {
  const closed = ridePost(bundle({ image }), 'Sunset', placeOf(fix), false, driver);
  // 42.123456 becomes 42.12 and -71.98765 becomes -71.99.
  expect(closed).toMatchObject({ lat: 42.12, lng: -71.99, destinationEnabled: false, destinationLat: null, destinationLabel: '' });
  // Looks through the whole body, so an exact latitude in a field not named above would be found
  // too.
  expect(JSON.stringify(closed)).not.toContain('42.1234');
  expect(ridePost(bundle({ image }), 'Sunset', placeOf(fix), true, driver)).toMatchObject({
    lat: 42.123456,
    destinationLat: 42.123456,
    destinationLabel: 'Sunset',
  });
  // Keeping a capture for oneself asks for no consent and keeps the exact place.
  expect(privateCapture(bundle({ image }), '', placeOf(fix), 'me')).toMatchObject({ lat: 42.123456, ownerId: 'me', caption: '' });
});
