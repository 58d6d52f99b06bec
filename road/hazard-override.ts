import { watchForWarnings, wayBefore } from '../browser/driver-for-warnings.ts';
import { kt2 } from '../browser/kt2.ts';
import { askJson } from '../browser/requests.ts';
import { distanceBetween, type LatLng } from '../lib/geo.ts';
import { CAMERA_QUESTIONS, isUrgentName, lastsMs } from '../lib/hazards/kinds.ts';
import type { HazardOverride } from '../lib/guidance/guidance-packet.ts';
import { PRIORITY } from '../lib/guidance/guidance-priority.ts';
import type { WayLeft } from '../lib/route/way-ahead.ts';
import { METRES_PER_MILE } from '../lib/units.ts';
import { largestFirst, type VisionDetection } from '../lib/vision-detection.ts';
import type { HazardList, PlacedHazard } from './listed-hazard.ts';
import { hazardsIn, type HazardToTell, warnings } from './warnings.ts';

const REFRESH_EVERY_MS = 300_000;
const ANSWER_WITHIN_MS = 30_000;
const ASK_WITHIN_M = 20_000;
const CLEAR_AFTER_MS = 12_000;
const SEEN_FROM = 0.75;
/** An animal that comes into view later is another one. */
const SAME_ANIMAL_MS = CLEAR_AFTER_MS;
const SEEN_ABOVE_MPH = 5;

const alertRadius = (mph: number) => (mph > 55 ? 800 : mph > 30 ? 500 : 250);

/** The override for an urgent hazard close by. Whether the driver comes to it is another matter. */
export function overrideFor(hazard: PlacedHazard | null, lat: number, lng: number, mph: number): HazardOverride | null {
  if (!hazard?.type || !isUrgentName(hazard.type) || !hazard.lat || !hazard.lng) return null;
  const distM = distanceBetween(lat, lng, hazard.lat, hazard.lng);
  if (distM > alertRadius(mph)) return null;
  return { ...(hazard.id && { id: hazard.id }), type: hazard.type, label: `Hazard ahead: ${hazard.type}`, priority: PRIORITY.HAZARD, distM };
}

interface Sighted {
  id?: string;
  type: string;
}

/** Finds the nearest of what the camera sees that is dangerous. Each animal is news; people stand along every street. */
export function sightedHazards() {
  let animal = { id: '', at: -Infinity };
  return (detections: VisionDetection[], now: number): Sighted | null => {
    const urgent = detections.filter(({ score }) => score > SEEN_FROM);
    const found = largestFirst(urgent).flatMap(({ class: name }) => CAMERA_QUESTIONS.get(name) ?? []);
    if (found.some(({ isRare }) => isRare)) {
      const isSame = now - animal.at <= SAME_ANIMAL_MS;
      animal = { id: isSame ? animal.id : `animal seen at ${now}`, at: now };
    }
    const [nearest] = found;
    return nearest ? { type: nearest.type, ...(nearest.isRare && { id: animal.id }) } : null;
  };
}

/** Lets an urgent hazard take over guidance, until some seconds after it was last found. */
export function installHazardOverride(): void {
  let hazards: HazardToTell[] = [];
  let listedAt = 0;
  let clearing: ReturnType<typeof setTimeout> | undefined;
  let shown: HazardOverride | undefined;

  const giveBack = () => {
    clearTimeout(clearing);
    shown = undefined;
    window.KTGuidanceEngine?.clearHazardOverride();
  };
  const takeOver = (override: HazardOverride | null) => {
    if (!override) return;
    shown = override;
    window.KTGuidanceEngine?.setHazardOverride(override);
    clearTimeout(clearing);
    clearing = setTimeout(giveBack, CLEAR_AFTER_MS);
  };
  const evaluate = (hazard: PlacedHazard | null, lat: number, lng: number, mph: number) => takeOver(overrideFor(hazard, lat, lng, mph));

  let askedFrom: LatLng | undefined;
  const refresh = async () => {
    askedFrom = kt2().gpsPosition;
    // The list is cut off somewhere, and what is far away must not displace what is near.
    const near = askedFrom ? `?lat=${askedFrom.lat}&lng=${askedFrom.lng}&radius=${ASK_WITHIN_M}` : '';
    try {
      const reply = await askJson<HazardList>(`/api/korvel-tambo/community-hazards${near}`, { timeoutMs: ANSWER_WITHIN_MS });
      if (reply?.ok !== true) return;
      hazards = hazardsIn(reply);
      listedAt = Date.now();
    } catch (error) {
      // The hazards known so far stay.
      console.warn('[KT Hazard Override] no hazards', error);
    }
  };

  window.KTHazardIntelligence = { PRIORITY, evaluate };
  watchForWarnings((fix) => {
    if (!askedFrom || distanceBetween(fix.lat, fix.lng, askedFrom.lat, askedFrom.lng) > ASK_WITHIN_M / 2) void refresh();
    const mph = fix.speed || 0;
    let left: WayLeft | undefined;
    for (const hazard of hazards) {
      const override = overrideFor(hazard, fix.lat, fix.lng, mph);
      // After hours in a pocket or a dead spot the list is as old.
      if (!override || Date.now() - listedAt > lastsMs(override.type)) continue;
      // A hazard may block the road for both directions, whichever way its reporter went.
      left ??= wayBefore(fix);
      const comesTo = ({ lat, lng }: HazardToTell, withinM: number) => left!({ lat, lng }, withinM) !== null;
      if (!comesTo(hazard, alertRadius(mph))) {
        // The driver has passed it.
        if (shown?.id && shown.id === override.id) giveBack();
      } else if (warnings.isWorthSaying(hazard, () => hazards.filter((other) => comesTo(other, METRES_PER_MILE)))) {
        warnings.say(hazard);
        takeOver(override);
      }
    }
  });
  const findSighted = sightedHazards();
  window.addEventListener('kt:vision:detections', ({ detail }) => {
    const { gpsPosition: fix, currentSpeedMph: mph = 0 } = kt2();
    if (!fix || mph <= SEEN_ABOVE_MPH) return;
    const sighted = findSighted(detail.detections ?? [], Date.now());
    if (sighted) evaluate({ ...sighted, lat: fix.lat, lng: fix.lng }, fix.lat, fix.lng, mph);
  });
  void refresh();
  setInterval(() => void refresh(), REFRESH_EVERY_MS);
}
