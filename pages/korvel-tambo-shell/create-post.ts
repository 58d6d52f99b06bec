/*
 * Sets up the page for writing a post, with the way back and the outbox in place before the
 * composer.
 */
import { installInOrder } from '../../browser/install.ts';
import { installOutbox } from '../../shell/outbox.ts';
import { installWayBack } from '../../shell/way-back.ts';
import { installComposer } from '../../social/composer/composer.ts';

installInOrder([
  ['way back to the map', installWayBack],
  ['outbox', installOutbox],
  ['composer', installComposer],
]);
