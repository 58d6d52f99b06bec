import { latestPlace } from '../../browser/weak-signal.ts';
import { app } from '../app.ts';
import type { Share } from '../request.ts';
import { type Family, isQuestion } from './intent-families.ts';
import { openScreen } from './screens.ts';

const goTo = (place: string) => () => void app().eyeNavigateTo?.(place);

/** The route service knows the roads as they are now. */
function lookForAnotherWay(): void {
  const from = latestPlace();
  if (from) void app().rerouteController?.silentRerouteFromGps(from, 'DRIVER_ASKED', 0);
}

/** What a yes to each offer does. */
const ACCEPTED: Record<Exclude<Family['name'], 'traffic_stop'>, () => void> = {
  food: goTo('restaurants'),
  stress: () => void openScreen('opendrive'),
  gas: goTo('nearest gas station'),
  bathroom: goTo('nearest rest stop'),
  coffee: goTo('coffee'),
  police: () => app().hazardOpen?.(),
  courthouse: goTo('nearest courthouse'),
  traffic: lookForAnotherWay,
  tired: goTo('nearest rest stop'),
};

/** Who asks for police has none to report. */
export const isOfferFor = (family: Family, said: string) => family.name !== 'police' || !isQuestion(said);

export function makeOffer(family: Family, said: string, share: Share): void {
  app()._lastPassiveIntent = family.name;
  if (family.name === 'traffic_stop') {
    if (app().trafficStopStart) {
      app().trafficStopStart!('voice');
      share.answer(family.reply);
    } else share.answer('Stay calm. Safety mode is not available here.');
    return;
  }
  if (family.name === 'food') app().screenShow?.('search');
  const reply = isQuestion(said) ? family.reply.replace('Traffic looks rough. ', '') : family.reply;
  share.ask(reply, ACCEPTED[family.name]);
}
