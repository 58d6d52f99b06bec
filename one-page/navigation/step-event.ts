import { announce } from '../../browser/events.ts';
import { kt2 } from '../../browser/kt2.ts';

/** Tells those who draw the road of the maneuver that comes next. */
export function installStepEvent(): void {
  const tell = () => {
    const step = kt2().routeGetCurrentStep?.();
    if (step) announce('kt:nav:step', step);
  };
  for (const event of ['route:started', 'route:stepAdvanced', 'route:swapped']) kt2().on?.(event, tell);
}
