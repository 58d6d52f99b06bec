/*
 * Copies the shared route record into the page's HUD elements, found by `data-hud` name or by id.
 * Route events trigger an update, and from the start of navigation a timer repeats it every
 * second, since distance and speed change between events. Stopping the route ends the timer and
 * puts the resting texts back. The record is read afresh on each update, so nothing but the
 * timer's handle is held here.
 */
import { byId } from '../../browser/dom.ts';
import { isNextPast } from '../../browser/journey.ts';
import { kt2 } from '../../browser/kt2.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { guessedPlace } from '../../browser/weak-signal.ts';
import { WEAK_GPS } from '../../lib/distance-text.ts';
import { bannerInstruction, isLeaving } from '../../lib/guidance/maneuver-wording.ts';
import './next-turn.css';
import { formatArrival, formatFtMi, formatMi, formatMin, progressPercent, shownManeuver } from './hud-figures.ts';

const UPDATE_EVERY_MS = 1000;

let updating: ReturnType<typeof setInterval> | undefined;

const hudElements = (name: string) => document.querySelectorAll<HTMLElement>(`[data-hud="${name}"]`);

/** One figure may stand in several places. */
function write(text: string, { hud, id }: { hud?: string; id?: string }): void {
  // The set keeps an element that has both the name and the id from being handled twice; a missing
  // id adds null, which the loop skips.
  const places = new Set<HTMLElement | null>(hud ? hudElements(hud) : []);
  if (id) places.add(byId(id));
  // Text that is already right is left alone, which spares the page a change on each tick.
  for (const place of places) if (place && place.textContent !== text) place.textContent = text;
}

const display = (id: string, value: string) => {
  const element = byId(id);
  if (element) element.style.display = value;
};

/** Shows the route record: where to, when, how far, how much is done, what comes next. */
function update(): void {
  const route = kt2().routeGet?.();
  const { active = false, destination = null } = route ?? {};
  write(active && destination ? `Navigating to ${destination.name}` : 'No Destination Set', { id: 'hud-bottom-status' });
  // A destination alone is enough for the figures, so they also show before the drive begins.
  if (route && (destination || active)) {
    write(formatArrival(route.eta), { hud: 'eta-time', id: 'pill-eta-time' });
    // Until a remaining distance is known, the whole route counts as still ahead.
    write(formatMi(route.remainingDistance ?? route.distance ?? 0), { hud: 'distance-value', id: 'pill-eta-dist' });
    write('mi', { hud: 'distance-label' });
    write(formatMin(route.remainingMinutes || 0), { hud: 'remaining-value', id: 'pill-eta-min' });
    showProgress(active, route.distance, route.remainingDistance);
  }
  showManeuver();
}

/**
 * A route that isn't active, or has no length, hides the row and sets the bars to 0%.
 */
function showProgress(active: boolean, distance: number, remaining: number | undefined): void {
  const row = byId('kt-route-progress-row');
  const isShown = active && distance > 0;
  const width = `${isShown ? progressPercent(distance, remaining) : 0}%`;
  row?.classList.toggle('hidden', !isShown);
  for (const fill of [byId('kt-route-progress-fill') ?? hudElements('progress-fill')[0], byId('kt-route-progress-bg')]) {
    if (fill) fill.style.width = width;
  }
}

/**
 * Picks the banner's texts by precedence: no maneuver hides it, a lost route replaces the icon,
 * distance and main line, and otherwise the maneuver, a summary or the current road is shown.
 */
