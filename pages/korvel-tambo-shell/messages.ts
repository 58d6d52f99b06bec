import { installInOrder } from '../../browser/install.ts';
import { installMessagesPage } from '../../social/messages/messages-page.ts';
import { installReadAloud } from '../../social/messages/read-aloud.ts';

installInOrder([
  ['messages', installMessagesPage],
  ['message read-aloud', installReadAloud],
]);
