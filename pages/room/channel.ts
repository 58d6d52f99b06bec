/*
 * Passes installChannel, as the single step, to installInOrder on page load.
 */
import { installInOrder } from '../../browser/install.ts';
import { installChannel } from '../../room/channel/channel.ts';

installInOrder([['channel', installChannel]]);
