import { installSignUp } from '../../account/sign-up.ts';
import { installInOrder } from '../../browser/install.ts';
import { installDevice } from '../../shell/device.ts';

installInOrder([
  ['device identity', installDevice],
  ['sign-up', installSignUp],
]);
