/*
 * Sets up the sign-in page, with the device identity installed before the sign-in step. The back
 * button is given this page's own selector, hence the arrow function around it.
 */
import { installSignIn } from '../../account/sign-in.ts';
import { installInOrder } from '../../browser/install.ts';
import { installDevice } from '../../shell/device.ts';
import { installOutbox } from '../../shell/outbox.ts';
import { installWayBack } from '../../shell/way-back.ts';
import { installBackButton } from '../../ui/back-button.ts';

installInOrder([
  ['way back to the map', installWayBack],
  ['outbox', installOutbox],
  ['device identity', installDevice],
  ['back button', () => installBackButton('.kt-round-back')],
  ['sign-in', installSignIn],
]);
