type Orientation = DeviceOrientationEvent & { webkitCompassHeading?: number };

/** Degrees from north; null for a reading that doesn't know where north is. */
function headingOf({ webkitCompassHeading, absolute, alpha }: Pick<Orientation, 'webkitCompassHeading' | 'absolute' | 'alpha'>): number | null {
  if (typeof webkitCompassHeading === 'number' && webkitCompassHeading >= 0) return webkitCompassHeading;
  return absolute && alpha !== null ? (360 - alpha) % 360 : null;
}

/** Which way the phone points, for the arrow over the road. */
export function installCompass(): void {
  window._ktCompassHeading = null;
  window._ktCompassReady = false;
  const onAbsolute = (event: Orientation) => {
    const heading = headingOf(event);
    if (heading === null) return;
    window._ktCompassHeading = heading;
    window._ktCompassReady = true;
  };
  const onPlain = (event: Orientation) => {
    if (!window._ktCompassReady) window._ktCompassHeading = headingOf(event) ?? window._ktCompassHeading;
  };
  const listen = () => {
    window.addEventListener('deviceorientationabsolute', onAbsolute, true);
    window.addEventListener('deviceorientation', onPlain, true);
  };
  listen();

  const sensor = window.DeviceOrientationEvent as unknown as { requestPermission?: () => Promise<string> } | undefined;
  if (!sensor?.requestPermission) return;
  window._ktRequestCompass = async () => {
    try {
      if ((await sensor.requestPermission!()) === 'granted') listen();
    } catch {
      // Without a compass the course of the fixes counts.
    }
  };
}
