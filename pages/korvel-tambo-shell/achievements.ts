/*
 * Sets up the achievements page: the way back, the outbox and the runtime come first, then the
 * bottom bar and back button, and the page's own content last, on top of them.
 */
import { installAchievements } from '../../account/achievements-page.ts';
import { installInOrder } from '../../browser/install.ts';
import { installNavRouter } from '../../shell/nav-router.ts';
import { installOutbox } from '../../shell/outbox.ts';
import { installRuntime } from '../../shell/runtime.ts';
import { installWayBack } from '../../shell/way-back.ts';
import { installBackButton } from '../../ui/back-button.ts';

installInOrder([
  ['way back to the map', installWayBack],
  ['outbox', installOutbox],
  ['runtime', installRuntime],
  ['bottom bar', installNavRouter],
  ['back button', installBackButton],
  ['achievements', installAchievements],
]);
