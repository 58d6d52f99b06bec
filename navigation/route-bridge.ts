import { kt2 } from '../browser/kt2.ts';
import type { NavRecord } from '../lib/route/followed-route.ts';
import { bridgeRecordOf, currentStep, nextStep } from '../lib/route/nav-record.ts';

/** Lets modules read and steer the followed route without knowing the follower's record. */
export function installRouteBridge(nav: NavRecord): void {
  const shared = kt2();
  shared.routeGet = () => bridgeRecordOf(nav);
  shared.routeGetCurrentStep = () => currentStep(nav);
  shared.routeGetNextStep = () => nextStep(nav);
  shared.routeAdvanceStep ??= () => {
    if (!nav.active || nav.stepIndex >= nav.steps.length - 1) return false;
    nav.stepIndex += 1;
    nav._heldStep = nav.stepIndex;
    nav._turnCompletedAt = Date.now();
    return true;
  };
  shared.routeStop ??= () => window.KTNavEndRoute?.();
  shared.ktRouteActive = nav.active;
  console.info('[KTNav Route State Bridge V25] installed');
}
