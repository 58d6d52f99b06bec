/** Turns the phone to a heading, degrees clockwise from north. */
export function turnTo(heading: number, absolute = true): void {
  const alpha = (360 - heading) % 360;
  const name = absolute ? 'deviceorientationabsolute' : 'deviceorientation';
  window.dispatchEvent(new DeviceOrientationEvent(name, { alpha, beta: 45, gamma: 0, absolute }));
}
