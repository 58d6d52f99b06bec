import { installWallet } from '../../account/wallet.ts';
import { installInOrder } from '../../browser/install.ts';
import { installNavRouter } from '../../shell/nav-router.ts';
import { installBackButton } from '../../ui/back-button.ts';

installInOrder([
  ['bottom bar', installNavRouter],
  ['back button', installBackButton],
  ['wallet', installWallet],
]);
