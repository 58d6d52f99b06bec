import type { Express } from 'express';
import type { Records } from '../database.ts';
import { driverRecords } from '../drivers.ts';
import { connectionEndpoints, connectionRecords } from './connections.ts';
import { contactEndpoints } from './contacts.ts';
import { messageEndpoints, messageRecords } from './messages.ts';
import { driverFaces, publicProfileEndpoints } from './public-profiles.ts';
import { feedReactions, reactionEndpoints } from './reactions.ts';
import { ridePostEndpoints } from './ride-posts.ts';

/** What drivers tell each other. */
export function socialEndpoints(app: Express, records: Records): void {
  const drivers = driverRecords(records);
  const faceOf = driverFaces(records, drivers);
  const reactions = feedReactions(records);
  const connections = connectionRecords(records);
  const messages = messageRecords(records);
  ridePostEndpoints(app, records, { drivers, faceOf, reactions, connections });
  reactionEndpoints(app, records, drivers, reactions, faceOf);
  publicProfileEndpoints(app, records, drivers, faceOf);
  connectionEndpoints(app, records, drivers, connections, faceOf);
  messageEndpoints(app, records, { drivers, faceOf, connections, messages });
  contactEndpoints(app, records, drivers);
}
