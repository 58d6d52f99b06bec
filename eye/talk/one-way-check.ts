/*
 * Warns by voice, toast and tile when a fix shows the driver going against a one-way street close
 * by. The time of the last warning is kept in the module, so a stream of fixes sets off one
 * warning in 30 seconds.
 */
import { kt2 } from '../../browser/kt2.ts';
import type { GpsFix } from '../../lib/gps-fix.ts';
import { angleBetween } from '../../lib/geo.ts';
import { toast } from '../shown.ts';

const FROM_MPH = 5;
const PAUSE_MS = 30_000;
const AGAINST_DEGREES = 120;
const NEAR_M = 100;
const METRES_PER_DEGREE = 111_000;
const SHOWN_MS = 5000;

let warnedAt = 0;

/** Warns whoever drives against a one-way street. A muted Eye does too. */
export function checkOneWay(fix: GpsFix): void {
  // Put as a negation so that a speed which is no number ends the check too.
  if (!(Number(fix.speed) >= FROM_MPH)) return;
  const controls = (kt2().trafficControls ?? []).filter(({ type, bearing }) => type === 'one_way' && Number.isFinite(bearing));
  const heading = kt2().activeHeading ?? fix.heading ?? 0;
  if (!controls.length || Date.now() - warnedAt < PAUSE_MS) return;
  // Flat degrees are near enough for a street's length.
  const metresTo = (at: { lat: number; lng: number }) => Math.hypot(at.lat - fix.lat, at.lng - fix.lng) * METRES_PER_DEGREE;
  // Both must hold for the same street: one that is near and another that runs against the heading
  // don't add up to a warning.
  if (!controls.some((one) => angleBetween(heading, one.bearing!) > AGAINST_DEGREES && metresTo(one) < NEAR_M)) return;
  warnedAt = Date.now();
  const tile = kt2().eyeWaveform;
  tile?.setStatus('warning');
  kt2().voiceSpeak?.('Warning. You may be traveling the wrong way on a one-way street.');
  toast('⚠️ WRONG WAY — One-way street');
  setTimeout(() => tile?.setStatus('idle'), SHOWN_MS);
}