function showManeuver(): void {
  const route = kt2().routeGet?.();
  const maneuver = route?.active
    ? shownManeuver({
        steps: route.routeSteps,
        index: route.currentStepIndex || 0,
        metres: kt2()._distanceToManeuverM,
        roadName: kt2().currentRoadName,
      })
    : null;
  // The next turn of a route that the driver has left means nothing.
  const { isWithoutRoute: isLost = false, hasNoConnection = false } = kt2().rerouteState ?? {};
  const isPast = isNextPast();
  for (const banner of hudElements('maneuver')) {
    banner.classList.toggle('hidden', !maneuver);
    banner.classList.toggle('kt-lost', isLost);
  }
  // The banners are hidden by now, so their old texts may stay.
  if (!maneuver) return;
  if (isLost) {
    write('Off route', { hud: 'maneuver-distance' });
    write(hasNoConnection ? 'No connection' : 'Looking for a new way', { hud: 'maneuver-primary' });
    write('…', { hud: 'maneuver-icon' });
    return;
  }
  // A summary takes the main line and pushes the maneuver's instruction into the place of the
  // distance.
  const summary = kt2().odSummary?.();
  const instruction = summary ?? (isPast ? bannerInstruction({ name: kt2().currentRoadName }) : maneuver.instruction);
  write(instruction, { hud: 'maneuver-primary' });
  const { name = '' } = route?.destination ?? {};
  // The destination isn't repeated when the instruction already names it; with no name there is
  // nothing to add.
  const isNamed = !name || instruction.includes(name);
  // The first that applies wins: the instruction beside a summary, nothing once the maneuver is
  // past, the start word at a departure, else the distance.
  const away = summary ? maneuver.instruction : isPast ? '' : maneuver.isStart ? startWord() : formatFtMi(maneuver.distance);
  // The weak signal is told once. If the distance already says so, the second line stays free for
  // the destination; if not, and the guessed place is weak, the second line says it.
  const isWeakTold = away === WEAK_GPS || !guessedPlace()?.isWeak;
  write(isWeakTold ? (isNamed ? '' : `toward ${name}`) : WEAK_GPS, { hud: 'maneuver-secondary' });
  write(away, { hud: 'maneuver-distance' });
  write(isPast ? '↑' : maneuver.icon, { hud: 'maneuver-icon' });
}

const startWord = () => (isLeaving(kt2().currentSpeedMph) ? 'Start' : '');

function startNavigation(): void {
  document.body.classList.add('kt-route-active');
  const surface = document.querySelector<HTMLElement>('.kt-hud .kt-eta-surface');
  if (surface) surface.style.display = 'flex';
  // The first update runs at once, as the timer's first tick comes a second later.
  update();
  // Navigation can be started again while it runs; without this the former timer would go on with
  // no handle left to stop it.
  clearInterval(updating);
  updating = setInterval(update, UPDATE_EVERY_MS);
  display('kt-inline-end-drive', '');
  write('Route in progress', { id: 'hud-bottom-substatus' });
}

function reset(): void {
  // The timer goes first, so that no later tick writes over the resting texts.
  clearInterval(updating);
  write('--:--', { hud: 'eta-time', id: 'pill-eta-time' });
  write('--', { hud: 'distance-value', id: 'pill-eta-dist' });
  write('--', { hud: 'remaining-value', id: 'pill-eta-min' });
  for (const banner of hudElements('maneuver')) banner.classList.add('hidden');
  for (const hud of ['maneuver-primary', 'maneuver-distance']) write('', { hud });
  write('No Destination Set', { id: 'hud-bottom-status' });
  write('Search or Open Drive', { id: 'hud-bottom-substatus' });
  display('kt-inline-end-drive', 'none');
  showProgress(false, 0, 0);
  console.log('[HUD] Full reset on route:stopped');
}

/** Keeps the figures of the map's HUD in step with the route. */
export function installHud(): void {
  const shared = kt2();
  shared.hudUpdate = update;
  shared.hudStartNavigation = startNavigation;
  for (const event of ['route:loaded', 'route:stepAdvanced', 'route:swapped']) shared.on?.(event, update);
  shared.on?.('route:started', startNavigation);
  shared.on?.('route:stopped', reset);
  whenReady(update);
  console.log('[HUD] data-hud bridge loaded');
}
