import { installAchievements } from '../../account/achievements-page.ts';
import { installInOrder } from '../../browser/install.ts';
import { installNavRouter } from '../../shell/nav-router.ts';
import { installRuntime } from '../../shell/runtime.ts';
import { installBackButton } from '../../ui/back-button.ts';

installInOrder([
  ['runtime', installRuntime],
  ['bottom bar', installNavRouter],
  ['back button', installBackButton],
  ['achievements', installAchievements],
]);
