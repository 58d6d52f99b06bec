import { installSignIn } from '../../account/sign-in.ts';
import { installInOrder } from '../../browser/install.ts';

installInOrder([['sign-in', installSignIn]]);
