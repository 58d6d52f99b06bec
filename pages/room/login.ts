/*
 * Passes installSignIn, as the single step, to installInOrder on page load.
 */
import { installInOrder } from '../../browser/install.ts';
import { installSignIn } from '../../room/sign-in.ts';

installInOrder([['sign-in', installSignIn]]);
