import { pageAddress } from '../browser/addresses.ts';
import { rememberChoice, type Surface } from '../browser/drivers-choice.ts';
import { eyeAddress, mapPage } from '../browser/map-page.ts';
import { hopTo } from './page-hop.ts';

/** What the bars of the pages around the map call "Map" and "Eye View". */
export function openSurface(surface: Surface): void {
  if (surface === 'map') rememberChoice({ surface, isThroughTurn: false });
  void hopTo(surface === 'eye' ? eyeAddress() : pageAddress(mapPage()));
}
