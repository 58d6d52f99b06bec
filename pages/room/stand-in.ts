import { installInOrder } from '../../browser/install.ts';
import { installPushSwitch, installUpdateNotice } from '../../room/stand-in.ts';

installInOrder([
  ['push switch', installPushSwitch],
  ['update notice', installUpdateNotice],
]);
