/*
 * Sets up the messages page on top of the way back and the outbox. Reading aloud is installed
 * after the messages page whose content it serves.
 */
import { installInOrder } from '../../browser/install.ts';
import { installOutbox } from '../../shell/outbox.ts';
import { installWayBack } from '../../shell/way-back.ts';
import { installMessagesPage } from '../../social/messages/messages-page.ts';
import { installReadAloud } from '../../social/messages/read-aloud.ts';

installInOrder([
  ['way back to the map', installWayBack],
  ['outbox', installOutbox],
  ['messages', installMessagesPage],
  ['message read-aloud', installReadAloud],
]);
