/*
 * Builds the records that the social endpoints share, then hands them to each group of routes.
 * There is one instance of each, so that what one group changes or announces reaches the others.
 */
import type { Express } from 'express';
import type { Records } from '../database.ts';
import { driverRecords } from '../drivers.ts';
import type { Streets } from '../streets.ts';
import { connectionEndpoints, connectionRecords } from './connections.ts';
import { contactEndpoints } from './contacts.ts';
import { inventedDrivers } from './invented-drivers.ts';
import { messageEndpoints, messageRecords } from './messages.ts';
import { socialNews } from './news.ts';
import { driverFaces, publicProfileEndpoints } from './public-profiles.ts';
import { feedReactions, reactionEndpoints } from './reactions.ts';
import { ridePostEndpoints } from './ride-posts.ts';

/** What drivers tell each other; with company for whoever is alone. */
export function socialEndpoints(app: Express, records: Records, streets: Streets, hasCompany: boolean): void {
  // Must be the same object for those who announce and those who listen: the invented drivers hear
  // of requests, messages and posts only through it.
  const news = socialNews();
  const drivers = driverRecords(records);
  const faceOf = driverFaces(records, drivers);
  const reactions = feedReactions(records);
  const connections = connectionRecords(records, news);
  const messages = messageRecords(records, news);
  ridePostEndpoints(app, records, { streets, drivers, faceOf, reactions, connections, news });
  reactionEndpoints(app, records, drivers, reactions, faceOf);
  publicProfileEndpoints(app, records, drivers, faceOf);
  connectionEndpoints(app, records, drivers, connections, faceOf);
  messageEndpoints(app, records, { drivers, faceOf, connections, messages });
  contactEndpoints(app, records, drivers);
  // Does more than add routes: it writes the invented drivers into the database if they aren't
  // there yet. It also hooks into the speed limit path and passes each request on, which works
  // only if it is registered before the handler that answers there.
  if (hasCompany) inventedDrivers(app, records, { streets, drivers, connections, messages, news });
}
