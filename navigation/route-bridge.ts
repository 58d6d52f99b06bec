/*
 * Hangs functions on the shared object that read the given record afresh at each call, so the
 * follower can change it in place and other modules still see the present step.
 */
import { keepJourney, theJourney } from '../browser/journey.ts';
import { kt2 } from '../browser/kt2.ts';
import type { NavRecord } from '../lib/route/followed-route.ts';
import { skipStep } from '../lib/route/journey.ts';
import { bridgeRecordOf, currentStep, nextStep } from '../lib/route/nav-record.ts';

/** Lets modules read and steer the followed route without knowing the follower's record. */
export function installRouteBridge(nav: NavRecord): void {
  const shared = kt2();
  shared.routeGet = () => bridgeRecordOf(nav);
  shared.routeGetCurrentStep = () => currentStep(nav);
  shared.routeGetNextStep = () => nextStep(nav);
  shared.routeAdvanceStep ??= () => {
    const journey = theJourney();
    const next = journey && skipStep(journey, Date.now());
    if (!next) return false;
    // The record and the kept journey both take the skipped step, or the next reading would go on
    // from the old one.
    Object.assign(nav, next.where);
    keepJourney(next);
    return true;
  };
  shared.routeStop ??= () => window.KTNavEndRoute?.();
  shared.ktRouteActive = nav.active;
  console.info('[KTNav Route State Bridge V25] installed');
}
