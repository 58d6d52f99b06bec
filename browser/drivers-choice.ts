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

/** For a web view that keeps nothing. */
let known: DriversChoice | null = null;

/** Read anew each time: the web view may bring back a page as it was before the driver chose elsewhere. */
export const driversChoice = () => (tabStore.isReadable() ? tabStore.readJson<DriversChoice>(KEY) : known);

export function rememberChoice(choice: DriversChoice | null): void {
  known = choice;
  if (choice) tabStore.writeJson(KEY, choice);
  else tabStore.remove(KEY);
}
