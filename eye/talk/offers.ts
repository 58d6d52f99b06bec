import { kt2 } from '../../browser/kt2.ts';
import { latestPlace } from '../../browser/weak-signal.ts';
import { isQuestion, type Sentence } from '../../lib/speech/sentence.ts';
import { pause } from '../../lib/pause.ts';
import type { Share } from '../request.ts';
import { show } from '../shown.ts';
import { speak } from '../voice.ts';
import type { Family } from './intent-families.ts';
import { aboutPlace, leadTo } from './navigate-to.ts';
import { metresToTurn } from './route-answers.ts';
import { openScreen, showScreen } from './screens.ts';

const AT_TURN_M = 100;
const TURNS_WITHIN_S = 12;
const ROLLING_MPH = 3;

function tell(line: string): void {
  show(line);
  speak(line);
}

const isTurning = () => metresToTurn() > 0 && metresToTurn() < AT_TURN_M && (kt2().currentSpeedMph ?? 0) > ROLLING_MPH;

/** The route service knows the roads as they are now. A new route announces itself. */
export async function lookForAnotherWay(): Promise<void> {
  const { rerouteController, routeGet } = kt2();
  if (!routeGet?.()?.active) return tell('No route is active.');
  // A way is asked for from a little ahead, which at a corner is on the wrong road.
  for (let waited = 0; waited < TURNS_WITHIN_S && isTurning(); waited += 1) await pause(1000);
  const from = latestPlace();
  const outcome = from && (await rerouteController?.silentRerouteFromGps(from, 'DRIVER_ASKED', 0));
  if (outcome === 'same') tell("There's no better route right now.");
  else if (!outcome) tell("I couldn't look for another route. Try again in a moment.");
}

/** Where a yes to an offer leads. */
const PLACES: Partial<Record<Family['name'], string>> = {
  food: 'restaurants',
  gas: 'nearest gas station',
  bathroom: 'nearest rest stop',
  coffee: 'nearest coffee',
  courthouse: 'nearest courthouse',
  tired: 'nearest rest stop',
};
/** What a yes to the others does. */
const ACCEPTED: Partial<Record<Family['name'], () => void>> = {
  stress: () => void openScreen('opendrive'),
  police: () => kt2().hazardOpen?.(),
  traffic: () => void lookForAnotherWay(),
};

/** Who asks for police has nothing to report, and who asks whether there is traffic wants to know; a way around it is worth an offer. */
export const isOfferFor = ({ name }: Family, sentence: Sentence): boolean =>
  !isQuestion(sentence) ||
  !['police', 'traffic'].includes(name) ||
  (name === 'traffic' && sentence.clauses.some(({ words }) => /\bavoid\b|\baround (?:it|th)/i.test(words)));

export function makeOffer(family: Family, sentence: Sentence, share: Share): void {
  kt2()._lastPassiveIntent = family.name;
  if (family.name === 'traffic_stop') {
    if (kt2().trafficStopStart) {
      kt2().trafficStopStart!('voice');
      share.answer(family.reply);
    } else share.answer("Stay calm. Safety mode isn't available here.");
    return;
  }
  // Who is guided keeps their map until they want to see something else.
  if (family.name === 'food' && !kt2().routeGet?.()?.active) showScreen('search');
  // Who only wants to see it hasn't said how it is.
  const reply =
    isQuestion(sentence) || /^(?:show|check)\b/i.test(sentence.clauses[0]?.words ?? '')
      ? family.reply.replace('Traffic looks rough. ', '')
      : family.reply;
  const place = PLACES[family.name];
  if (place) share.ask(reply, () => leadTo(place), aboutPlace(place));
  else share.ask(reply, ACCEPTED[family.name]!);
}
