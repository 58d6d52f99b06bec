import { installInOrder } from '../../browser/install.ts';
import { installNavRouter } from '../../shell/nav-router.ts';
import { installWayBack } from '../../shell/way-back.ts';
import { installRoadFeed } from '../../social/feed/road-feed.ts';

installInOrder([
  ['way back to the map', installWayBack],
  ['bottom bar', installNavRouter],
  ['road feed', installRoadFeed],
]);
