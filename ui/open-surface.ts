import { pageAddress } from '../browser/page/addresses.ts';
import { driversChoice, rememberChoice, type Surface } from '../browser/drivers-choice.ts';
import { eyeAddress, mapPage } from '../browser/map-page.ts';
import { hopTo } from './page-hop.ts';

const hasEyeView = () => document.querySelector('[data-target="eye-view"]') !== null;

/**
 * What the bars of the pages around the map call "Map" and "Eye View". "Map" is also the way back to the drive: only where
 * "Eye View" stands beside it does it take the Eye from who had chosen that.
 */
export function openSurface(surface: Surface): void {
  if (surface === 'map' && hasEyeView() && driversChoice()?.surface === 'eye') rememberChoice({ surface, isThroughTurn: false });
  void hopTo(surface === 'eye' ? eyeAddress() : pageAddress(mapPage()));
}
