/*
 * Names landmarks aloud as the driver passes, with a pause of at least GUIDE_MIN_INTERVAL between
 * two of them. Each GPS fix first has to pass the checks for the switch, the speed and the pause;
 * then it either starts a load around the new place or looks for a landmark close by. A load runs
 * beside the fixes, so its landmarks serve later ones. What has been named is remembered until the
 * memory is cleared.
 */
import { outside } from '../../browser/page/addresses.ts';
import { kt2, provide } from '../../browser/kt2.ts';
import { askJson } from '../../browser/requests.ts';
import { isSpeaking } from '../../browser/voice/speech.ts';
import { distanceBetween, type LatLng } from '../../lib/geo.ts';
import type { GpsFix } from '../../lib/gps-fix.ts';
import { announcementFor, type GuideLandmark, landmarkOf, type OwnFeature, type PlaceFeature, sightsAmong } from './landmarks.ts';

const GUIDE_RADIUS_M = 300;
const GUIDE_MIN_INTERVAL = 45_000;
const GUIDE_RELOAD_DIST = 400;
const GUIDE_MIN_SPEED = 5;
const GUIDE_MAX_SPEED = 75;
const BEFORE_A_TURN_M = 500;
const MOST = 10;
const ANSWER_WITHIN_MS = 15_000;
const TOAST_LETTERS = 50;
/** What our own place search knows of the kind. */
const OWN_WORDS = ['museum', 'park'];

let isOn = false;
let lastSaidAt = 0;
let wasOnRoute = false;
/**
 * Both the centre of the last load and its token: a load whose object is no longer the one here
 * came too late.
 */
let loadedAt: LatLng | null = null;
let landmarks: GuideLandmark[] = [];
/**
 * Switching the guide off and on keeps this, so nobody hears the same landmark again.
 */
const said = new Set<string>();

async function fromVendor({ lat, lng }: LatLng, token: string): Promise<PlaceFeature[]> {
  // This service wants the longitude first.
  const query = new URLSearchParams({ proximity: `${lng},${lat}`, types: 'poi', limit: String(MOST), access_token: token });
  const reply = await askJson<{ features?: PlaceFeature[] }>(`${outside.mapboxApi}/geocoding/v5/mapbox.places/landmark.json?${query}`, {
    timeoutMs: ANSWER_WITHIN_MS,
    mustSucceed: true,
  });
  return reply.features ?? [];
}

async function fromOwnSearch({ lat, lng }: LatLng): Promise<PlaceFeature[]> {
  const search = window.ktSearchGeocode;
  if (!search) return [];
  // If one search fails, both are lost, and load keeps the landmarks it had.
  const replies = await Promise.all(OWN_WORDS.map((words) => search(words, lat, lng)));
  return replies.flatMap(({ features }) => sightsAmong(features as OwnFeature[]));
}

async function load(at: LatLng): Promise<void> {
  // Set before anything is awaited, so the next fixes don't start the same load again. It stays
  // after a failure too: the next try comes only when the driver has gone farther than
  // GUIDE_RELOAD_DIST.
  loadedAt = { lat: at.lat, lng: at.lng };
  const mine = loadedAt;
  const token = kt2().mapboxToken ?? window.MAPBOX_TOKEN;
  try {
    const features = await (token ? fromVendor(at, token) : fromOwnSearch(at));
    // The driver may be elsewhere by now.
    if (mine === loadedAt) landmarks = features.map(landmarkOf).filter((landmark) => landmark !== null);
    console.log('[Guide] landmarks', landmarks.length);
  } catch (error) {
    console.warn('[Guide] load failed', error);
  }
}

function onFix(fix: GpsFix): void {
  const now = Date.now();
  const isOnRoute = kt2().routeGet?.().active === true;
  // Whoever has just arrived has heard enough.
  if (wasOnRoute && !isOnRoute) lastSaidAt = now;
  // Noted before the checks below, so an arrival counts even when the guide is off or the car is
  // slow.
  wasOnRoute = isOnRoute;
  if (!isOn || fix.speed < GUIDE_MIN_SPEED || fix.speed > GUIDE_MAX_SPEED || now - lastSaidAt < GUIDE_MIN_INTERVAL) return;
  // A fix that starts a load names nothing, not even from the landmarks of the place before.
  if (!loadedAt || distanceBetween(loadedAt.lat, loadedAt.lng, fix.lat, fix.lng) > GUIDE_RELOAD_DIST) {
    void load(fix);
    return;
  }
  // A landmark that can't be named now may be in a moment.
  const isTurning = isOnRoute && (kt2()._distanceToManeuverM ?? Number.POSITIVE_INFINITY) < BEFORE_A_TURN_M;
  // Nothing is marked as said up to here, so the landmark stays due. With no known distance to a
  // turn, infinity stands for it and the turn doesn't hold the guide back.
  if (isTurning || isSpeaking()) return;
  // Takes the first within reach in the order of the search's answer, which needn't be the
  // nearest.
  const near = landmarks.find(({ id, lat, lng }) => !said.has(id) && distanceBetween(fix.lat, fix.lng, lat, lng) <= GUIDE_RADIUS_M);
  if (!near) return;
  said.add(near.id);
  lastSaidAt = now;
  const line = announcementFor(near, fix);
  kt2().eyeSpeak?.(line);
  // Only the toast is cut; the spoken line stays whole.
  kt2().hudShowToast?.(`🗺️ ${line.slice(0, TOAST_LETTERS)}`);
}

function turn(on: boolean): void {
  isOn = on;
  console.log('[Guide]', on ? 'on' : 'off');
}

/** Names landmarks along the way, for drivers who ask for it. */
export function installGuide(): void {
  const shared = kt2();
  provide({
    guideEnable: () => turn(true),
    guideDisable: () => turn(false),
    guideToggle() {
      turn(!isOn);
      // Read after the turn, so it tells the new state.
      shared.hudShowToast?.(`🗺️ Korvel Guide ${isOn ? 'on' : 'off'}`);
    },
    guideClearMemory: () => said.clear(),
  });
  // Whoever comes first makes the list; later subscribers join it.
  (shared._gpsSubscribers ??= []).push(onFix);
  (shared.eyeCapabilities ??= {})['guide'] = {
    available: true,
    functions: ['guideEnable', 'guideDisable', 'guideToggle'],
    commands: ['enable guide', 'disable guide', 'korvel guide on', 'korvel guide off'],
  };
}
