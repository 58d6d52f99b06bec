import { installInOrder } from '../../browser/install.ts';
import { installWayBack } from '../../shell/way-back.ts';
import { installMessagesPage } from '../../social/messages/messages-page.ts';
import { installReadAloud } from '../../social/messages/read-aloud.ts';

installInOrder([
  ['way back to the map', installWayBack],
  ['messages', installMessagesPage],
  ['message read-aloud', installReadAloud],
]);
