/*
 * Sets up the achievements page through installInOrder: the bottom bar and back button are listed
 * before the achievements themselves.
 */
import { installAchievements } from '../../account/achievements-page.ts';
import { installInOrder } from '../../browser/install.ts';
import { installSnapshotNav } from '../../shell/snapshot-nav.ts';
import { installBackButton } from '../../ui/back-button.ts';

installInOrder([
  ['bottom bar', installSnapshotNav],
  ['back button', installBackButton],
  ['achievements', installAchievements],
]);
