import { installSignIn } from '../../account/sign-in.ts';
import { installInOrder } from '../../browser/install.ts';
import { installBackButton } from '../../ui/back-button.ts';

installInOrder([
  ['back button', () => installBackButton('.kt-round-back')],
  ['sign-in', installSignIn],
]);
