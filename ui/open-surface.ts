import { pageAddress } from '../browser/addresses.ts';
import { driversChoice, rememberChoice, type Surface } from '../browser/drivers-choice.ts';
import { eyeAddress, mapPage } from '../browser/map-page.ts';
import { hopTo } from './page-hop.ts';

/**
 * What the bars of the pages around the map call "Map" and "Eye View". "Map" is also the way back to the drive, so only who
 * had chosen the Eye chooses the map by it.
 */
export function openSurface(surface: Surface): void {
  if (surface === 'map' && driversChoice()?.surface === 'eye') rememberChoice({ surface, isThroughTurn: false });
  void hopTo(surface === 'eye' ? eyeAddress() : pageAddress(mapPage()));
}
