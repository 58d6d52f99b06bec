import { compassRequest, watchCompass } from '../../browser/compass.ts';

/** Which way the phone points, for the arrow over the road. */
export function installCompass(): void {
  window._ktCompassHeading = null;
  window._ktCompassReady = false;
  watchCompass(({ heading, isFromNorth, isAbsolute }) => {
    if (!isFromNorth || (window._ktCompassReady && !isAbsolute)) return;
    window._ktCompassHeading = heading;
    window._ktCompassReady ||= isAbsolute;
  });
  window._ktRequestCompass = compassRequest();
}
