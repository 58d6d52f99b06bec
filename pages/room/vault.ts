/*
 * Sets up the vault page by giving installInOrder a list of named steps, with the mode first and
 * the calendar last. No step receives anything from another here; the list fixes just their order.
 */
import { installInOrder } from '../../browser/install.ts';
import { installCalendar } from '../../room/vault/calendar.ts';
import { installFrameFitting } from '../../room/vault/frames.ts';
import { installLogOut } from '../../room/vault/log-out.ts';
import { installVaultMode } from '../../room/vault/mode.ts';
import { installNotificationCenter } from '../../room/vault/notifications.ts';
import { installProfileLinks } from '../../room/vault/profile-links.ts';

installInOrder([
  ['mode', installVaultMode],
  ['profile links', installProfileLinks],
  ['frames', installFrameFitting],
  ['log out', installLogOut],
  ['notification center', installNotificationCenter],
  ['calendar', installCalendar],
]);
