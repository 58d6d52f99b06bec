/*
 * Starts the room demo as its single named install step.
 */
import { installInOrder } from '../browser/install.ts';
import { installRoomDemo } from '../room/demo/app.ts';

installInOrder([['room demo', installRoomDemo]]);
