/*
 * Sets up the sign-up page, with the way back, the outbox and the device identity installed before
 * the sign-up step.
 */
import { installSignUp } from '../../account/sign-up.ts';
import { installInOrder } from '../../browser/install.ts';
import { installDevice } from '../../shell/device.ts';
import { installOutbox } from '../../shell/outbox.ts';
import { installWayBack } from '../../shell/way-back.ts';

installInOrder([
  ['way back to the map', installWayBack],
  ['outbox', installOutbox],
  ['device identity', installDevice],
  ['sign-up', installSignUp],
]);
