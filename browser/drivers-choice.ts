import { tabStore } from './storage.ts';

const KEY = 'kt_chosen_surface';

/** The map page's two layers. */
export type Surface = 'map' | 'eye';

/** The surface that the driver chose by a tap or a word. A look at another page doesn't change it. */
export interface DriversChoice {
  surface: Surface;
  /** The Eye stays through the next turn; then the page decides again. The map stays until the Eye is chosen. */
  isThroughTurn: boolean;
}

let choice = tabStore.readJson<DriversChoice>(KEY);

export const driversChoice = () => choice;

export function rememberChoice(chosen: DriversChoice | null): void {
  choice = chosen;
  if (chosen) tabStore.writeJson(KEY, chosen);
  else tabStore.remove(KEY);
}
