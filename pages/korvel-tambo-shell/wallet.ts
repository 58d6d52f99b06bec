/*
 * Sets up the wallet page, installing the way back, the outbox and both navigation controls before
 * the wallet, which comes last.
 */
import { installWallet } from '../../account/wallet.ts';
import { installInOrder } from '../../browser/install.ts';
import { installNavRouter } from '../../shell/nav-router.ts';
import { installOutbox } from '../../shell/outbox.ts';
import { installWayBack } from '../../shell/way-back.ts';
import { installBackButton } from '../../ui/back-button.ts';

installInOrder([
  ['way back to the map', installWayBack],
  ['outbox', installOutbox],
  ['bottom bar', installNavRouter],
  ['back button', installBackButton],
  ['wallet', installWallet],
]);
