import { installInOrder } from '../../browser/install.ts';
import { installMessagesPage } from '../../social/messages/messages-page.ts';

installInOrder([['messages', installMessagesPage]]);
