import { installInOrder } from '../../browser/install.ts';
import { installAbout, installPushSwitch, installUpdateNotice } from '../../room/stand-in.ts';

installInOrder([
  ['what the page is about', installAbout],
  ['push switch', installPushSwitch],
  ['update notice', installUpdateNotice],
]);
