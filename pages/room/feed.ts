/*
 * Sets up the feed page by giving installInOrder a list of named steps. The steps share the page
 * but pass nothing to each other here, so their place in the list is the one thing this code
 * decides.
 */
import { installInOrder } from '../../browser/install.ts';
import { installDrawers } from '../../room/feed/drawers.ts';
import { installFirstFrames } from '../../room/feed/first-frame.ts';
import { bindHeader, bindHeroModeSwap, syncHeroMode } from '../../room/feed/header.ts';
import { bindInfiniteFeedLoop } from '../../room/feed/layout.ts';
import { openFeed } from '../../room/feed/place.ts';
import { installPostMenu } from '../../room/feed/post-menu.ts';
import { installRailDrag } from '../../room/feed/rail-drag.ts';
import { installSuspensionGuard } from '../../room/feed/suspension.ts';
import { installUnreadDot } from '../../room/feed/unread-dot.ts';
import { showNobodyElses } from '../../room/session.ts';

// Keep the order when adding a step: one that asks the platform for something belongs below the
// suspension guard.
installInOrder([
  ['unread dot', installUnreadDot],
  // Before anything else asks the platform.
  ['suspension guard', installSuspensionGuard],
  ['whose page it is', showNobodyElses],
  ['post menu', installPostMenu],
  ['drawers', installDrawers],
  ['clip rails', installRailDrag],
  ['first frames', installFirstFrames],
  ['header', bindHeader],
  ['endless loop', bindInfiniteFeedLoop],
  ['hero mode', syncHeroMode],
  ['feed', openFeed],
  ['hero banner', bindHeroModeSwap],
]);
