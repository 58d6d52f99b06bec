/*
 * Sets up the road feed page, with the way back, the outbox and the bottom bar installed before
 * the feed itself.
 */
import { installInOrder } from '../../browser/install.ts';
import { installNavRouter } from '../../shell/nav-router.ts';
import { installOutbox } from '../../shell/outbox.ts';
import { installWayBack } from '../../shell/way-back.ts';
import { installRoadFeed } from '../../social/feed/road-feed.ts';

installInOrder([
  ['way back to the map', installWayBack],
  ['outbox', installOutbox],
  ['bottom bar', installNavRouter],
  ['road feed', installRoadFeed],
]);
