/*
 * Sets up the settings page: the way back, outbox, back button, device identity and bottom bar
 * first, then the controls of the page, and the map credit at the end.
 */
import { installPermissions } from '../../account/permissions.ts';
import { installMemoryClearing } from '../../account/settings-memory.ts';
import { installPermissionButtons } from '../../account/settings-permissions.ts';
import { installEditProfile } from '../../account/settings-profile.ts';
import { installSettingsSwitches } from '../../account/settings-switches.ts';
import { installInOrder } from '../../browser/install.ts';
import { installDevice } from '../../shell/device.ts';
import { installNavRouter } from '../../shell/nav-router.ts';
import { installOutbox } from '../../shell/outbox.ts';
import { installWayBack } from '../../shell/way-back.ts';
import { installBackButton } from '../../ui/back-button.ts';
import { installMapCredit } from '../../ui/map-credit.ts';

// Permissions are installed before the switches and the permission buttons, so that both find them
// in place. Keep that order when adding a control that depends on a permission.
installInOrder([
  ['way back to the map', installWayBack],
  ['outbox', installOutbox],
  ['back button', installBackButton],
  ['device identity', installDevice],
  ['bottom bar', installNavRouter],
  ['permissions', installPermissions],
  ['settings switches', installSettingsSwitches],
  ['permission buttons', installPermissionButtons],
  ['profile sheet', installEditProfile],
  ['co-pilot memory', installMemoryClearing],
  ['whose map it is', installMapCredit],
]);
