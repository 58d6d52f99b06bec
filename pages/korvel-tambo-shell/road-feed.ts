import { installInOrder } from '../../browser/install.ts';
import { installNavRouter } from '../../shell/nav-router.ts';
import { installRoadFeed } from '../../social/feed/road-feed.ts';

installInOrder([
  ['bottom bar', installNavRouter],
  ['road feed', installRoadFeed],
]);
